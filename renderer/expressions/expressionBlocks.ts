import { apiClient } from "../core/apiClient.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"

const blankLine = /\n\s*\n/

/** The expressions of a text: a blank line separates them, a single line end is part of one. */
export function expressionBlocks(text: string): readonly string[] {
  return text
    .split(blankLine)
    .map(block => block.trim())
    .filter(block => block !== "")
}

/** Says what is wrong with an expression. */
export class ExpressionFault extends Error {
  readonly expression: string
  /** Where that shows; infinite where only something more is missing. */
  readonly position: number

  constructor(message: string, expression: string, position = expression.length) {
    super(message)
    this.expression = expression
    this.position = position < expression.length ? position : Number.POSITIVE_INFINITY
  }
}

/**
 * The expressions as the server understands them: a class that is only named by its IRI, all others as they are.
 * Rejects with what is wrong with the first that it does not understand.
 */
export async function readExpressions(
  copy: OntologyCopy,
  blocks: readonly string[],
  unexplained: string,
): Promise<readonly string[]> {
  const answers = await Promise.all(
    blocks.map(expression =>
      apiClient.request("POST /api/ontology/{pid}/expression/parse", {
        copy,
        body: { expression },
      }),
    ),
  )
  return answers.map((answer, index) => {
    const expression = blocks[index] ?? ""
    if (answer.success) return answer.iri ?? expression
    const reason = answer.error || unexplained
    const message = blocks.length > 1 ? `Expression ${index + 1}: ${reason}` : reason
    throw new ExpressionFault(message, expression, answer.position)
  })
}
