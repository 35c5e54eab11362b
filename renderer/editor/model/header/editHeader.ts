import { apiErrorText } from "../../../core/apiErrorText.ts"
import { type EditName, headerEdit } from "../../../core/committedChanges.ts"
import { notificationService } from "../../../core/notificationService.ts"
import type { OntologyCopy } from "../../../core/ontologyCopy.ts"
import { isViewOnly, viewOnlyMessage } from "../access.ts"
import type { EditorScreenModel } from "../types.ts"

export interface HeaderRequest {
  readonly copy: OntologyCopy
  readonly edit: readonly EditName[]
}

/**
 * Sends one edit of the ontology's header, then reads the header anew: the server's lists are the only ones.
 * A failure carries the text for the user.
 */
export async function editHeader<Answer>(
  model: () => EditorScreenModel,
  failure: string,
  send: (request: HeaderRequest) => Promise<Answer>,
): Promise<Answer> {
  const { currentProjectId, copy } = model()
  if (!currentProjectId) throw new Error("No project loaded.")
  if (isViewOnly(model())) throw new Error(viewOnlyMessage)
  try {
    return await send({ copy, edit: headerEdit })
  } catch (error) {
    console.error("[Dashboard]", failure, error)
    throw new Error(apiErrorText(error, failure), { cause: error })
  } finally {
    await model().refreshMetadataSilently()
  }
}

/** For edits without a dialog: the outcome becomes a notice. */
export async function tellOutcome(
  edit: Promise<unknown>,
  done: readonly [title: string, text: string],
  failed: string,
): Promise<void> {
  try {
    await edit
    notificationService.success(...done)
  } catch (error) {
    notificationService.error(failed, error instanceof Error ? error.message : String(error))
  }
}
