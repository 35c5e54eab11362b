import { expressionAxiomService } from "../editing/expressionAxiomService.ts"

const blankLine = /\n\s*\n/

/** The expressions of a text: a blank line separates them, a single line end is part of one. */
export function expressionBlocks(text: string): readonly string[] {
  return text
    .split(blankLine)
    .map(block => block.trim())
    .filter(block => block !== "")
}

/** Why the first expression that the server does not understand is wrong; null when all are right. */
export async function findExpressionFault(
  projectId: string,
  blocks: readonly string[],
  unexplained: string,
): Promise<string | null> {
  const answers = await Promise.all(
    blocks.map(block => expressionAxiomService.parseExpression(projectId, block)),
  )
  const index = answers.findIndex(({ success }) => !success)
  if (index < 0) return null
  const reason = answers[index]?.error || unexplained
  return blocks.length > 1 ? `Expression ${index + 1}: ${reason}` : reason
}
