/*
 * Sorts statements into groups so that no group takes two sides of one choice between classes. The
 * choices are read from the axioms first. Each statement then gets one side number per choice and
 * joins the first group that agrees with it, or opens a new one. A group takes over the sides of
 * what joins it, so the outcome depends on the order of the statements.
 */
import type { Iri, OwlAxiom } from "../../owl/axioms.ts"
import { inclusionsOf } from "../rules/inclusionsOf.ts"
import { alternatives, conjuncts } from "../rules/plainExpression.ts"
import type { Taxonomy } from "../Taxonomy.ts"

/** "Everybody is a man or a woman" gives a choice between two classes. */
function choicesIn(axioms: readonly OwlAxiom[]): readonly (readonly Iri[])[] {
  return axioms
    .flatMap(axiom => inclusionsOf(axiom) ?? [])
    .flatMap(([lower, upper]) => {
      // What is denied below is a choice above: "a person who is no man is a woman" gives man or
      // woman. Other conjuncts of the lower side, here the person, are dropped.
      const denied = conjuncts(lower).flatMap(part =>
        typeof part === "object" && part.type === "ObjectComplementOf" ? [part.operand] : [],
      )
      return conjuncts(upper).map(part => [...denied, ...alternatives(part)])
    })
    .map(choice => choice.filter(each => typeof each === "string"))
    .filter(choice => choice.length > 1)
}

/**
 * Statements that say of somebody what is on different sides of a choice, in different groups: there can be exceptions to each of
 * them, but none to both.
 */
export function inGroups(
  statements: readonly OwlAxiom[],
  classes: Taxonomy,
  axioms: readonly OwlAxiom[],
): readonly (readonly OwlAxiom[])[] {
  const choices = choicesIn(axioms)
  const sidesOf = new Map<Iri, readonly number[]>()
  const groups: { readonly sides: number[]; readonly statements: OwlAxiom[] }[] = []
  for (const statement of statements) {
    const said =
      "superClass" in statement ? statement.superClass : "class" in statement ? statement.class : ""
    const name = typeof said === "string" ? said : ""
    // -1 stands for a choice that says nothing of the name. A name below several sides counts for
    // the first of them.
    const sides = sidesOf.get(name) ?? choices.map(choice => choice.findIndex(side => isBelow(name, side)))
    sidesOf.set(name, sides)
    // Sides clash only where both are set: [0, -1] fits a group with [-1, 1], but not one with [1,
    // -1].
    const isFree = (taken: readonly number[]) =>
      sides.every((side, index) => side < 0 || taken[index]! < 0 || taken[index] === side)
    const known = groups.find(each => isFree(each.sides))
    const group = known ?? { sides: choices.map(() => -1), statements: [] }
    if (!known) groups.push(group)
    // Unset sides are skipped, or a statement without a side would wipe out what the group has
    // already taken.
    for (const [index, side] of sides.entries()) if (side >= 0) group.sides[index] = side
    group.statements.push(statement)
  }
  return groups.map(group => group.statements)

  function isBelow(name: Iri, side: Iri): boolean {
    const [lower, upper] = [classes.groupOf(name), classes.groupOf(side)]
    return (
      lower !== undefined && upper !== undefined && (lower === upper || classes.ancestors(lower).has(upper))
    )
  }
}
