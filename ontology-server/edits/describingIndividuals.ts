/*
 * Turns operations on an individual into axioms to add or remove: its types, its relations and
 * values, also negative ones, and which individuals it is the same as or different from. Additions
 * are built from the names sent and go through state. Types and relations are removed by building
 * the same axiom again for retract, while values and equalities are first looked up among the
 * stated axioms, since what is sent need not describe the whole axiom. What is found in an import
 * alone is refused by the name of that import.
 */
import { isSameExpression } from "../entities/axiomId.ts"
import { faultInValue } from "../entities/propertyValues.ts"
import { readTags } from "../entities/readAnnotationValue.ts"
import type { AxiomChanges, AxiomOf, Iri } from "../owl/axioms.ts"
import { xsd } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import type { EditOp, EditRule } from "./EditRule.ts"
import { readClass, readEntity, readObjectProperty } from "./naming.ts"
import { sentValue } from "./readPropertyValue.ts"
import { joined, nothing, refuseImported, retract, state } from "./stating.ts"

export const individualRules = {
  addClassAssertion: {
    title: "Add type to",
    changes: (open, op) => state(open, typeAssertion(open, op)),
  },
  removeClassAssertion: {
    title: "Delete type of",
    changes: (open, op) => retract(open, typeAssertion(open, op)),
  },
  addObjectPropertyAssertion: addLink("Add relation to", "ObjectPropertyAssertion"),
  deleteObjectPropertyAssertion: removeLink("Delete relation of", "ObjectPropertyAssertion"),
  addNegativeObjectPropertyAssertion: addLink("Add negative relation to", "NegativeObjectPropertyAssertion"),
  deleteNegativeObjectPropertyAssertion: removeLink(
    "Delete negative relation of",
    "NegativeObjectPropertyAssertion",
  ),
  addDataPropertyAssertion: {
    title: "Add value to",
    // The property comes first because sentValue needs it to read the value. A fault is thrown
    // before state is reached, so nothing is half done.
    changes: (open, op) => {
      const property = readEntity(open, op.property, ["DataProperty"])
      const value = sentValue(open, property, op)
      const fault = faultInValue(open, property, value)
      if (fault) throw new Refusal("invalid", `${fault}.`)
      return state(open, { type: "DataPropertyAssertion", property, subject: op.iri, value })
    },
  },
  deleteDataPropertyAssertion: removeValue("Delete value of", "DataPropertyAssertion"),
  addNegativeDataPropertyAssertion: {
    title: "Add negative value to",
    changes: (open, op) => {
      const property = readEntity(open, op.property, ["DataProperty"])
      const value = sentValue(open, property, op)
      return state(open, { type: "NegativeDataPropertyAssertion", property, subject: op.iri, value })
    },
  },
  deleteNegativeDataPropertyAssertion: removeValue(
    "Delete negative value of",
    "NegativeDataPropertyAssertion",
  ),
  addSameIndividual: addEqual("Add same individual to", "SameIndividual"),
  deleteSameIndividual: removeEqual("Delete same individual of", "SameIndividual"),
  addDifferentIndividual: addEqual("Add different individual to", "DifferentIndividuals"),
  deleteDifferentIndividual: removeEqual("Delete different individual of", "DifferentIndividuals"),
} as const satisfies Record<string, EditRule>

function typeAssertion(open: NamedOntology, { iri, classIri }: EditOp): AxiomOf<"ClassAssertion"> {
  return { type: "ClassAssertion", class: readClass(open, classIri), individual: iri }
}

type Link = "ObjectPropertyAssertion" | "NegativeObjectPropertyAssertion"
type Value = "DataPropertyAssertion" | "NegativeDataPropertyAssertion"
type Equal = "SameIndividual" | "DifferentIndividuals"

/**
 * The property may be an expression: "inverse(...)" around a property gives ObjectInverseOf in the
 * axiom. Adding and removing share this builder, so both read the same text in the same way.
 */
function link(open: NamedOntology, type: Link, op: EditOp): AxiomOf<Link> {
  return {
    type,
    property: readObjectProperty(open, op.property),
    subject: op.iri,
    target: readIndividual(open, op.target),
  }
}

