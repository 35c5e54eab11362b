/*
 * Decides from the form of an axiom whether it holds no matter what, once names outside a
 * signature are read as empty or as full. The axiom's kind selects a condition, which asks four
 * helpers about its parts. The two for classes call each other, since a complement turns empty
 * into full, and both lead down to plain names and to the two for properties. A helper's false
 * means only that nothing could be shown, so an unclear part can make an axiom count as not local,
 * but not the reverse.
 */
import type { ClassExpression, Iri, ObjectPropertyExpression, OwlAxiom } from "../owl/axioms.ts"
import { boundaries } from "../owl/Ontology.ts"
import { owl, rdfs } from "../owl/vocabulary.ts"

/** What names outside the signature are taken to mean: nothing, or everything. */
export type Outside = "nothing" | "everything"

/**
 * Tells whether an axiom says nothing about a signature: it holds whatever the names of the signature mean, once all
 * others mean nothing (or everything). Looks at the form of the axiom only, so it may keep one too many, never lose one.
 */
export class Locality {
  readonly #signature: ReadonlySet<Iri>
  readonly #outside: Outside

  constructor(signature: ReadonlySet<Iri>, outside: Outside) {
    this.#signature = signature
    this.#outside = outside
  }

  isLocal(axiom: OwlAxiom): boolean {
    const empty = (one: ClassExpression) => this.#isEmpty(one)
    const full = (one: ClassExpression) => this.#isFull(one)
    const never = (property: ObjectPropertyExpression) => this.#relatesNothing(property)
    const always = (property: ObjectPropertyExpression) => this.#relatesEverything(property)
    switch (axiom.type) {
      // An empty class lies below anything, and anything lies below a full one. With the signature
      // {Cat} and the rest read as nothing, Dog below Cat is local, but Cat below Dog is not.
      case "SubClassOf":
        return empty(axiom.subClass) || full(axiom.superClass)
      case "EquivalentClasses":
        return axiom.classes.every(empty) || axiom.classes.every(full)
      case "DisjointClasses":
        // Two classes clash only if both can have members, so one that is not surely empty may
        // remain.
        return axiom.classes.filter(one => !empty(one)).length <= 1
      case "DisjointUnion": {
        const members = axiom.classes.filter(one => !empty(one))
        // With no member left the union is empty, so the class must be empty too. With one left
        // the class has to equal it, which is shown only where both are full. Two or more would
        // also have to be disjoint, which full ones are not.
        return members.length === 0
          ? empty(axiom.class)
          : members.length === 1 && full(axiom.class) && members.every(full)
      }
      case "HasKey":
        // A key compares individuals that share a value for all its properties, so one property
        // without values is enough for it not to apply.
        return empty(axiom.class) || [...axiom.objectProperties, ...axiom.dataProperties].some(never)
      case "SubObjectPropertyOf":
      case "SubDataPropertyOf":
        return never(axiom.subProperty) || always(axiom.superProperty)
      case "SubPropertyChainOf":
        // One step that relates nothing breaks the whole chain.
        return axiom.chain.some(never) || always(axiom.superProperty)
      case "EquivalentObjectProperties":
      case "EquivalentDataProperties":
      // Turning round a relation that is empty or full changes nothing, so inverses need no test
      // of their own.
      case "InverseObjectProperties":
        return axiom.properties.every(never) || axiom.properties.every(always)
      case "DisjointObjectProperties":
      case "DisjointDataProperties":
        return axiom.properties.filter(property => !never(property)).length <= 1
      case "ObjectPropertyDomain":
      case "DataPropertyDomain":
        return never(axiom.property) || full(axiom.domain)
      case "ObjectPropertyRange":
        return never(axiom.property) || full(axiom.range)
      case "DataPropertyRange":
        return never(axiom.property) || axiom.range === rdfs("Literal")
      // These limit or forbid pairs, so they hold by themselves only where there are none.
      // Relating everything does not help: a functional property could then reach two different
      // things.
      case "FunctionalObjectProperty":
      case "InverseFunctionalObjectProperty":
      case "AsymmetricObjectProperty":
      case "IrreflexiveObjectProperty":
      case "FunctionalDataProperty":
      case "NegativeObjectPropertyAssertion":
      case "NegativeDataPropertyAssertion":
        return never(axiom.property)
      case "TransitiveObjectProperty":
      case "SymmetricObjectProperty":
        return never(axiom.property) || always(axiom.property)
      // These demand pairs, so here a property that relates nothing would break the axiom instead
      // of making it hold.
      case "ReflexiveObjectProperty":
      case "ObjectPropertyAssertion":
      case "DataPropertyAssertion":
        return always(axiom.property)
      case "ClassAssertion":
        return full(axiom.class)
      case "DatatypeDefinition":
        // Asks the signature directly, so it makes no difference here whether outside names mean
        // nothing or everything.
        return !this.#signature.has(axiom.datatype)
      // Individuals are not read as nothing or everything, and a rule is not looked into, so these
      // count as not local whatever the signature is.
      case "SameIndividual":
      case "DifferentIndividuals":
      case "Rule":
        return false
      default:
        // Declarations and annotations say nothing at all.
        return true
    }
  }

