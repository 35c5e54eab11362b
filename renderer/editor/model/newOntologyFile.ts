const autoCreateBaseIri = "http://www.kelvarin.example/ontologies/"

/** A name for a project's first ontology that none of its files has, in whatever case. */
export function unusedFileName(projectName: string | null, taken: readonly string[]): string {
  const base =
    (projectName ?? "")
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, "-")
      .replace(/^-|-$/g, "") || "untitled-ontology"
  const takenNames = new Set(taken.map(name => name.toLowerCase()))
  let name = `${base}.owl`
  for (let copy = 2; takenNames.has(name); copy++) name = `${base}-${copy}.owl`
  return name
}

/** An ontology that holds nothing yet, in RDF/XML. */
export function newOntologyFile(fileName: string): File {
  const iri = `${autoCreateBaseIri}${fileName.replace(/\.owl$/, "")}`
  const text = `<?xml version="1.0"?>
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
  return new File([text], fileName, { type: "application/rdf+xml" })
}
