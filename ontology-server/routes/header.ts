import { setTimeout as wait } from "node:timers/promises"
import type { AxiomTypeCount } from "../../protocol/routes/header.ts"
import { annotationRecord, annotationText } from "../entities/annotationsOf.ts"
import { chooseAnnotation } from "../entities/chooseAnnotation.ts"
import { readAnnotationValue, readTags } from "../entities/readAnnotationValue.ts"
import type { Fields } from "../http/Fields.ts"
import type { Router } from "../http/Router.ts"
import type { Axiom, AxiomChanges, AxiomOf, AxiomType, Iri } from "../owl/axioms.ts"
import { isAbsoluteIri } from "../owl/isAbsoluteIri.ts"
import { Prefixes } from "../owl/Prefixes.ts"
import { resolveIri } from "../owl/resolveIri.ts"
import { xsd } from "../owl/vocabulary.ts"
import { Refusal } from "../Refusal.ts"
import type { Services } from "../Services.ts"
import { OntologyHeader } from "../store/OntologyHeader.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import type { User } from "../store/User.ts"
import { done } from "./edits.ts"
import { generalAxiomList } from "./generalAxioms.ts"
import { withImporters } from "./moveImports.ts"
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

/** What an ontology says about itself. Every edit here is a change set like any other. */
export function headerRoutes(router: Router, services: Services): void {
  const { projects, ontologyImports } = services

  const commit = (
    open: OpenOntology,
    user: User,
    changes: AxiomChanges,
    label: string,
    operationType: string,
    operationData: Readonly<Record<string, unknown>>,
  ) => open.commit(changes, { user, label, operations: [{ operationType, operationData }] }).then(done)

  const updatedAt = (open: OpenOntology) =>
    open.updatedAt || (projects.projectOf(open.id)?.record.updatedAt ?? new Date().toISOString())

  router.on("GET /api/ontology/metadata/{pid}", async ({ params }) => {
    const open = await whenOpen(services, params.pid)
    const header = OntologyHeader.of(open)
    const { ontology } = open
    const imports = importIris(open)
    const prefixes = prefixList(open)
    const counts = Object.fromEntries(
      Object.entries(countedTypes).map(([name, type]) => [name, ontology.count(type)]),
    ) as Record<AxiomTypeCount, number>
    return {
      ontologyIRI: header.statements("OntologyIri")[0]?.iri,
      versionIRI: header.statements("VersionIri")[0]?.iri,
      filename: projects.find(open.id)?.name ?? open.file.name,
      annotations: annotationList(open),
      prefixes,
      imports,
      axioms: generalAxiomList(open),
      importResolution: await resolutionOf(open),
      updatedAt: updatedAt(open),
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

  router.on("GET /api/ontology/metadata/{pid}/timestamp", async ({ params }) => ({
    updatedAt: updatedAt(await whenOpen(services, params.pid)),
  }))

  router.on("GET /api/ontology/metadata/{pid}/annotations", async ({ params }) => ({
    data: annotationList(await whenOpen(services, params.pid)),
  }))

  router.on("POST /api/ontology/metadata/{pid}/annotations", async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    const property = propertyIn(open, body.text("propertyIri"))
    const value = readAnnotationValue(open, sentValue(body, "value"))
    const added: Axiom = { type: "OntologyAnnotation", property, value }
    return commit(
      open,
      user,
      { added: [added], removed: [] },
      "Add ontology annotation",
      "addOntologyAnnotation",
      {
        property,
        ...fieldsOf(added),
      },
    )
  })

  router.on("PUT /api/ontology/metadata/{pid}/annotations", async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    const property = propertyIn(open, body.text("propertyIri"))
    const oldProperty = propertyIn(open, body.text("originalPropertyIri", "") || property)
    const oldValue = body.text("oldValue")
    const oldDatatype = body.text("oldDatatype", "")
    const old = oldDatatype
      ? findAnnotation(open, oldProperty, oldValue, readTags(open, { datatype: oldDatatype }))
      : (findAnnotation(open, oldProperty, oldValue, readTags(open, sentValue(body, "newValue"))) ??
        // The tags that were sent may be new ones.
        findAnnotation(open, oldProperty, oldValue))
    if (!old) throw new Refusal("conflict", "This annotation was changed or removed meanwhile.")
    const sent = sentValue(body, "newValue")
    const { language, datatype } = readTags(open, sent)
    const { value: former } = old
    const isSameKind =
      typeof former !== "string" && datatype === former.datatype && language === former.language
    const isPlain = !language && (!datatype || datatype === xsd("string"))
    const keepsTags = isSameKind || (isPlain && !oldDatatype)
    const value =
      keepsTags && typeof old.value !== "string"
        ? { ...old.value, value: sent.value }
        : readAnnotationValue(open, sent)
    const added: Axiom = { ...old, property, value }
    return commit(
      open,
      user,
      { added: [added], removed: [old] },
      "Change ontology annotation",
      "updateOntologyAnnotation",
      { property, oldProperty, oldValue: annotationText(old.value), ...fieldsOf(added) },
    )
  })

  router.on("DELETE /api/ontology/metadata/{pid}/annotations", async ({ params, query, user }) => {
    const open = await whenOpen(services, params.pid)
    const property = propertyIn(open, query.text("propertyIri"))
    const old = findAnnotation(open, property, query.text("value"), readTags(open, sentValue(query, "value")))
    return commit(
      open,
      user,
      { added: [], removed: old ? [old] : [] },
      "Delete ontology annotation",
      "deleteOntologyAnnotation",
      { property, ...(old && fieldsOf(old)) },
    )
  })

  router.on("PUT /api/ontology/metadata/{pid}/iri", async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    const iri = webIri(body.text("ontologyIri"), "The ontology's IRI")
    const versionText = body.text("versionIri", "").trim()
    const versionIri = versionText && webIri(versionText, "The version's IRI")
    const header = OntologyHeader.of(open)
    const old = header.statements("OntologyIri")
    const oldVersion = header.statements("VersionIri")
    const added: Axiom[] = [{ type: "OntologyIri", iri }]
    if (versionIri) added.push({ type: "VersionIri", iri: versionIri })
    const { result, moved } = await withImporters(services, open, user, () =>
      commit(
        open,
        user,
        { added, removed: [...old, ...oldVersion] },
        "Change ontology IRI",
        "updateOntologyIri",
        { value: iri, oldValue: old[0]?.iri ?? "", versionIri, oldVersionIri: oldVersion[0]?.iri ?? "" },
      ),
    )
    return { ...result, ...moved }
  })

  router.on("GET /api/ontology/metadata/{pid}/imports", async ({ params }) => ({
    data: importIris(await whenOpen(services, params.pid)),
  }))

  router.on("POST /api/ontology/metadata/{pid}/imports", async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    const sent = importReference(body.text("importIri"))
    if (sent === "") throw new Refusal("invalid", "Please give the IRI or the name of a file.")
    const iri = importIri(open, sent)
    const answer = await commit(
      open,
      user,
      { added: [{ type: "Import", iri }], removed: [] },
      "Add import",
      "addOntologyImport",
      { value: iri },
    )
    return { ...answer, resolution: await ontologyImports.fetch(open, iri, { isFileName: iri !== sent }) }
  })

  router.on("DELETE /api/ontology/metadata/{pid}/imports", async ({ params, query, user }) => {
    const open = await whenOpen(services, params.pid)
    const iri = importReference(query.text("importIri"))
    return commit(
      open,
      user,
      { added: [], removed: [{ type: "Import", iri }] },
      "Remove import",
      "deleteOntologyImport",
      { value: iri },
    )
  })

  router.on("GET /api/ontology/metadata/{pid}/imports/closure", async ({ params }) => {
    const nodes = await ontologyImports.of(await whenOpen(services, params.pid))
    return { closure: Object.fromEntries(nodes.map(({ iri, children }) => [iri, children.map(treeOf)])) }
  })

  router.on("GET /api/ontology/metadata/{pid}/prefixes", async ({ params }) => ({
    data: prefixList(await whenOpen(services, params.pid)),
  }))

  router.on("POST /api/ontology/metadata/{pid}/prefixes", async ({ params, body, user }) => {
    const open = await whenOpen(services, params.pid)
    const prefix = withoutColon(body.text("prefix"))
    const namespace = body.text("iri").trim()
    const oldPrefix = body.has("oldPrefix") ? withoutColon(body.text("oldPrefix")) : undefined
    // What every format can write; anything else would make the saved file unreadable.
    if (!/^([a-z][\w-]*)?$/i.test(prefix))
      throw new Refusal(
        "invalid",
        "A prefix begins with a letter (A to Z) and has only letters, digits, “_” and “-”.",
      )
    if (!isAbsoluteIri(namespace)) throw new Refusal("invalid", "The namespace must be an absolute IRI.")
    const known = prefixList(open)
    const taken = known.find(entry => entry.prefix === prefix)
    if (taken && taken.namespace !== namespace && prefix !== oldPrefix)
      throw new Refusal("conflict", `The prefix “${prefix}:” stands for ${taken.namespace} already.`)
    const declared = OntologyHeader.of(open).statements("Prefix")
    const removed = declared.filter(old => old.prefix === oldPrefix)
    const isNew = !declared.some(old => old.prefix === prefix && old.namespace === namespace)
    return commit(
      open,
      user,
      { added: isNew || removed.length > 0 ? [{ type: "Prefix", prefix, namespace }] : [], removed },
      `${removed.length > 0 ? "Change" : "Add"} prefix ${prefix}:`,
      removed.length > 0 ? "updatePrefix" : "addPrefix",
      { prefix, value: namespace, ...(removed[0] && { oldPrefix, oldValue: removed[0].namespace }) },
    )
  })

  router.on("DELETE /api/ontology/metadata/{pid}/prefixes", async ({ params, query, user }) => {
    const open = await whenOpen(services, params.pid)
    const prefix = withoutColon(query.text("prefix", ""))
    const removed = OntologyHeader.of(open)
      .statements("Prefix")
      .filter(old => old.prefix === prefix)
    return commit(open, user, { added: [], removed }, `Delete prefix ${prefix}:`, "deletePrefix", {
      prefix,
      value: removed[0]?.namespace,
    })
  })

  /** What is known by now; a large import may take longer to read than the page should wait. */
  async function resolutionOf(open: OpenOntology) {
    const nodes = await Promise.race([ontologyImports.of(open), wait(1000, [], { ref: false })])
    return {
      loaded: nodes.filter(({ ontology }) => ontology).map(({ iri }) => iri),
      declaredOnly: nodes.filter(({ ontology, reason }) => !ontology && !reason).map(({ iri }) => iri),
      failed: Object.fromEntries(nodes.flatMap(({ iri, reason }) => (reason ? [[iri, reason]] : []))),
    }
  }
}

