/** Under it new files get the IRI of their ontology. */
export const newOntologyBaseIri = "http://example.org/ontologies/"

/** An ontology without content, as RDF/XML. Its IRI is the base with the file's name, less the ending. */
export function newOntologyDocument(fileName: string, baseIri = newOntologyBaseIri): string {
  const iri = baseIri + encodeForIri(fileName.replace(/\.[^./]*$/, ""))
  return `<?xml version="1.0"?>
<rdf:RDF xmlns="${iri}#"
     xml:base="${iri}"
     xmlns:owl="http://www.w3.org/2002/07/owl#"
     xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"
     xmlns:xml="http://www.w3.org/XML/1998/namespace"
     xmlns:xsd="http://www.w3.org/2001/XMLSchema#"
     xmlns:rdfs="http://www.w3.org/2000/01/rdf-schema#">
    <owl:Ontology rdf:about="${iri}"/>
    <owl:Class rdf:about="http://www.w3.org/2002/07/owl#Thing"/>
</rdf:RDF>
`
}

/** Letters of every script stand in an IRI as they are; nothing that is left has a meaning in XML. */
function encodeForIri(name: string): string {
  return name.replace(/[^\p{L}\p{M}\p{N}._~-]/gu, character => encodeURIComponent(character))
}
