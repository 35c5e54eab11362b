/*
 * Sends axioms that contain a class expression as text to their own endpoints instead of through
 * the mutation batch. The adding and deleting methods all run through `write`, which notes the
 * draft mode, sends the request and then announces the edit to the page, in that order. Parsing
 * changes nothing, so it calls the API directly and announces nothing.
 */
import type { ClassAxiomKind } from "../../protocol/routes/edits.ts"
import { apiClient } from "../core/apiClient.ts"
import { announceAppliedMutation } from "../core/committedChanges.ts"
import { isDraftRequestMode } from "../core/draftRequests.ts"
import { isIriLike } from "../core/iriNames.ts"

/** Axioms whose other side is a class expression in Manchester syntax, which the server parses. */

export interface ExpressionParseResult {
  readonly success: boolean
  /** The expression as the server writes it. */
  readonly manchester?: string
  readonly type?: string
  readonly isAnonymous?: boolean
  /** Why the expression is not valid. */
  readonly error?: string
}

/**
 * The spelling matters: it becomes part of the announced operation type, such as
 * `addPropertyDomain`.
 */
export type PropertyRelationKind = "Domain" | "Range"

/** Whether a text is a class expression, which only the expression endpoints take. */
export function isAnonymousExpression(text: string): boolean {
  // Blank text, IRIs and blank node labels such as `_:b0` are not expressions. Everything else
  // counts as one, without a look at its syntax.
  const trimmed = text.trim()
  return trimmed !== "" && !isIriLike(trimmed) && !trimmed.startsWith("_:")
}

/** Sends an edit on behalf of its editor, and tells the page of it. */
async function write(
  projectId: string,
  op: { readonly type: string; readonly iri: string },
  [userId, username]: readonly (string | null | undefined)[],
  send: (request: { params: { pid: string }; query: Readonly<Record<string, string>> }) => Promise<unknown>,
): Promise<void> {
  // Read before the request goes out, since the mode may change while it runs and the announcement
  // has to name the one in which the edit was made.
  const draft = isDraftRequestMode()
  await send({
    params: { pid: projectId },
    query: { ...(userId && { userId }), ...(username && { username }) },
  })
  // Reached only when the request succeeds; a refusal goes to the caller and the page hears
  // nothing.
  announceAppliedMutation(projectId, [op], undefined, draft)
}

/**
 * The action and the relation choose both names: `delete` with `Range` posts to
 * `delete-property-axiom` and announces `deletePropertyRange`.
 */
function writePropertyAxiom(action: "add" | "delete") {
  return (
    projectId: string,
    propertyIri: string,
    relationType: PropertyRelationKind,
    expression: string,
    isDataProperty: boolean,
    userId?: string | null,
    username?: string | null,
  ): Promise<void> =>
    write(
      projectId,
      { type: `${action}Property${relationType}`, iri: propertyIri },
      [userId, username],
      request =>
        apiClient.request(`POST /api/ontology/{pid}/expression/${action}-property-axiom`, {
          ...request,
          body: { propertyIri, relationType, expression, isDataProperty },
        }),
    )
}

export const expressionAxiomService = {
  async parseExpression(projectId: string, expression: string): Promise<ExpressionParseResult> {
    const answer: Partial<ExpressionParseResult> = await apiClient.request(
      "POST /api/ontology/{pid}/expression/parse",
      { params: { pid: projectId }, body: { expression } },
    )
    const { manchester, type, isAnonymous, error } = answer
    // Only an outright false means failure, so an answer without the field counts as parsed.
    return { success: answer.success !== false, manchester, type, isAnonymous, error }
  },

  // The kind of axiom goes only into the body; the page is told `addClassExpression` for each
  // kind.
  addClassExpressionAxiom: (
    projectId: string,
    classIri: string,
    axiomType: ClassAxiomKind,
    expression: string,
    userId?: string | null,
    username?: string | null,
  ): Promise<void> =>
    write(projectId, { type: "addClassExpression", iri: classIri }, [userId, username], request =>
      apiClient.request("POST /api/ontology/{pid}/expression/add-class-axiom", {
        ...request,
        body: { classIri, axiomType, expression },
      }),
    ),

  addPropertyExpressionAxiom: writePropertyAxiom("add"),
  deletePropertyExpressionAxiom: writePropertyAxiom("delete"),
}
