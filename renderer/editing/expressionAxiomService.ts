import { apiClient, unwrapData } from "../core/apiClient.ts"
import { announceAppliedMutation } from "../core/committedChanges.ts"
import { resolveUserIdentity } from "../core/hostEnvironment.ts"
import { isIriLike } from "../core/iriNames.ts"
import { isDraftRequestMode } from "./draftRequests.ts"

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

export type ClassAxiomKind = "SubClassOf" | "EquivalentTo" | "DisjointWith"
export type PropertyRelationKind = "Domain" | "Range"

/** Whether a text is a class expression, which only the expression endpoints take. */
export function isAnonymousExpression(text: string): boolean {
  const trimmed = text.trim()
  return trimmed !== "" && !isIriLike(trimmed) && !trimmed.startsWith("_:")
}

async function write(
  projectId: string,
  operation: string,
  body: Readonly<Record<string, unknown>>,
  op: { readonly type: string; readonly iri: string },
  userId?: string | null,
  username?: string | null,
): Promise<void> {
  const draft = isDraftRequestMode()
  const query = new URLSearchParams()
  // A draft belongs to somebody, so it is always named.
  const editor = userId || (draft ? resolveUserIdentity().userId : "")
  if (editor) query.set("userId", editor)
  if (username) query.set("username", username)
  if (draft) query.set("draft", "true")
  const url = `/api/ontology/${encodeURIComponent(projectId)}/expression/${operation}`
  await apiClient.post(query.size > 0 ? `${url}?${query}` : url, body)
  announceAppliedMutation(projectId, [op], undefined, draft)
}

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
      `${action}-property-axiom`,
      { propertyIri, relationType, expression, isDataProperty },
      { type: `${action}Property${relationType}`, iri: propertyIri },
      userId,
      username,
    )
}

export const expressionAxiomService = {
  async parseExpression(projectId: string, expression: string): Promise<ExpressionParseResult> {
    const url = `/api/ontology/${encodeURIComponent(projectId)}/expression/parse`
    const answer = unwrapData<Partial<ExpressionParseResult>>(await apiClient.post(url, { expression }))
    const { manchester, type, isAnonymous, error } = answer
    return { success: answer.success !== false, manchester, type, isAnonymous, error }
  },

  addClassExpressionAxiom: (
    projectId: string,
    classIri: string,
    axiomType: ClassAxiomKind,
    expression: string,
    userId?: string | null,
    username?: string | null,
  ): Promise<void> =>
    write(
      projectId,
      "add-class-axiom",
      { classIri, axiomType, expression },
      { type: "addClassExpression", iri: classIri },
      userId,
      username,
    ),

  addPropertyExpressionAxiom: writePropertyAxiom("add"),
  deletePropertyExpressionAxiom: writePropertyAxiom("delete"),
}
