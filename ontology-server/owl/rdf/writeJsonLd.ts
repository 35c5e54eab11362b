/*
 * Turns the resources of an ontology into JSON-LD text. `writeJsonLd` adds the members of the
 * graph to `body` and returns the head, which has to stand before them, as it opens the object and
 * the array that the body closes. Each resource passes through `node` and `value`, which build
 * JSON values, and then through `jsonText`, which lays them out. The context is made last, because
 * names met in the body can still force a prefix to be renamed.
 */
import type { Iri } from "../axioms.ts"
import type { Ontology } from "../Ontology.ts"
import { Prefixes } from "../Prefixes.ts"
import type { TextBuilder } from "../TextBuilder.ts"
import { citationNamespaces, rdf } from "../vocabulary.ts"
import { isList } from "./NestedNodes.ts"
import type { RdfValue } from "./rdfOfAxiom.ts"
import { type RdfResource, rdfResources } from "./rdfResources.ts"

export type Json = string | Json[] | { [key: string]: Json | true }

export function writeJsonLd(ontology: Ontology, body: TextBuilder, prefixes = Prefixes.of(ontology)): string {
  const mistaken = new Set<string>()
  const { node } = jsonLdWriter(nameOf)
  let isFirst = true
  for (const resource of rdfResources(ontology, { nested: true })) {
    body.add(`${isFirst ? "" : ","}\n    ${jsonText(node(resource), "    ")}`)
    isFirst = false
  }
  // If “doi:10.1/2” was met while “doi” is a declared prefix, `nameOf` has noted “doi”; it is
  // renamed here and the body is emptied and written anew. The same `prefixes` must be handed on,
  // or the renaming would be lost.
  if (mistaken.size > 0) {
    for (const prefix of mistaken) prefixes.rename(prefix)
    body.clear()
    return writeJsonLd(ontology, body, prefixes)
  }
  body.add(isFirst ? "]\n}\n" : "\n  ]\n}\n")
  // Whoever adds a citation to this text finds its vocabularies declared.
  for (const namespace of Object.values(citationNamespaces)) prefixes.prefixOf(namespace)
  const context: Json = {}
  for (const [prefix, namespace] of prefixes.entries())
    if (prefix === "") context["@vocab"] = namespace
    else context[prefix] = /[#/:?]$/.test(namespace) ? namespace : { "@id": namespace, "@prefix": true }
  return `{\n  "@context": ${jsonText(context, "  ")},\n  "@graph": [`

  /** A name without a prefix of its own letters could be taken for a word of the context. */
  function nameOf(iri: Iri): string {
    const short = iri.startsWith("_:") ? iri : prefixes.shorten(iri)
    if (short !== undefined && !short.startsWith(":")) return short
    // "doi:10.1/2" would be read as a short name where "doi" is a prefix.
    const [, scheme] = /^([^:]+):(?!\/\/)/.exec(iri) ?? []
    if (scheme !== undefined && prefixes.isDeclared(scheme)) mistaken.add(scheme)
    return iri
  }
}

/** Things and values as JSON, with the names and keys of some context. */
export function jsonLdWriter(nameOf: (iri: Iri) => string, keyOf = nameOf) {
  return { node, value }

  function node({ name, properties }: RdfResource): Json {
    const members: { [key: string]: Json } = name === "" ? {} : { "@id": nameOf(name) }
    for (const [predicate, object] of properties) {
      const isType = predicate === rdf("type") && typeof object === "string"
      const key = isType ? "@type" : keyOf(predicate)
      // A repeated predicate gathers its values in one array; a single value gets an array too.
      const values = members[key]
      const json = isType ? nameOf(object) : value(object)
      if (Array.isArray(values)) values.push(json)
      else members[key] = [json]
    }
    return members
  }

  function value(object: RdfValue): Json {
    if (typeof object === "string") return { "@id": nameOf(object) }
    if (isList(object)) return { "@list": object.map(value) }
    if ("properties" in object) return node({ name: "", properties: object.properties })
    if (object.language) return { "@value": object.value, "@language": object.language }
    return object.datatype ? { "@value": object.value, "@type": nameOf(object.datatype) } : object.value
  }
}

/** JSON with one member to a line, but values and references in one piece. */
export function jsonText(value: Json | true, indent: string): string {
  const inner = `${indent}  `
  if (Array.isArray(value)) {
    const items = value.map(each => jsonText(each, inner))
    const isShort = items.length === 0 || (items.length === 1 && !items[0]!.includes("\n"))
    return isShort ? `[${items.join("")}]` : `[\n${inner}${items.join(`,\n${inner}`)}\n${indent}]`
  }
  if (typeof value !== "object") return JSON.stringify(value)
  const members = Object.entries(value)
  const isPiece = members.every(([key, each]) => key.startsWith("@") && typeof each !== "object")
  const texts = members.map(([key, each]) => `${JSON.stringify(key)}: ${jsonText(each, inner)}`)
  if (members.length === 0) return "{}"
  return isPiece ? `{ ${texts.join(", ")} }` : `{\n${inner}${texts.join(`,\n${inner}`)}\n${indent}}`
}