function addLink(title: string, type: Link): EditRule {
  return { title, changes: (open, op) => state(open, link(open, type, op)) }
}

function removeLink(title: string, type: Link): EditRule {
  return { title, changes: (open, op) => retract(open, link(open, type, op)) }
}

/** Found by its text, and by language and datatype when they are sent. */
function removeValue(title: string, type: Value): EditRule {
  return {
    title,
    changes: (open, op) => {
      const property = readEntity(open, op.property, ["DataProperty"])
      const { language, datatype } = readTags(open, op)
      // Text has to match exactly, language regardless of case. A value without a datatype counts
      // as xsd:string, so it is also found when that datatype is sent.
      const isMeant = ({ value, property: other }: AxiomOf<Value>) =>
        other === property &&
        value.value === op.value &&
        (!language || value.language?.toLowerCase() === language.toLowerCase()) &&
        (!datatype || (value.datatype ?? xsd("string")) === datatype)
      const stated = open.ontology.find(type, "subject", op.iri).filter(isMeant)
      // Several values can share a text, but one goes at a time. A plain one is preferred; if
      // there is none, "9" also removes "9"^^xsd:integer.
      const chosen = stated.find(({ value }) => !value.language && !value.datatype) ?? stated[0]
      if (chosen) return { added: [], removed: [chosen] }
      const importing = open.imports.find(({ ontology }) =>
        ontology.find(type, "subject", op.iri).some(isMeant),
      )
      // Already gone is no error, so the same deletion can be sent twice.
      return importing ? refuseImported(importing.iri) : nothing
    },
  }
}

/**
 * Nameless individuals are passed on as they are; readEntity is for names.
 */
function readIndividual(open: NamedOntology, text: string): Iri {
  return text.startsWith("_:") ? text : readEntity(open, text, ["NamedIndividual"])
}

function addEqual(title: string, type: Equal): EditRule {
  return {
    title,
    changes: (open, { iri, target }) => {
      const other = readIndividual(open, target)
      if (other === iri) throw new Refusal("invalid", "An individual cannot be put in relation to itself.")
      // Any axiom that holds both will do, also one with more members, so a pair inside a larger
      // statement is not stated again.
      const isStated = open.ontology
        .find(type, "individuals", iri)
        .some(({ individuals }) => individuals.includes(other))
      return isStated ? nothing : state(open, { type, individuals: [iri, other] })
    },
  }
}

/** Sameness loses the other one; of different individuals only the pair is parted, all others stay different. */
function removeEqual(title: string, type: Equal): EditRule {
  return {
    title,
    changes: (open, { iri, target }) => {
      const other = readIndividual(open, target)
      const isMeant = ({ individuals }: AxiomOf<Equal>) => individuals.includes(other)
      const stated = open.ontology.find(type, "individuals", iri).filter(isMeant)
      const importing = open.imports.find(({ ontology }) =>
        ontology.find(type, "individuals", iri).some(isMeant),
      )
      // An import counts only when there is nothing to change here; otherwise the local axioms are
      // changed and the import keeps its own.
      if (stated.length === 0 && importing) refuseImported(importing.iri)
      // Parting :lunch and :snack in DifferentIndividuals(:lunch :dinner :snack) makes two axioms,
      // :dinner with :snack and :lunch with :dinner. Sameness needs one rest, without the other
      // individual.
      const gone = type === "SameIndividual" ? [other] : [iri, other]
      return joined(...stated.map(axiom => withoutMembers(axiom, gone)))
    },
  }
}

/** For each of these the axiom without it; a single one left says nothing. */
function withoutMembers(axiom: AxiomOf<Equal>, gone: readonly Iri[]): AxiomChanges {
  // The spread carries over the remaining fields, annotations included, to each rest.
  const rests = gone.map(member => ({
    ...axiom,
    individuals: axiom.individuals.filter(each => !isSameExpression(each, member)),
  }))
  // SameIndividual(:lunch :meal) without :meal has one member left, so the axiom goes and none is
  // added.
  return { removed: [axiom], added: rests.filter(({ individuals }) => individuals.length > 1) }
}