interface TreeNode {
  readonly iri: Iri
  readonly children: readonly TreeNode[]
}

function treeOf({ iri, children }: TreeNode): TreeNode {
  return { iri, children: children.map(treeOf) }
}

function importIris(open: OpenOntology): Iri[] {
  return OntologyHeader.of(open)
    .statements("Import")
    .map(({ iri }) => iri)
}

function annotationList(open: OpenOntology) {
  return OntologyHeader.of(open)
    .statements("OntologyAnnotation")
    .map(annotation => {
      const { property, value, language, datatype } = annotationRecord(annotation)
      // The page reads the tag from either field.
      const type = language ?? datatype
      return {
        propertyIri: property,
        property,
        value,
        language,
        datatype: type,
      }
    })
}

function fieldsOf({ value }: AxiomOf<"OntologyAnnotation">) {
  const language = typeof value === "string" ? undefined : value.language
  return { value: annotationText(value), ...(language && { language }) }
}

function findAnnotation(
  open: OpenOntology,
  property: Iri,
  text: string,
  tags?: { readonly language?: string; readonly datatype?: Iri },
): AxiomOf<"OntologyAnnotation"> | undefined {
  return chooseAnnotation(OntologyHeader.of(open).statements("OntologyAnnotation"), property, text, tags)
}

