/*
 * Turns edits of a property's relations, characteristics and chains into axioms to add and remove.
 * For relations, the kind of the property decides: `ruleFor` looks up by relation and kind which
 * targets are allowed and how their axioms are made and found. Adding goes through `relationOf` to
 * `relate`; deleting goes through `retractRelation`, which finds the target by its shown text and
 * rewrites axioms shared by several properties. Characteristics and chains need no such lookup and
 * go straight to `state` and `retract`.
 */
import { characteristics } from "../../protocol/expressionNames.ts"
import { isSameExpression } from "../entities/axiomId.ts"
import { chainText, targetText } from "../entities/propertyItem.ts"
import {
  type PropertyKind,
  type PropertyRelation,
  type PropertyRelationName,
  propertyKindOf,
  propertyRelations,
  type RelationTarget,
} from "../entities/propertyRelations.ts"
import type { Axiom, AxiomChanges, AxiomOf, Iri } from "../owl/axioms.ts"
import { entityKinds } from "../owl/Ontology.ts"
import { owl } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import type { EditOp, EditRule } from "./EditRule.ts"
import { readClass, readEntity, readObjectProperty, readRange } from "./naming.ts"
import { readRestriction } from "./readRestriction.ts"
import { joined, nothing, refuseImported, retract, state } from "./stating.ts"

export const propertyRules = {
  addPropertyDomain: add("Add domain to", "domain"),
  deletePropertyDomain: remove("Delete domain of", "domain"),
  addPropertyRange: add("Add range to", "range"),
  deletePropertyRange: remove("Delete range of", "range"),
  addSubPropertyOf: add("Add super-property to", "subProperty"),
  deleteSubPropertyOf: remove("Delete super-property of", "subProperty"),
  addInverseProperty: add("Add inverse to", "inverse"),
  deleteInverseProperty: remove("Delete inverse of", "inverse"),
  addEquivalentProperty: add("Add equivalent property to", "equivalent"),
  deleteEquivalentProperty: remove("Delete equivalent property of", "equivalent"),
  addDisjointProperty: add("Add disjoint property to", "disjoint"),
  deleteDisjointProperty: remove("Delete disjoint property of", "disjoint"),
  addCharacteristic: {
    title: "Add characteristic to",
    changes: (open, op) => state(open, characteristic(open, op)),
  },
  deleteCharacteristic: {
    title: "Delete characteristic of",
    changes: (open, op) => retract(open, characteristic(open, op)),
  },
  addPropertyChain: {
    title: "Add property chain to",
    changes: (open, op) => {
      const axiom = chain(open, op)
      // Checked only when adding, so this rule does not stand in the way of deleting a shorter
      // chain. An empty value splits into one empty link, which `readObjectProperty` gets before
      // this check.
      if (axiom.chain.length < 2)
        throw new Refusal("invalid", "A property chain needs at least two properties.")
      return state(open, axiom)
    },
  },
  deletePropertyChain: {
    title: "Delete property chain of",
    changes: (open, op) => {
      const stated = open.ontology.find("SubPropertyChainOf", "superProperty", op.iri)
      // Compared as text first; the value is parsed only when no chain matches. An imported chain
      // is not among `stated`, so it takes that way too, and `retract` then refuses it by the
      // import's name.
      const same = stated.find(axiom => chainText(axiom) === op.value.trim())
      return retract(open, same ?? chain(open, op))
    },
  },
} as const satisfies Record<string, EditRule>

function add(title: string, name: PropertyRelationName): EditRule {
  return {
    title,
    changes: (open, op) => relate(open, name, op.iri, relationOf(open, name, op)),
    ...(isWritten(name) && { value: (open, op) => targetText(open, relationOf(open, name, op).target) }),
  }
}

function remove(title: string, name: PropertyRelationName): EditRule {
  return {
    title,
    // `retractRelation` gives undefined when there is no such relation, so that callers can tell
    // this from a change; here it simply means no change.
    changes: (open, { iri, target }) => retractRelation(open, name, iri, target) ?? nothing,
    ...(isWritten(name) && { value: (_, { target }) => target }),
  }
}

