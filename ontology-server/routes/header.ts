/*
 * Serves an ontology's metadata and changes its IRIs. The routes first wait for the ontology
 * through whenOpen and then read its current state, so nothing is cached here between requests.
 * The large read joins header statements, prefixes, imports and axiom counts into one flat object.
 * The change checks both new names before it touches anything, then builds one set of added and
 * removed axioms within withImporters and gives it to commitHeader, so the IRI, the version,
 * unused prefixes and moved annotations change in a single commit.
 */
import { canNameOntology, ownNamespace } from "../../protocol/ontologyNames.ts"
import type { AxiomTypeCount } from "../../protocol/routes/header.ts"
import { refuseUnfitIri } from "../edits/naming.ts"
import type { Router } from "../http/Router.ts"
import { OntologyHeader } from "../indexes/OntologyHeader.ts"
import type { Axiom, AxiomOf, AxiomType, Iri } from "../owl/axioms.ts"
import { entityKinds } from "../owl/Ontology.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { commitHeader } from "./commitHeader.ts"
import { generalAxiomList } from "./generalAxioms.ts"
import { annotationList } from "./headerAnnotations.ts"
import { importIris, importResolution } from "./imports.ts"
import { withImporters } from "./moveImports.ts"
import { prefixList } from "./prefixes.ts"
import { whenOpen } from "./whenOpen.ts"

/** Page counters that are the number of axioms of one type. */
const countedTypes: Readonly<Record<AxiomTypeCount, AxiomType>> = {
  declarationAxiomCount: "Declaration",
  subClassOfAxiomCount: "SubClassOf",
  equivalentClassesAxiomCount: "EquivalentClasses",
  disjointClassesAxiomCount: "DisjointClasses",
  subObjectPropertyOfAxiomCount: "SubObjectPropertyOf",
  inverseObjectPropertiesAxiomCount: "InverseObjectProperties",
  objectPropertyDomainAxiomCount: "ObjectPropertyDomain",
  objectPropertyRangeAxiomCount: "ObjectPropertyRange",
  dataPropertyDomainAxiomCount: "DataPropertyDomain",
  dataPropertyRangeAxiomCount: "DataPropertyRange",
  classAssertionAxiomCount: "ClassAssertion",
  objectPropertyAssertionAxiomCount: "ObjectPropertyAssertion",
  dataPropertyAssertionAxiomCount: "DataPropertyAssertion",
  annotationAssertionAxiomCount: "AnnotationAssertion",
}

