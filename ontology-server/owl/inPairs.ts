import type { Axiom } from "./axioms.ts"

/** RDF relates two things at a time: what an equality of more members is once it has been in an RDF file. */
export function inPairs(axiom: Axiom): readonly Axiom[] {
  const pairs = <Member>(members: readonly Member[]): (readonly Member[])[] => {
    const first = members.find(member => typeof member === "string") ?? members[0]!
    return members.filter(member => member !== first).map(member => [first, member])
  }
  switch (axiom.type) {
    case "EquivalentClasses":
      return axiom.classes.length > 2 ? pairs(axiom.classes).map(classes => ({ ...axiom, classes })) : [axiom]
    case "EquivalentObjectProperties":
      return axiom.properties.length > 2
        ? pairs(axiom.properties).map(properties => ({ ...axiom, properties }))
        : [axiom]
    case "EquivalentDataProperties":
      return axiom.properties.length > 2
        ? pairs(axiom.properties).map(properties => ({ ...axiom, properties }))
        : [axiom]
    case "SameIndividual":
      return axiom.individuals.length > 2
        ? pairs(axiom.individuals).map(individuals => ({ ...axiom, individuals }))
        : [axiom]
    default:
      return [axiom]
  }
}