/** The change notes show domains and ranges as text. */
function isWritten(name: PropertyRelationName): boolean {
  return name === "domain" || name === "range"
}

/** A relation that is to be stated. */
interface NewRelation {
  readonly target: RelationTarget
  readonly axiom: Axiom
}

function relationOf(open: NamedOntology, name: PropertyRelationName, op: EditOp): NewRelation {
  // An empty `restrictionType` means that `target` is text to be read; otherwise the parts of a
  // restriction are in the edit.
  if (op.restrictionType === "") return readRelation(open, name, op.iri, op.target)
  const rule = ruleFor(open, name, op.iri)
  // A restriction is a class expression, so it fits only where targets are classes. The range of a
  // data property, for instance, takes data ranges.
  if (rule.targets !== "class") throw new Refusal("invalid", "A restriction is no range of this property.")
  // `axiomType` tells the kind of the restricted property here, not the relation as in the class
  // rules. Anything but `DataRestriction` counts as an object property.
  const target = readRestriction(
    open,
    op,
    op.axiomType === "DataRestriction" ? "DataProperty" : "ObjectProperty",
  )
  return { target, axiom: rule.make(op.iri, target) }
}

export function readRelation(
  open: NamedOntology,
  name: PropertyRelationName,
  iri: Iri,
  text: string,
): NewRelation {
  const rule = ruleFor(open, name, iri)
  // The calls of `make` look alike, but each case narrows `rule` to one kind of target. A single
  // call after the switch would lose the tie between the target's type and the rule.
  switch (rule.targets) {
    case "class": {
      const target = readClass(open, text)
      return { target, axiom: rule.make(iri, target) }
    }
    case "range": {
      const target = readRange(open, text)
      return { target, axiom: rule.make(iri, target) }
    }
    case "objectProperty": {
      const target = readObjectProperty(open, text)
      return { target, axiom: rule.make(iri, target) }
    }
    default: {
      const target = readEntity(open, text, kindsOfTargets[rule.targets])
      return { target, axiom: rule.make(iri, target) }
    }
  }
}

/**
 * Holds the entity kinds for the targets that have no case of their own in `readRelation`. A new
 * kind of target needs either an entry here or a case there.
 */
const kindsOfTargets = {
  dataProperty: ["DataProperty"],
  annotationProperty: ["AnnotationProperty"],
  iri: entityKinds,
} as const

function ruleFor(open: NamedOntology, name: PropertyRelationName, iri: Iri): PropertyRelation {
  // A missing entry means that properties of this kind cannot have the relation at all, which is
  // refused before any target is read.
  const rule = propertyRelations[name][kindOf(open, iri)]
  if (!rule) throw new Refusal("invalid", `Properties of this kind have no ${name} properties.`)
  return rule
}

function kindOf(open: NamedOntology, iri: Iri): PropertyKind {
  const kind = propertyKindOf(open.names.kindsOf(iri))
  if (!kind) throw new Refusal("invalid", `${open.names.label(iri)} is no property.`)
  return kind
}

export function relate(
  open: NamedOntology,
  name: PropertyRelationName,
  iri: Iri,
  { target, axiom }: NewRelation,
): AxiomChanges {
  // A property may be its own inverse, which makes it symmetric, so `inverse` is exempt.
  if (target === iri && name !== "inverse")
    throw new Refusal("invalid", "A property cannot be put in relation to itself.")
  // Only the ontology's own statements count. What an import says can still be stated here as
  // well, and then no longer depends on that import.
  const isStated = ruleFor(open, name, iri)
    .stated(open, iri)
    .some(stated => stated.ontologyIri === undefined && isSameExpression(stated.target, target))
  return isStated ? nothing : { added: [axiom], removed: [] }
}

