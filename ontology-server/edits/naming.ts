import { nameToIriLocalPart, ownNamespace } from "../../protocol/ontologyNames.ts"
import type { NewIri } from "../../protocol/routes/edits.ts"
import { readClassExpression, readTyped } from "../entities/readClassExpression.ts"
import { refuseLongName } from "../entities/refuseLongName.ts"
import { namespaceOfIri } from "../indexes/EntityIndex.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { ClassExpression, DataRange, EntityKind, Iri, ObjectPropertyExpression } from "../owl/axioms.ts"
import { faultInIri, isAbsoluteIri } from "../owl/isAbsoluteIri.ts"
import { entityKinds } from "../owl/Ontology.ts"
import { calledByKind } from "../owl/readExpression.ts"
import { isStandardIri } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import type { NamedOntology } from "../store/NamedOntology.ts"

/** Beginnings of IRIs that are no prefixes of somebody's ontology. */
const schemes = "(?:[a-z][a-z0-9+.-]*:\\/\\/|(?:urn|tag|info|doi|mailto|ark|did|uuid|file):)"
const scheme = new RegExp(`^${schemes}`, "i")
const listSeparator = new RegExp(`,\\s*(?=${schemes})`, "i")

/** Whether a text is a full IRI, and no name with a colon in it. */
export function isFullIri(text: string): boolean {
  return scheme.test(text) && isAbsoluteIri(text)
}

/** An entity by any of its names; a full IRI need not be known here. */
export function readEntity(
  open: NamedOntology,
  text: string,
  kinds: readonly EntityKind[] = entityKinds,
): Iri {
  const { names } = open
  const name = text.trim()
  const bare = /^<([^<>]*)>$/.exec(name)?.[1] ?? name
  const iri = scheme.test(bare) ? bare : (names.find(name, kinds) ?? names.find(name, entityKinds))
  if (iri === undefined) throw new Refusal("invalid", whyUnknown(open, name))
  if (!isAbsoluteIri(iri)) throw new Refusal("invalid", "An IRI holds no blanks, quotes or angle brackets.")
  refuseOtherKind(open, iri, kinds)
  return iri
}

/** Who is known here must be one of these kinds; strangers become what they are used as. */
export function refuseOtherKind({ names }: NamedOntology, iri: Iri, kinds: readonly EntityKind[]): void {
  const [kind, ...others] = names.kindsOf(iri)
  if (kind === undefined) refuseLongName(iri)
  // Anything may be an individual as well.
  const isFitting =
    kind === undefined || [kind, ...others, "NamedIndividual" as const].some(each => kinds.includes(each))
  if (!isFitting) throw new Refusal("invalid", `“${names.label(iri)}” is ${calledByKind[kind]}.`)
}

function whyUnknown({ names }: NamedOntology, name: string): string {
  if (name === "") return "A name is missing."
  const prefix = /^([\w.-]*:)\S+$/.exec(name)?.[1]
  const isDeclared = prefix === undefined || ![undefined, name].includes(names.expand(name))
  return isDeclared ? `“${name}” is not known in this ontology.` : `The prefix “${prefix}” is not declared.`
}

/** A class by name, or an expression in Manchester syntax. */
export function readClass(open: NamedOntology, text: string): ClassExpression {
  if (text.trim() === "") throw new Refusal("invalid", "A class is missing.")
  return isFullIri(text) ? readEntity(open, text, ["Class"]) : readClassExpression(open, text)
}

export function readRange(open: NamedOntology, text: string): DataRange {
  if (isFullIri(text)) return readEntity(open, text, ["Datatype"])
  return readTyped(open, text, reader => reader.readRange())
}

/** A property, "inverse P" or "inverse({IRI})". */
export function readObjectProperty(open: NamedOntology, text: string): ObjectPropertyExpression {
  const inverse = /^inverse\s*\(\s*([^\s()]+)\s*\)$/i.exec(text.trim())?.[1]
  if (inverse !== undefined)
    return { type: "ObjectInverseOf", property: readEntity(open, inverse, ["ObjectProperty"]) }
  if (!/^inverse\b/i.test(text.trim())) return readEntity(open, text, ["ObjectProperty"])
  return readTyped(open, text, reader => reader.readObjectProperty())
}

