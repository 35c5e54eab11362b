import type { ClassExpression, EntityKind, Iri } from "../owl/axioms.ts"
import { plainSpellings } from "../owl/plainSigns.ts"
import { ExpressionReader } from "../owl/readExpression.ts"
import { TokenReader } from "../owl/TokenReader.ts"
import { Refusal } from "../Refusal.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"

/** Others wait while the names in one are looked up, up to a second or two. A source text takes any. */
export const longestExpression = 100_000

/** What somebody has typed as a class: a name of any kind or an expression. Throws a `SyntaxFault`. */
export function readClassExpression(open: NamedOntology, text: string): ClassExpression {
  return readTyped(open, text, reader => reader.readClass(), ["Class"])
}

/** Reads a whole text that somebody has typed or pasted. */
export function readTyped<Result>(
  { names }: NamedOntology,
  text: string,
  read: (reader: ExpressionReader) => Result,
  kinds: readonly EntityKind[] = [],
): Result | Iri {
  if (text.length > longestExpression)
    throw new Refusal("invalid", "This expression is too long for a field. Add it in the source instead.")
  let fault: unknown
  for (const spelling of plainSpellings(text))
    try {
      const tokens = new TokenReader(spelling)
      const result = read(new ExpressionReader(tokens, names))
      if (tokens.kind !== "end") throw tokens.unexpected("the end")
      return result
    } catch (error) {
      // A label may begin with a sign that means something else in an expression.
      const named = names.find(spelling, kinds)
      if (named !== undefined) return named
      fault = error
    }
  throw fault
}