/** Ends a relation, named as the editor's row names it; undefined when there is none. */
export function retractRelation(
  open: NamedOntology,
  name: PropertyRelationName,
  iri: Iri,
  sent: string,
): AxiomChanges | undefined {
  const stated = ruleFor(open, name, iri).stated(open, iri)
  // The text of a row is matched before it is parsed, so a shown target is found even if its text
  // could not be read back. Text that matches no row is read like a new target and may be refused
  // as such.
  const wanted =
    stated.find(({ target }) => targetText(open, target) === sent)?.target ??
    readRelation(open, name, iri, sent).target
  // The same target can be stated by several axioms, and in imports too, so all matches are
  // gathered and not just the first.
  const found = stated.filter(({ target }) => isSameExpression(target, wanted))
  const own = found.filter(({ ontologyIri }) => ontologyIri === undefined)
  // Own statements are removed even if an import repeats them; the row may then remain as an
  // imported one.
  if (own.length > 0) return joined(...own.map(({ axiom, target }) => withoutTarget(axiom, iri, target)))
  // Reached only without own statements: a match must then be imported and is refused, and no
  // match gives undefined.
  const [imported] = found
  return imported?.ontologyIri === undefined ? undefined : refuseImported(imported.ontologyIri)
}

/** Of more than two equals only the pair is parted: equivalents lose the target, disjoint ones keep all other pairs. */
function withoutTarget(axiom: Axiom, iri: Iri, target: RelationTarget): AxiomChanges {
  // One remainder is made for each member listed here. Parting P and Q in P, Q, R leaves P, R for
  // equivalents, but Q, R and P, R for disjoint ones.
  const gone = axiom.type.startsWith("Equivalent") ? [target] : [iri, target]
  // A remainder of one property relates it to nothing and is dropped, so parting a plain pair only
  // removes the axiom.
  const isSeveral = ({ properties }: { properties: readonly RelationTarget[] }) => properties.length > 1
  const without = <Member extends RelationTarget>(members: readonly Member[], parted: RelationTarget) =>
    members.filter(member => !isSameExpression(member, parted))
  // The object and data cases do the same, but stay apart so that each spread keeps its axiom type
  // together with the matching type of members.
  switch (axiom.type) {
    case "EquivalentObjectProperties":
    case "DisjointObjectProperties": {
      const rests = gone.map(member => ({ ...axiom, properties: without(axiom.properties, member) }))
      return { removed: [axiom], added: rests.filter(isSeveral) }
    }
    case "EquivalentDataProperties":
    case "DisjointDataProperties": {
      const rests = gone.map(member => ({ ...axiom, properties: without(axiom.properties, member) }))
      return { removed: [axiom], added: rests.filter(isSeveral) }
    }
    default:
      // The other axioms hold a single relation, so they go as a whole.
      return { removed: [axiom], added: [] }
  }
}

function characteristic(open: NamedOntology, { iri, target }: EditOp): Axiom {
  // Accepts the full IRI or the short form, such as `owl:FunctionalProperty`, and takes the bare
  // name from it.
  const name = characteristics.find(name => [owl(`${name}Property`), `owl:${name}Property`].includes(target))
  if (!name) throw new Refusal("invalid", `There is no characteristic “${target}”.`)
  const kind = kindOf(open, iri)
  // The kind completes the axiom type: `Functional` becomes `FunctionalObjectProperty` here and
  // `FunctionalDataProperty` below, the only one that data properties have.
  if (kind === "ObjectProperty") return { type: `${name}ObjectProperty`, property: iri }
  if (kind === "DataProperty" && name === "Functional")
    return { type: "FunctionalDataProperty", property: iri }
  throw new Refusal("invalid", "Only object properties have this characteristic.")
}

/** "{IRI} o {IRI}" */
function chain(open: NamedOntology, { iri, value }: EditOp): AxiomOf<"SubPropertyChainOf"> {
  // Splits at an `o` that stands alone between spaces, so letters within an IRI do not count: `p o
  // q o r` gives three links, in order. The lookbehind lets a match start only at the beginning of
  // a run of spaces, which spares retries from every space in a long run.
  const links = value.split(/(?<!\s)\s+o\s+/).map(link => readObjectProperty(open, link.trim()))
  return { type: "SubPropertyChainOf", chain: links, superProperty: iri }
}
