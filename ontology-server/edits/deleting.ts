/*
 * Works out which axioms go, and which come back in a smaller form, when an entity is deleted.
 * Nothing is applied here: a rule hands back lists of added and removed axioms. One routine serves
 * all kinds. It picks the axioms that name the entity, adds what hung on nameless nodes that lose
 * their last way in, and lets withoutEntity save the part of an axiom that still says something.
 * The predicate chosen at the start is passed down, so axioms, members and annotations are judged
 * by the same test.
 */
import {
  type Annotation,
  type Axiom,
  type AxiomChanges,
  type AxiomType,
  type EntityKind,
  type Iri,
  isOwlAxiom,
} from "../owl/axioms.ts"
import { subjectIn } from "../owl/entityBlocks.ts"
import { withNewNodeNames } from "../owl/nodeNames.ts"
import { Ontology } from "../owl/Ontology.ts"
import { namesEntity } from "../owl/replaceIri.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"
import type { EditRule } from "./EditRule.ts"
import { refuseImported } from "./stating.ts"

export const deletionRules = {
  deleteClass: remove("Delete class", "Class"),
  deleteObjectProperty: remove("Delete object property", "ObjectProperty"),
  deleteDataProperty: remove("Delete data property", "DataProperty"),
  deleteAnnotationProperty: remove("Delete annotation property", "AnnotationProperty"),
  deleteDatatype: remove("Delete datatype", "Datatype"),
  deleteIndividual: remove("Delete individual", "NamedIndividual"),
} as const satisfies Record<string, EditRule>

function remove(title: string, kind: EntityKind): EditRule {
  return { title, changes: (open, { iri }) => deleteEntity(open, iri, kind) }
}

/** They hold IRIs that are no entities. */
export const headerTypes: readonly AxiomType[] = ["OntologyIri", "VersionIri", "Import"]

/** Whether an axiom has to do with what is deleted. */
type Concerns = (axiom: Axiom) => boolean

/** Removes an entity with everything that names it; of one that is a class and an individual only what it is as one of them. */
function deleteEntity(open: NamedOntology, iri: Iri, kind: EntityKind): AxiomChanges {
  if (isStandardIri(iri))
    throw new Refusal("invalid", "Entities of the standard vocabulary cannot be deleted.")
  const { ontology } = open
  // One IRI can be a class and an individual. ClassAssertion(:Breed :Spaniel) has to outlive the
  // class :Spaniel, so uses are then counted by kind in an ontology made of that one axiom;
  // otherwise naming the IRI is enough.
  const isMore = ontology.kindsOf(iri).some(other => other !== kind)
  const concerns: Concerns = isMore
    ? axiom => Ontology.of([axiom]).countUses(iri, kind) > 0
    : axiom => namesEntity(axiom, iri)
  const removed = ontology.naming(iri).filter(axiom => !headerTypes.includes(axiom.type) && concerns(axiom))
  const importing = open.imports.find(each => each.ontology.kindsOf(iri).includes(kind))
  // With nothing to remove here, an import that still has the entity would keep it alive, so the
  // user is told where it is stated.
  if (removed.length === 0 && importing) refuseImported(importing.iri)
  return withNewNodeNames(ontology, {
    added: removed.flatMap(axiom => withoutEntity(axiom, concerns) ?? []),
    removed: [
      ...removed,
      ...orphansOf(ontology, removed),
      { type: "Declaration", kind, entity: iri },
      ...(isMore ? [] : ontology.commentsOf(iri)),
    ],
  })
}

/** What is said about things without a name that nothing else leads to when these axioms are gone. */
function orphansOf(ontology: Ontology, axioms: readonly Axiom[]): Axiom[] {
  const { table } = ontology
  const gone = new Set(axioms.map(axiom => table.find(axiom)))
  const orphans: number[] = []
  // It grows while it is gone through.
  for (const axiom of gone)
    table.eachNameIn(axiom, node => {
      if (!table.nameAt(node).startsWith("_:")) return
      const left = ontology.nodesNaming(node).filter(each => !gone.has(each))
      // Another subject means that a surviving axiom still leads to the node, so its statements
      // stay. Otherwise they join gone and are visited too, which reaches nested nodes: of :Pizza
      // :by [ :of [ :name "Ann" ] ] first the :of statement goes, then the name.
      if (!left.every(each => subjectIn(ontology, each) === node)) return
      for (const each of left) gone.add(each)
      orphans.push(...left)
    })
  return orphans.map(axiom => ontology.read(axiom))
}

/** Axioms of more than two members lose only those that name the entity, and annotated ones only the annotation. */
function withoutEntity(axiom: Axiom, concerns: Concerns): Axiom | undefined {
  if ("annotations" in axiom && axiom.annotations) {
    const { annotations, ...bare } = axiom
    // The predicate takes axioms, so the annotation is dressed up as one.
    const stays = (annotation: Annotation) => !concerns({ type: "OntologyAnnotation", ...annotation })
    const kept = annotations.filter(stays)
    // Judged without its annotations, as one that names the entity would otherwise condemn the
    // axiom with all its members.
    const rest = concerns(bare) ? withoutEntity(bare, concerns) : bare
    const mayCarry = rest && (isOwlAxiom(rest) || rest.type === "OntologyAnnotation")
    return mayCarry && kept.length > 0 ? { ...rest, annotations: kept } : rest
  }
  switch (axiom.type) {
    case "EquivalentClasses":
    case "DisjointClasses":
    case "DisjointUnion": {
      // The probe keeps the other fields. If :Food is deleted, each probe of DisjointUnion(:Food
      // :Pizza :Cheese) still names it, no member stays and the whole axiom goes.
      const stays = (member: (typeof axiom.classes)[number]) => !concerns({ ...axiom, classes: [member] })
      return ifSeveral(axiom.classes.filter(stays), classes => ({ ...axiom, classes }))
    }
    case "EquivalentObjectProperties":
    case "DisjointObjectProperties": {
      const stays = (member: (typeof axiom.properties)[number]) =>
        !concerns({ ...axiom, properties: [member] })
      return ifSeveral(axiom.properties.filter(stays), properties => ({ ...axiom, properties }))
    }
    case "EquivalentDataProperties":
    case "DisjointDataProperties": {
      const stays = (member: Iri) => !concerns({ ...axiom, properties: [member] })
      return ifSeveral(axiom.properties.filter(stays), properties => ({ ...axiom, properties }))
    }
    case "SameIndividual":
    case "DifferentIndividuals": {
      const stays = (member: Iri) => !concerns({ ...axiom, individuals: [member] })
      return ifSeveral(axiom.individuals.filter(stays), individuals => ({ ...axiom, individuals }))
    }
    // HasKey ends up here, so deleting :price drops a key together with its other properties.
    default:
      return undefined
  }
}

/**
 * Taking :Tomato from three disjoint classes leaves two and thus a new axiom; taking :isIn from a
 * pair leaves one, which says nothing alone.
 */
function ifSeveral<Member>(
  members: readonly Member[],
  make: (members: readonly Member[]) => Axiom,
): Axiom | undefined {
  return members.length > 1 ? make(members) : undefined
}
