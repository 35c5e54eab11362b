import {
  type Axiom,
  type AxiomChanges,
  type AxiomType,
  type EntityKind,
  type Iri,
  isOwlAxiom,
} from "../owl/axioms.ts"
import { Ontology } from "../owl/Ontology.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import type { EditRule } from "./EditRule.ts"
import { namesEntity } from "./replaceIri.ts"
import { refuseImported } from "./stating.ts"

export const deletionRules = {
  deleteClass: remove("Delete class"),
  deleteObjectProperty: remove("Delete object property"),
  deleteDataProperty: remove("Delete data property"),
  deleteAnnotationProperty: remove("Delete annotation property"),
  deleteDatatype: remove("Delete datatype"),
  deleteIndividual: remove("Delete individual"),
} as const satisfies Record<string, EditRule>

function remove(title: string): EditRule {
  return { title, changes: (open, { iri }) => deleteEntity(open, iri) }
}

/** Kinds that people make on purpose: none of these may vanish because another entity goes. */
const ownKinds: readonly EntityKind[] = ["Class", "ObjectProperty", "DataProperty", "NamedIndividual"]

/** They hold IRIs that are no entities. */
export const headerTypes: readonly AxiomType[] = ["OntologyIri", "VersionIri", "Import"]

/** Removes an entity with everything that names it. */
function deleteEntity(open: OpenOntology, iri: Iri): AxiomChanges {
  if (isStandardIri(iri))
    throw new Refusal("invalid", "Entities of the standard vocabulary cannot be deleted.")
  const { ontology } = open
  const removed = ontology.naming(iri).filter(({ type }) => !headerTypes.includes(type))
  const importing = open.imports.find(each => each.ontology.kindsOf(iri).length > 0)
  if (removed.length === 0 && importing) refuseImported(importing.iri)
  const added = removed.flatMap(axiom => withoutEntity(axiom, iri) ?? [])
  // Whoever was known only through this entity stays, for itself.
  const before = Ontology.of(removed)
  const after = Ontology.of(added)
  for (const kind of ownKinds)
    for (const other of before.entities(kind)) {
      const uses =
        ontology.countUses(other, kind) - before.countUses(other, kind) + after.countUses(other, kind)
      if (uses === 0 && other !== iri && !isStandardIri(other))
        added.push({ type: "Declaration", kind, entity: other })
    }
  return { added, removed }
}

/** Axioms of more than two members lose only those that name the entity, and annotated ones only the annotation. */
function withoutEntity(axiom: Axiom, iri: Iri): Axiom | undefined {
  if ("annotations" in axiom && axiom.annotations) {
    const { annotations, ...bare } = axiom
    const kept = annotations.filter(annotation => !namesEntity(annotation, iri))
    const rest = namesEntity(bare, iri) ? withoutEntity(bare, iri) : bare
    const mayCarry = rest && (isOwlAxiom(rest) || rest.type === "OntologyAnnotation")
    return mayCarry && kept.length > 0 ? { ...rest, annotations: kept } : rest
  }
  const stays = (member: object | string) => !namesEntity(member, iri)
  switch (axiom.type) {
    case "EquivalentClasses":
    case "DisjointClasses":
      return ifSeveral(axiom.classes.filter(stays), classes => ({ ...axiom, classes }))
    case "DisjointUnion":
      if (axiom.class === iri) return undefined
      return ifSeveral(axiom.classes.filter(stays), classes => ({ ...axiom, classes }))
    case "EquivalentObjectProperties":
    case "DisjointObjectProperties":
      return ifSeveral(axiom.properties.filter(stays), properties => ({ ...axiom, properties }))
    case "EquivalentDataProperties":
    case "DisjointDataProperties":
      return ifSeveral(axiom.properties.filter(stays), properties => ({ ...axiom, properties }))
    case "SameIndividual":
    case "DifferentIndividuals":
      return ifSeveral(axiom.individuals.filter(stays), individuals => ({ ...axiom, individuals }))
    default:
      return undefined
  }
}

function ifSeveral<Member>(
  members: readonly Member[],
  make: (members: readonly Member[]) => Axiom,
): Axiom | undefined {
  return members.length > 1 ? make(members) : undefined
}
