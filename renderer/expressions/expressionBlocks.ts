import { apiClient } from "../core/apiClient.ts"

const blankLine = /\n\s*\n/

/** The expressions of a text: a blank line separates them, a single line end is part of one. */
export function expressionBlocks(text: string): readonly string[] {
  return text
    .split(blankLine)
    .map(block => block.trim())
    .filter(block => block !== "")
}

/**
 * The expressions as the server understands them: a class that is only named by its IRI, all others as they are.
 * Rejects with what is wrong with the first that it does not understand.
 */
export async function readExpressions(
  projectId: string,
  blocks: readonly string[],
  unexplained: string,
): Promise<readonly string[]> {
  const answers = await Promise.all(
    blocks.map(expression =>
      apiClient.request("POST /api/ontology/{pid}/expression/parse", {
        params: { pid: projectId },
        body: { expression },
      }),
    ),
  )
  return answers.map((answer, index) => {
    if (answer.success) return answer.iri ?? blocks[index] ?? ""
    const reason = answer.error || unexplained
    throw new Error(blocks.length > 1 ? `Expression ${index + 1}: ${reason}` : reason)
  })
}
