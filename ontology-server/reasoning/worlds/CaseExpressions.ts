import type { ClassExpression } from "../../owl/axioms.ts"
import { owl } from "../../owl/vocabulary.ts"
import { type Concepts, NOTHING, THING } from "../rules/Concepts.ts"
import { Expressions } from "../rules/Expressions.ts"
import { oppositeOf } from "../rules/oppositeOf.ts"
import { inverseOf } from "../rules/Properties.ts"
import { alternatives, conjuncts, plainExpression } from "../rules/plainExpression.ts"

/** Class expressions as concepts that also say "either … or", which only worlds can go into. */
export class CaseExpressions extends Expressions {
  readonly #concepts: Concepts
  /** Concepts by what they stand for; undefined where a part cannot be said. */
  readonly #known = new Map<string, number | undefined>()

  constructor(concepts: Concepts) {
    super(concepts)
    this.#concepts = concepts
  }

  override include(lower: ClassExpression, upper: ClassExpression): boolean {
    return alternatives(lower)
      .map(alternative => {
        const { direct, opposites } = inParts(alternative)
        const concept = this.#together(THING, direct)
        return concept !== undefined && this.#choose(concept, [upper, ...opposites])
      })
      .every(isWhole => isWhole)
  }

  /** `context` holds everything for which it matters whether it belongs to the expression. */
  override recognize(expression: ClassExpression, context = THING): number | undefined {
    if (isDirect(expression)) return super.recognize(expression)
    const { direct, opposites } = inParts(expression)
    const concept = this.#together(context, direct)
    if (concept === undefined || opposites.length === 0) return concept
    return this.#remember(`${concept} without ${JSON.stringify(opposites)}`, other =>
      this.#choose(concept, opposites, [other]),
    )
  }

  override imply(concept: number, expression: ClassExpression): boolean {
    return conjuncts(expression)
      .map(part => this.#choose(concept, [part]))
      .every(isWhole => isWhole)
  }

  /** The concept of what is in the context and in all of some expressions. */
  #together(context: number, expressions: readonly ClassExpression[]): number | undefined {
    const parts = expressions.map(expression => this.#recognizePart(expression, context))
    return parts.every(part => part !== undefined)
      ? this.#concepts.together([context, ...parts].filter(part => part !== THING))
      : undefined
  }

  #recognizePart(expression: ClassExpression, context: number): number | undefined {
    if (typeof expression === "string" || isDirect(expression)) return super.recognize(expression)
    const concepts = this.#concepts
    if (expression.type === "ObjectUnionOf") {
      const parts = expression.operands.map(operand => this.recognize(operand, context))
      return parts.every(part => part !== undefined) ? concepts.anyOf(parts) : undefined
    }
    if (expression.type !== "ObjectSomeValuesFrom" && expression.type !== "ObjectMinCardinality")
      return undefined
    const property = concepts.properties.numberOf(expression.property)
    if (concepts.properties.isTop(property)) return undefined
    // Only of what such links lead to it has to be known.
    const filler = this.recognize(expression.filler, concepts.along(THING, property))
    if (filler === undefined) return undefined
    if (!("cardinality" in expression)) return concepts.along(filler, inverseOf(property))
    return concepts.areSimple([property])
      ? concepts.counted("atLeast", property, filler, expression.cardinality)
      : undefined
  }

  /** States that whatever belongs to the concept belongs to one of the expressions or concepts. */
  #choose(concept: number, expressions: readonly ClassExpression[], others: readonly number[] = []): boolean {
    const all = expressions.flatMap(options)
    if (all.includes(owl("Thing"))) return true
    const possible = all.filter(option => option !== owl("Nothing"))
    const [single] = possible
    if (single !== undefined && possible.length + others.length === 1 && !isDenial(single))
      return super.imply(concept, single)
    // "Is no B, or a C" says that every B is a C.
    const denied = possible.map(oppositeOf).filter(isDirect)
    const held = this.#together(concept, denied)
    if (held === undefined) return false
    const left = possible.filter(option => !isDirect(oppositeOf(option)))
    const [only, ...further] = left
    if (only !== undefined && further.length + others.length === 0) return super.imply(held, only)
    const concepts = [...others, ...left.map(option => this.#below(option))]
    if (!concepts.every(each => each !== undefined)) return false
    if (concepts.length === 0) this.#concepts.include(held, NOTHING)
    else if (concepts.length === 1) this.#concepts.include(held, concepts[0]!)
    else this.#concepts.either(held, concepts)
    return true
  }

  /** A concept that lies below an expression. */
  #below(expression: ClassExpression): number | undefined {
    if (typeof expression === "string") return this.#concepts.class(expression)
    if (expression.type === "ObjectOneOf") return super.recognize(expression)
    return this.#remember(`in ${JSON.stringify(expression)}`, concept => super.imply(concept, expression))
  }

  #remember(key: string, define: (concept: number) => boolean): number | undefined {
    if (!this.#known.has(key)) {
      const concept = this.#concepts.fresh()
      this.#known.set(key, define(concept) ? concept : undefined)
    }
    return this.#known.get(key)
  }
}

/** Whether the rules recognize everything that belongs to it, without a choice. */
function isDirect(expression: ClassExpression): boolean {
  const plain = plainExpression(expression)
  if (typeof plain === "string") return true
  switch (plain.type) {
    case "ObjectIntersectionOf":
    case "ObjectUnionOf":
      return plain.operands.every(isDirect)
    case "ObjectSomeValuesFrom":
    case "ObjectMinCardinality":
      return isDirect(plain.filler)
    case "ObjectOneOf":
    case "ObjectHasSelf":
    case "DataSomeValuesFrom":
      return true
    default:
      return false
  }
}

const denials: ReadonlySet<string> = new Set([
  "ObjectComplementOf",
  "ObjectAllValuesFrom",
  "ObjectMaxCardinality",
  "DataAllValuesFrom",
  "DataMaxCardinality",
])

function isDenial(expression: ClassExpression): boolean {
  return typeof expression === "object" && expression.type === "ObjectComplementOf"
}

/** What must hold for "A and not B", and what is left when that is not so. */
function inParts(expression: ClassExpression) {
  const parts = conjuncts(expression)
  const isDenied = (part: ClassExpression) => typeof part === "object" && denials.has(part.type)
  return { direct: parts.filter(part => !isDenied(part)), opposites: parts.filter(isDenied).map(oppositeOf) }
}

/** What something may be that belongs to an expression. */
function options(expression: ClassExpression): readonly ClassExpression[] {
  const plain = plainExpression(expression)
  if (typeof plain === "string") return [plain]
  if (plain.type === "ObjectUnionOf") return plain.operands.flatMap(options)
  if (plain.type === "ObjectOneOf")
    return plain.individuals.map(individual => ({ type: "ObjectOneOf", individuals: [individual] }))
  if (plain.type === "ObjectComplementOf") {
    const operand = plainExpression(plain.operand)
    // "Not" in front of "and", "or" and "only" goes into them.
    if (!isDirect(operand)) return options(oppositeOf(operand))
    if (operand === owl("Nothing")) return [owl("Thing")]
    if (operand === owl("Thing")) return [owl("Nothing")]
  }
  return [plain]
}
