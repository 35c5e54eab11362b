import { sameName } from "../../../../protocol/ontologyFiles.ts"
import { newOntologyTemplate } from "../../../files/newOntologyTemplate.ts"

const autoCreateBaseIri = "http://www.kelvarin.example/ontologies/"

/** A name for a project's first ontology that none of its files has, in whatever case. */
export function unusedFileName(projectName: string | null, taken: readonly string[]): string {
  const base =
    (projectName ?? "")
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, "-")
      .replace(/^-|-$/g, "") || "untitled-ontology"
  const isTaken = (name: string) => taken.some(other => sameName(name, other))
  let name = `${base}.owl`
  for (let copy = 2; isTaken(name); copy++) name = `${base}-${copy}.owl`
  return name
}

/** An ontology that holds nothing yet. */
export function newOntologyFile(fileName: string): File {
  return new File([newOntologyTemplate(fileName, autoCreateBaseIri)], fileName, {
    type: "application/rdf+xml",
  })
}