function sentValue(fields: Fields, name: string) {
  return {
    value: fields.text(name),
    language: fields.text("language", "").trim(),
    datatype: fields.text("datatype", "").trim(),
  }
}

function propertyIn({ names }: OpenOntology, text: string): Iri {
  const iri = names.expand(text.trim())
  if (iri === undefined) throw new Refusal("invalid", `“${text}” is no annotation property.`)
  return iri
}

function webIri(text: string, what: string): Iri {
  const iri = text.trim()
  if (!/^https?:\/\/./i.test(iri) || !isAbsoluteIri(iri))
    throw new Refusal("invalid", `${what} must be an absolute http or https address.`)
  return iri
}

/** Paths of files may hold blanks and other characters that no IRI can have. */
function importReference(text: string): string {
  return text.trim().replace(/[\s<>"{}|^`\\]|%(?![0-9a-f]{2})/gi, encodeURIComponent)
}

/** A bare file name lies beside the ontology, as whoever reads the saved file will understand it. */
function importIri(open: OpenOntology, reference: string): Iri {
  return resolveIri(reference, OntologyHeader.of(open).statements("OntologyIri")[0]?.iri ?? "")
}

/** The declared ones, then the standard ones that are understood anyway. */
function prefixList(open: OpenOntology): { prefix: string; namespace: string }[] {
  const declared = OntologyHeader.of(open)
    .statements("Prefix")
    .map(({ prefix, namespace }) => ({ prefix, namespace }))
  const standard = new Prefixes()
    .entries()
    .filter(([prefix]) => !declared.some(entry => entry.prefix === prefix))
    .map(([prefix, namespace]) => ({ prefix, namespace }))
  return [...declared, ...standard]
}

function withoutColon(prefix: string): string {
  return prefix.trim().replace(/:$/, "")
}
