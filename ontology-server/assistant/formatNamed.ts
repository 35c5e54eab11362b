import { isOntologyFormat, type OntologyFormat } from "../owl/formats.ts"

const otherNames: Readonly<Record<string, OntologyFormat>> = {
  ttl: "turtle",
  rdf: "rdfxml",
  xml: "rdfxml",
  owl: "rdfxml",
  nt: "ntriples",
  functionalsyntax: "functional",
  manchestersyntax: "manchester",
}

/** The format that a model means by a name such as "RDF/XML" or "ttl". */
export function formatNamed(name: string): OntologyFormat | undefined {
  const plain = name.toLowerCase().replace(/[^a-z]/g, "")
  return isOntologyFormat(plain) ? plain : otherNames[plain]
}
