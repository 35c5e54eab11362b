import type { ClassExpression } from "../owl/axioms.ts"
import { ExpressionReader } from "../owl/readExpression.ts"
import { TokenReader } from "../owl/TokenReader.ts"
import type { NamedOntology } from "../store/OpenOntology.ts"

/** What somebody has typed as a class: a name of any kind or an expression. Throws a `SyntaxFault`. */
export function readClassExpression({ names }: NamedOntology, text: string): ClassExpression {
  try {
    const tokens = new TokenReader(text)
    const expression = new ExpressionReader(tokens, names).readClass()
    if (tokens.kind !== "end") throw tokens.unexpected("the end")
    return expression
  } catch (error) {
    // A label may begin with a sign that means something else in an expression.
    const named = names.find(text, ["Class"])
    if (named !== undefined) return named
    throw error
  }
}