/** What an ontology says about itself: all of it at once, and its IRIs. The files beside this one change the rest. */
export function headerRoutes(router: Router, services: Services): void {
  const { projects } = services
  // An empty or zero changedAt falls through to the project's record, and without a project to the
  // present moment, so the page gets a time in either case.
  const changedAt = (open: OpenOntology) =>
    open.changedAt || (projects.projectOf(open.id)?.record.updatedAt ?? new Date().toISOString())

  router.on("GET /api/ontology/metadata/{pid}", async ({ params }) => {
    const open = await whenOpen(services, params.pid)
    const header = OntologyHeader.of(open)
    const { ontology } = open
    const imports = importIris(open)
    const prefixes = prefixList(open)
    // Turns each counter name into its number: declarationAxiomCount becomes
    // ontology.count("Declaration"). The Record type of countedTypes makes the compiler complain
    // when a counter has no axiom type.
    const counts = Object.fromEntries(
      Object.entries(countedTypes).map(([name, type]) => [name, ontology.count(type)]),
    ) as Record<AxiomTypeCount, number>
    // Order matters among the spreads: a later field replaces an earlier one of the same name, so
    // the counts from countedTypes win over those of the header.
    return {
      ontologyIRI: header.statements("OntologyIri")[0]?.iri,
      versionIRI: header.statements("VersionIri")[0]?.iri,
      filename: projects.find(open.id)?.name ?? open.file.name,
      annotations: annotationList(open),
      prefixes,
      imports,
      axioms: generalAxiomList(open),
      importResolution: await importResolution(services, open),
      updatedAt: changedAt(open),
      warnings: open.warnings,
      sourceVersion: open.sourceVersion,
      ...header.counts,
      ...header.axiomCounts,
      datatypeCount: open.entities.entities("Datatype").length,
      importsCount: imports.length,
      prefixCount: prefixes.length,
      tripleCount: header.tripleCount,
      ...counts,
    }
  })

  // Pages without a live connection compare it with the version that they know.
  router.on("GET /api/ontology/metadata/{shared}/timestamp", async ({ params }) => {
    const open = await whenOpen(services, params.shared)
    // The version must be something Date can read, since toISOString throws on an invalid date.
    return { updatedAt: new Date(open.sourceVersion).toISOString() }
  })

  router.on("PUT /api/ontology/metadata/{pid}/iri", async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    // Undefined as long as the ontology has no IRI of its own; the steps below treat that as a
    // first naming.
    const former = OntologyHeader.of(open).statements("OntologyIri")[0]?.iri
    const iri = ontologyName(body.text("ontologyIri"), "The ontology's IRI", former)
    const versionText = body.text("versionIri", "").trim()
    // An empty text skips the check and stays empty. Then no VersionIri is added while the old one
    // is still removed, so sending none takes the version away.
    const versionIri = versionText && ontologyName(versionText, "The version's IRI", former)
    const added: Axiom[] = [{ type: "OntologyIri", iri }]
    if (versionIri) added.push({ type: "VersionIri", iri: versionIri })
    const { result, moved } = await withImporters(services, open, user, () => {
      const header = OntologyHeader.of(open)
      const old = header.statements("OntologyIri")
      const oldVersion = header.statements("VersionIri")
      // On a first naming there is no old namespace to follow, so no prefix moves.
      const oldPrefixes = former === undefined ? [] : unusedPrefixes(open, ownNamespace(former))
      const prefixes = oldPrefixes.map(prefix => ({ ...prefix, namespace: ownNamespace(iri) }))
      // Vocabularies that are no ontologies yet speak of themselves: read again, that is said of the ontology.
      const about = former === undefined ? open.ontology.find("AnnotationAssertion", "subject", iri) : []
      // The subject is dropped because an ontology annotation speaks of the ontology itself;
      // property, value and whatever else the axiom holds are kept. The assertions in about are
      // removed in the same commit, so nothing is said twice.
      const annotations = about.map(({ type: _type, subject: _subject, ...annotation }) => ({
        type: "OntologyAnnotation" as const,
        ...annotation,
      }))
      // The old statements go together with the new ones, so the ontology does not end up with two
      // IRIs or two versions.
      return commitHeader(
        open,
        user,
        {
          added: [...added, ...prefixes, ...annotations],
          removed: [...old, ...oldVersion, ...oldPrefixes, ...about],
        },
        "Change ontology IRI",
        "updateOntologyIri",
        { value: iri, oldValue: old[0]?.iri ?? "", versionIri, oldVersionIri: oldVersion[0]?.iri ?? "" },
      )
    })
    return { ...result, ...moved }
  })
}

/** Short names of a namespace without entities: in a new ontology they follow its IRI. */
function unusedPrefixes(open: OpenOntology, namespace: string): AxiomOf<"Prefix">[] {
  const isUsed = entityKinds.some(kind =>
    [...open.ontology.entities(kind)].some(iri => iri.startsWith(namespace)),
  )
  if (isUsed) return []
  // Several prefixes may stand for the same namespace, and they are all returned.
  return OntologyHeader.of(open)
    .statements("Prefix")
    .filter(prefix => prefix.namespace === namespace)
}

/**
 * Trims the text and returns it only if both checks let it pass; otherwise it throws, which the
 * caller relies on to stop before the commit. The parameter what begins the sentence of the
 * refusal.
 */
function ontologyName(text: string, what: string, former: Iri | undefined): Iri {
  const iri = text.trim()
  if (!canNameOntology(iri, former))
    throw new Refusal("invalid", `${what} must be an absolute http or https address.`)
  refuseUnfitIri(iri, former)
  return iri
}
