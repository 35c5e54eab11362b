import type { AxiomOf, Iri } from "./axioms.ts"
import { type EntityBlock, entityBlocks } from "./entityBlocks.ts"
import type { Ontology } from "./Ontology.ts"
import { Prefixes } from "./Prefixes.ts"
import type { TextBuilder } from "./TextBuilder.ts"
import { owl, rdfs } from "./vocabulary.ts"

type AnnotationAssertion = AxiomOf<"AnnotationAssertion">

const oboNamespace = "http://purl.obolibrary.org/obo/"
const inOwl = "http://www.geneontology.org/formats/oboInOwl#"
const skos = "http://www.w3.org/2004/02/skos/core#"

const definitions = new Set([`${oboNamespace}IAO_0000115`, `${skos}definition`])
const synonymScopes = new Map([
  [`${inOwl}hasExactSynonym`, "EXACT"],
  [`${inOwl}hasBroadSynonym`, "BROAD"],
  [`${inOwl}hasNarrowSynonym`, "NARROW"],
  [`${inOwl}hasRelatedSynonym`, "RELATED"],
  [`${skos}altLabel`, "EXACT"],
])

/** Classes with names, definitions, synonyms, superclasses and relations. The rest has no place in OBO. */
export function writeObo(ontology: Ontology, body: TextBuilder): string {
  const prefixes = Prefixes.of(ontology)
  const [iri] = ontology.axioms("OntologyIri")
  const name = iri?.iri.replace(/^.*[/#](?=.)/, "").replace(/\.(?:owl|rdf|ttl|obo)$/, "")
  for (const block of entityBlocks(ontology))
    if (block.kind === "Class") body.add(`\n${term(block)}`)
    else if (block.kind === "ObjectProperty") body.add(`\n${relation(block)}`)
  return `format-version: 1.2\n${name ? `ontology: ${name}\n` : ""}`

  function idOf(iri: Iri): string {
    const local = iri.startsWith(oboNamespace) ? iri.slice(oboNamespace.length) : ""
    if (/^[A-Za-z]+_\w+$/.test(local)) return local.replace("_", ":")
    return (prefixes.shorten(iri) ?? iri).replace(/^:/, "")
  }

  function term({ name, axioms }: EntityBlock): string {
    const lines = [`[Term]\nid: ${idOf(name)}`]
    const links: string[] = []
    const annotations: AnnotationAssertion[] = []
    for (const axiom of axioms()) {
      if (axiom.type === "AnnotationAssertion") annotations.push(axiom)
      // OBO has no term for the class of everything.
      if (axiom.type !== "SubClassOf" || axiom.superClass === owl("Thing")) continue
      const { superClass } = axiom
      if (typeof superClass === "string") links.push(`is_a: ${idOf(superClass)}`)
      else if (
        superClass.type === "ObjectSomeValuesFrom" &&
        typeof superClass.property === "string" &&
        typeof superClass.filler === "string"
      )
        links.push(`relationship: ${idOf(superClass.property)} ${idOf(superClass.filler)}`)
    }
    return `${[...lines, ...annotationLines(annotations), ...links].join("\n")}\n`
  }

  function relation({ name, axioms }: EntityBlock): string {
    const annotations = axioms().filter(axiom => axiom.type === "AnnotationAssertion")
    return `${[`[Typedef]\nid: ${idOf(name)}`, ...annotationLines(annotations)].join("\n")}\n`
  }

  function annotationLines(annotations: readonly AnnotationAssertion[]): string[] {
    const texts = annotations.flatMap(({ property, value, annotations: sources = [] }) =>
      typeof value === "string" ? [] : [{ property, text: value.value, sources: sourceList(sources) }],
    )
    const label = texts.find(({ property }) => property === rdfs("label"))
    const definition = texts.find(
      ({ property }) => definitions.has(property) || isCalled(property, "definition"),
    )
    const synonyms = texts.flatMap(({ property, text, sources }) => {
      const scope = synonymScopes.get(property) ?? (isCalled(property, "synonym") ? "RELATED" : undefined)
      return scope ? [`synonym: "${quoted(text)}" ${scope} [${sources}]`] : []
    })
    const isObsolete = texts.some(({ property, text }) => property === owl("deprecated") && text === "true")
    return [
      ...(label ? [`name: ${plain(label.text)}`] : []),
      ...(definition ? [`def: "${quoted(definition.text)}" [${definition.sources}]`] : []),
      ...synonyms,
      ...(isObsolete ? ["is_obsolete: true"] : []),
    ]
  }
}

/** Many ontologies have properties of their own for this. */
function isCalled(property: Iri, name: string): boolean {
  return (
    property.slice(-name.length - 1).toLowerCase() === `#${name}` ||
    property.toLowerCase().endsWith(`/${name}`)
  )
}

function sourceList(sources: NonNullable<AnnotationAssertion["annotations"]>): string {
  return sources
    .map(({ value }) => (typeof value === "string" ? value : value.value).replace(/[\\,\]\s]/g, "\\$&"))
    .join(", ")
}

function plain(text: string): string {
  return text.replace(/\\/g, "\\\\").replace(/\r?\n/g, " ").replace(/[!{]/g, "\\$&")
}

function quoted(text: string): string {
  return text.replace(/["\\]/g, "\\$&").replace(/\r?\n/g, "\\n")
}