/** "a,b": cut only where an absolute IRI begins, since IRIs may hold commas. */
export function readIriList(open: NamedOntology, text: string, kinds: readonly EntityKind[]): Iri[] {
  const iris = text
    .split(listSeparator)
    .map(iri => iri.trim())
    .filter(iri => iri !== "")
    .map(iri => readEntity(open, iri, kinds))
  return [...new Set(iris)]
}

/**
 * The IRI of an entity that is to be created, `wanted` being its kind. A plain name gets the ontology's namespace, and a
 * number where something with another name is called so.
 */
export function newIri(open: NamedOntology, text: string, wanted?: EntityKind): Iri {
  const typed = scheme.test(text) ? text : prefixedIri(open, text)
  const kind = wanted?.replace("Named", "")
  const iri = typed ?? iriForName(open, namespaceOf(open) + nameToIriLocalPart(text, kind), text).iri
  if (isStandardIri(iri)) throw new Refusal("invalid", "Entities of the standard vocabulary exist already.")
  const known = open.names.kindsOf(iri)
  if (wanted && known[0] && !known.includes(wanted))
    throw new Refusal("conflict", `“${open.names.label(iri)}” is ${calledByKind[known[0]]}.`)
  if (known.length > 0) throw new Refusal("conflict", "An entity with this IRI already exists.")
  refuseUnfitIri(iri, ownIri(open))
  return iri
}

/** Refuses a new IRI that not every program reads, unless the one from which it begins is like that too. */
export function refuseUnfitIri(iri: Iri, former = ""): void {
  refuseLongName(iri.slice(former.length))
  const fault = faultInIri(iri)
  if (fault !== undefined && (fault !== faultInIri(former) || !isAbsoluteIri(iri)))
    throw new Refusal("invalid", fault)
}

/**
 * The IRI of a new entity that gets `wanted` from its name. Names that differ in signs only become the same: then a number
 * follows. Who has the same name keeps it, also under an IRI that holds all of its signs.
 */
export function iriForName(open: NamedOntology, wanted: Iri, name: string): NewIri {
  const { names } = open
  const namespace = namespaceOfIri(wanted)
  const plain = (iri: Iri) => nameToIriLocalPart(iri.slice(namespace.length).replaceAll("_", " "))
  const isKnown = (iri: Iri) => names.kindsOf(iri).length > 0
  const namesake = names.labelled(name).find(iri => iri.startsWith(namespace) && plain(iri) === plain(wanted))
  let iri = namesake ?? wanted
  for (let number = 2; isKnown(iri) || iri === ownIri(open); number++) {
    if (isKnown(iri) && names.isCalled(iri, name)) return { iri, isTaken: true }
    iri = `${wanted}_${number}`
  }
  return { iri, isTaken: false }
}

function prefixedIri(open: NamedOntology, text: string): Iri | undefined {
  const iri = /^[^\s:]*:[^\s:]+$/.test(text) ? open.names.expand(text) : text
  if (iri !== undefined && iri !== text) return iri
  // Taken as a name it would become an IRI that nobody means.
  if (/^[a-z][\w.-]*:[^\s:]+$/i.test(text)) throw new Refusal("invalid", whyUnknown(open, text))
  return undefined
}

function namespaceOf(open: NamedOntology): string {
  const iri = ownIri(open)
  if (iri !== undefined) return ownNamespace(iri)
  for (const kind of entityKinds)
    for (const iri of open.ontology.entities(kind)) if (!isStandardIri(iri)) return namespaceOfIri(iri)
  throw new Refusal("invalid", "Type a full IRI, or give the ontology an IRI first.")
}

function ownIri(open: NamedOntology): Iri | undefined {
  return OntologyHeader.of(open).statements("OntologyIri")[0]?.iri
}