  /** Whether the expression has no members. */
  #isEmpty(expression: ClassExpression): boolean {
    if (typeof expression === "string")
      return expression === owl("Nothing") || (this.#outside === "nothing" && this.#isOutside(expression))
    switch (expression.type) {
      case "ObjectIntersectionOf":
        // One empty part empties an intersection, even if the others stay unclear; a union needs
        // all of its parts empty.
        return expression.operands.some(part => this.#isEmpty(part))
      case "ObjectUnionOf":
        return expression.operands.every(part => this.#isEmpty(part))
      case "ObjectComplementOf":
        return this.#isFull(expression.operand)
      case "ObjectSomeValuesFrom":
        return this.#relatesNothing(expression.property) || this.#isEmpty(expression.filler)
      case "ObjectMinCardinality":
      case "ObjectExactCardinality":
        // At least 0 holds for everything, so a count of 0 is not empty. From 1 on a partner is
        // needed, and none can be found.
        return (
          expression.cardinality > 0 &&
          (this.#relatesNothing(expression.property) || this.#isEmpty(expression.filler))
        )
      case "DataMinCardinality":
      case "DataExactCardinality":
        return expression.cardinality > 0 && this.#relatesNothing(expression.property)
      case "DataSomeValuesFrom":
      case "ObjectHasValue":
      case "DataHasValue":
      case "ObjectHasSelf":
        return this.#relatesNothing(expression.property)
      case "ObjectAllValuesFrom":
        // Everything is related to everything, itself included, so each individual has a partner
        // that the empty filler does not allow.
        return this.#relatesEverything(expression.property) && this.#isEmpty(expression.filler)
      default:
        return false
    }
  }

  /** Whether everything is a member of the expression. */
  #isFull(expression: ClassExpression): boolean {
    if (typeof expression === "string")
      return expression === owl("Thing") || (this.#outside === "everything" && this.#isOutside(expression))
    switch (expression.type) {
      case "ObjectIntersectionOf":
        return expression.operands.every(part => this.#isFull(part))
      case "ObjectUnionOf":
        return expression.operands.some(part => this.#isFull(part))
      case "ObjectComplementOf":
        return this.#isEmpty(expression.operand)
      case "ObjectSomeValuesFrom":
        // Enough because there is always at least one individual, which is then both a partner and
        // in the filler.
        return this.#relatesEverything(expression.property) && this.#isFull(expression.filler)
      case "ObjectAllValuesFrom":
        return this.#relatesNothing(expression.property) || this.#isFull(expression.filler)
      case "DataAllValuesFrom":
        return this.#relatesNothing(expression.property) || expression.filler === rdfs("Literal")
      case "ObjectHasValue":
      case "DataHasValue":
      case "ObjectHasSelf":
        return this.#relatesEverything(expression.property)
      case "DataSomeValuesFrom":
        return this.#relatesEverything(expression.property) && expression.filler === rdfs("Literal")
      case "ObjectMinCardinality":
        // At least 2 is not full even when everything is related, as there may be just one
        // individual.
        return (
          expression.cardinality === 0 ||
          (expression.cardinality === 1 &&
            this.#relatesEverything(expression.property) &&
            this.#isFull(expression.filler))
        )
      case "DataMinCardinality":
        return expression.cardinality === 0
      case "ObjectMaxCardinality":
        // There is nothing to count, so any maximum is kept, 0 included.
        return this.#relatesNothing(expression.property) || this.#isEmpty(expression.filler)
      case "ObjectExactCardinality":
        // Exactly 0 is the same as at most 0. A higher count asks for partners and so is not full
        // here.
        return (
          expression.cardinality === 0 &&
          (this.#relatesNothing(expression.property) || this.#isEmpty(expression.filler))
        )
      case "DataMaxCardinality":
        return this.#relatesNothing(expression.property)
      case "DataExactCardinality":
        return expression.cardinality === 0 && this.#relatesNothing(expression.property)
      default:
        return false
    }
  }

  #relatesNothing(property: ObjectPropertyExpression): boolean {
    // An inverse is judged by the property it turns round, since both relate nothing, or
    // everything, together.
    const name = nameOf(property)
    if (name === owl("bottomObjectProperty") || name === owl("bottomDataProperty")) return true
    return this.#outside === "nothing" && this.#isOutside(name)
  }

  #relatesEverything(property: ObjectPropertyExpression): boolean {
    const name = nameOf(property)
    if (name === owl("topObjectProperty") || name === owl("topDataProperty")) return true
    return this.#outside === "everything" && this.#isOutside(name)
  }

  #isOutside(name: Iri): boolean {
    // Names in the boundaries do not count as outside even if the signature lacks them, so they
    // are not read as nothing or everything.
    return !boundaries.has(name) && !this.#signature.has(name)
  }
}

function nameOf(property: ObjectPropertyExpression): Iri {
  return typeof property === "string" ? property : property.property
}
