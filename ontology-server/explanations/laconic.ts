import type { ClassExpression, OwlAxiom } from "../owl/axioms.ts"
import { owl } from "../owl/vocabulary.ts"
import { type Follows, type Justification, minimalPart } from "./findJustifications.ts"

/** The same reason with every part of an axiom dropped that plays no role. */
export async function laconic(justification: Justification, follows: Follows): Promise<Justification> {
  let axioms = justification
  for (let index = 0; index < axioms.length; ) {
    const weaker = await firstThat(weakerAxioms(axioms[index]!), axiom => follows(axioms.with(index, axiom)))
    if (weaker) axioms = axioms.with(index, weaker)
    else index++
  }
  // What one axiom says less may make another one superfluous, or equal to it.
  return (await minimalPart(axioms, follows)) ?? justification
}

async function firstThat<Item>(items: Iterable<Item>, isWanted: (item: Item) => boolean | Promise<boolean>) {
  for (const item of items) if (await isWanted(item)) return item
  return undefined
}

/** Axioms that say a little less than this one, those that leave most out first. */
function* weakerAxioms(axiom: OwlAxiom): Generator<OwlAxiom> {
  switch (axiom.type) {
    case "SubClassOf":
      for (const subClass of stricter(axiom.subClass)) yield { ...axiom, subClass }
      for (const superClass of looser(axiom.superClass)) yield { ...axiom, superClass }
      return
    case "EquivalentClasses":
      for (const [subClass, superClass] of ordered(axiom.classes))
        yield { type: "SubClassOf", subClass, superClass }
      return
    case "DisjointUnion":
      yield { type: "DisjointClasses", classes: axiom.classes }
      for (const subClass of axiom.classes) yield { type: "SubClassOf", subClass, superClass: axiom.class }
      yield {
        type: "SubClassOf",
        subClass: axiom.class,
        superClass: { type: "ObjectUnionOf", operands: axiom.classes },
      }
      return
    case "DisjointClasses":
      for (const classes of fewer(axiom.classes)) yield { ...axiom, classes }
      for (const [index, member] of axiom.classes.entries())
        for (const part of stricter(member)) yield { ...axiom, classes: axiom.classes.with(index, part) }
      return
    case "ClassAssertion":
      for (const type of looser(axiom.class)) yield { ...axiom, class: type }
      return
    case "ObjectPropertyDomain":
    case "DataPropertyDomain":
      for (const domain of looser(axiom.domain)) yield { ...axiom, domain }
      return
    case "ObjectPropertyRange":
      for (const range of looser(axiom.range)) yield { ...axiom, range }
      return
    case "EquivalentObjectProperties":
      for (const [subProperty, superProperty] of ordered(axiom.properties))
        yield { type: "SubObjectPropertyOf", subProperty, superProperty }
      return
    case "EquivalentDataProperties":
      for (const [subProperty, superProperty] of ordered(axiom.properties))
        yield { type: "SubDataPropertyOf", subProperty, superProperty }
      return
    case "DisjointObjectProperties":
      for (const properties of fewer(axiom.properties)) yield { ...axiom, properties }
      return
    case "DisjointDataProperties":
      for (const properties of fewer(axiom.properties)) yield { ...axiom, properties }
      return
    case "SameIndividual":
    case "DifferentIndividuals":
      for (const individuals of fewer(axiom.individuals)) yield { ...axiom, individuals }
      return
  }
}

/** Expressions with more members, but for owl:Thing: to say that is to say nothing. */
function looser(expression: ClassExpression): ClassExpression[] {
  return changed(expression, "ObjectIntersectionOf", looserPart, stricterPart)
}

/** Expressions with fewer members, but for owl:Nothing. */
function stricter(expression: ClassExpression): ClassExpression[] {
  return changed(expression, "ObjectUnionOf", stricterPart, looserPart)
}

function looserPart(part: ClassExpression): ClassExpression[] {
  return part === owl("Thing") ? [] : [owl("Thing"), ...looser(part)]
}

function stricterPart(part: ClassExpression): ClassExpression[] {
  return part === owl("Nothing") ? [] : [owl("Nothing"), ...stricter(part)]
}

/** Drops one part of what is joined; else changes a part in the same direction, under "not" and "max" in the other. */
function changed(
  expression: ClassExpression,
  joined: "ObjectIntersectionOf" | "ObjectUnionOf",
  same: (part: ClassExpression) => ClassExpression[],
  opposite: (part: ClassExpression) => ClassExpression[],
): ClassExpression[] {
  if (typeof expression === "string") return []
  switch (expression.type) {
    case "ObjectIntersectionOf":
    case "ObjectUnionOf": {
      const { operands } = expression
      const shorter = expression.type === joined ? fewer(operands, 1) : []
      // The first change of a part leaves nothing of it, which `shorter` has done already.
      const tried = expression.type === joined ? 1 : 0
      return [
        ...shorter.map(left => (left.length === 1 ? left[0]! : { ...expression, operands: left })),
        ...operands.flatMap((part, index) =>
          same(part)
            .slice(tried)
            .map(each => ({ ...expression, operands: operands.with(index, each) })),
        ),
      ]
    }
    case "ObjectComplementOf":
      return opposite(expression.operand).map(operand => ({ ...expression, operand }))
    case "ObjectSomeValuesFrom":
    case "ObjectAllValuesFrom":
    case "ObjectMinCardinality":
      return same(expression.filler).map(filler => ({ ...expression, filler }))
    case "ObjectMaxCardinality":
      return opposite(expression.filler).map(filler => ({ ...expression, filler }))
    default:
      return []
  }
}

/** The list without one of its members, as long as so many are left. */
function fewer<Member>(members: readonly Member[], atLeast = 2): (readonly Member[])[] {
  return members.length > atLeast ? members.map((_, index) => members.toSpliced(index, 1)) : []
}

function ordered<Member>(members: readonly Member[]): (readonly [Member, Member])[] {
  return members.flatMap(one => members.filter(other => other !== one).map(other => [one, other] as const))
}
