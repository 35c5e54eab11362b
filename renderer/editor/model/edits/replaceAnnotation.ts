import type { AnnotationLiteral } from "../../../../protocol/entities.ts"
import { readField } from "../../../core/readField.ts"

/** What others have made of the annotation that a dialog was asked to edit; without a literal it is gone. */
const madeByOthers = new WeakMap<object, { readonly literal?: AnnotationLiteral }>()

/**
 * Sends the change of the annotation for which a dialog was opened. When others have changed it meanwhile, the refusal tells
 * what they made of it, and the next try replaces that.
 */
export async function replaceAnnotation(
  dialog: object,
  edited: AnnotationLiteral | undefined,
  send: (replaced: AnnotationLiteral | undefined) => Promise<unknown>,
): Promise<void> {
  const latest = madeByOthers.get(dialog)
  try {
    await send(latest ? latest.literal : edited)
  } catch (error) {
    const now = readField(readField(readField(error, "cause"), "data"), "now")
    if (now) madeByOthers.set(dialog, now)
    throw error
  }
}
