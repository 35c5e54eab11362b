import { open } from "node:fs/promises"
import type { Iri } from "../owl/axioms.ts"
import { declaredEntities } from "../owl/documentType.ts"
import { resolveIri } from "../owl/resolveIri.ts"
import { obo } from "../owl/vocabulary.ts"

/** Prefixes and comments may stand before the ontology's own IRI. */
const headLength = 65_536

/** The IRIs by which an ontology calls itself at the beginning of its stored file; nothing is read in for it. */
export async function ownNames(path: string): Promise<ReadonlySet<Iri>> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(headLength), 0, headLength, 0)
    return namesIn(buffer.toString("utf8", 0, bytesRead))
  } finally {
    await file.close()
  }
}

const name = String.raw`<[^<>\s]*>|(?<![\w.-])[\w.-]*:[\w./#-]*`
const isOntology = String.raw`(?:a|rdf:type|<[^<>\s]*#type>)\s+(?:[^\s.;"][^.;"]{0,300},\s*)?(?:owl:Ontology|<[^<>\s]*owl#Ontology>)`

/**
 * Where the formats say it: the IRI, and in some of them the version's IRI behind it. Whoever has made up a file for that could keep
 * all others waiting, but for the limits.
 */
const places: readonly RegExp[] = [
  // "Ontology(<…> <…>" and "Ontology: <…> <…>"
  new RegExp(String.raw`\bOntology\s*[(:]\s*(${name})(?:\s+(<[^<>\s]*>))?`, "g"),
  // "<…> a owl:Ontology" in Turtle and N-Triples
  new RegExp(String.raw`(${name})\s+${isOntology}`, "g"),
  // <owl:Ontology rdf:about="…">, <Ontology ontologyIRI="…" versionIRI="…">
  /<(?:[\w.-]+:)?Ontology\b[^<>]*?\b(?:about|ontologyIRI)\s*=\s*(["'][^"'<>]*["'])(?:[^<>]*?\bversionIRI\s*=\s*(["'][^"'<>]*["']))?/g,
  // <rdf:Description rdf:about="…"><rdf:type rdf:resource="…owl#Ontology"/>
  /<rdf:Description\b[^<>]{0,500}?\babout\s*=\s*(["'][^"'<>]*["'])[^<>]*>(?:(?!<\/rdf:Description>).){0,3000}?owl#Ontology["']/gs,
  // "@id": "…", "@type": "…owl#Ontology", in either order
  /"@id"\s*:\s*("[^"]*")[^{}]{0,300}"@type"\s*:\s*[^{}]{0,300}?owl[#:]Ontology"/g,
  /"@type"\s*:\s*[^{}]{0,300}?owl[#:]Ontology"[^{}]{0,300}?"@id"\s*:\s*("[^"]*")/g,
  // owl:versionIRI, wherever it stands
  /\bversionIRI>?\s+(?:[\w:]+\s*=\s*)?(<[^<>\s]*>|["'][^"'<>]*["'])/g,
]

export function namesIn(head: string): Set<Iri> {
  const matches = (pattern: RegExp) => [...head.matchAll(pattern)]
  const entities = declaredEntities(head)
  const plain = (text: string) => text.replace(/&([\w.:-]+);/g, (whole, key) => entities.get(key) ?? whole)
  const prefixes = new Map(
    matches(/prefix[\s:(]+([\w.-]*):=?\s*<([^<>]*)>/gi).map(([, prefix, text]) => [prefix, text]),
  )
  const base = plain(/(?:\bbase\s+<|\bxml:base\s*=\s*["'])([^"'<>]*)/i.exec(head)?.[1] ?? "")
  const names = new Set<Iri>()
  for (const [, ...written] of places.flatMap(matches))
    for (const each of written) {
      if (each === undefined) continue
      const [, prefix, local = ""] = /^([\w.-]*):(.*)$/.exec(each) ?? []
      const namespace = prefixes.get(prefix ?? "")
      if (/^[<"']/.test(each)) names.add(resolveIri(plain(each.slice(1, -1)), base))
      else if (namespace !== undefined) names.add(resolveIri(namespace, base) + local)
    }
  // "ontology: go" in a line of its own
  for (const [, id = ""] of matches(/^ontology:\s*(\S+)\s*$/gm))
    names.add(id.includes("://") ? id : obo(`${id}.owl`))
  return names
}
