import { open } from "node:fs/promises"
import type { Iri } from "../owl/axioms.ts"
import { obo } from "../owl/vocabulary.ts"

/** Prefixes and comments may stand before the ontology's own IRI. */
const headLength = 65_536

/** Whether a stored file says at its beginning that it is the ontology with this IRI; nothing is read in for it. */
export async function isOntologyCalled(path: string, iri: Iri): Promise<boolean> {
  const escaped = (text: string) => text.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&")
  const name = escaped(iri)
  const short = iri.startsWith(obo("")) ? escaped(iri.slice(obo("").length).replace(/\.owl$/, "")) : name
  // As "Ontology(<…>", "Ontology: <…>", "owl:Ontology rdf:about="…"", "ontologyIRI="…"", "<…> a owl:Ontology" and
  // "ontology: go" in a line of its own.
  const saysSo = new RegExp(
    `Ontology\\s*[:(]\\s*<${name}>|<(?:\\w+:)?Ontology\\b[^<>]*["']${name}["']|<${name}>\\s+(?:a|rdf:type)\\s+owl:Ontology|^ontology:\\s*(?:${name}|${short})\\s*$`,
    "m",
  )
  return saysSo.test(await readHead(path))
}

async function readHead(path: string): Promise<string> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(headLength), 0, headLength, 0)
    return buffer.toString("utf8", 0, bytesRead)
  } finally {
    await file.close()
  }
}
