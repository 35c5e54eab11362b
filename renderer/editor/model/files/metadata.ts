import type { HeaderAnnotation, PrefixMapping } from "../../../../protocol/routes/header.ts"
import { apiClient } from "../../../core/apiClient.ts"
import { apiErrorText } from "../../../core/apiErrorText.ts"
import { isDesktopApp } from "../../../core/hostEnvironment.ts"
import { notificationService } from "../../../core/notificationService.ts"
import { fieldIn, listIn, numberIn, textIn, unwrapInnermost } from "../../../core/serverAnswers.ts"
import { normalizeAnnotationValues, normalizePrefixes } from "../../../editing/headerLists.ts"
import { readParameters } from "../readParameters.ts"
import type { ScreenRequest } from "../requests.ts"
import type { ScreenGroup } from "../screenGroup.ts"
import type { EditorScreenModel, GeneralClassAxiom, OntologyMetadata } from "../types.ts"

interface MetadataGroup {
  readonly ofOntology: {
    readonly metadata: OntologyMetadata | null
    /** Some of its counts change with every edit; they are read again when somebody looks at them. */
    readonly isMetadataOutdated: boolean
    /** Why the header is unknown; null when it was read, or is still to come. */
    readonly metadataFailure: string | null
    /** Each of the ontology's warnings is told once. */
    readonly toldWarnings: readonly string[]
    readonly ontologyImports: readonly string[]
    readonly generalClassAxioms: readonly GeneralClassAxiom[]
    readonly ontologyAnnotations: readonly HeaderAnnotation[]
    readonly ontologyPrefixes: readonly PrefixMapping[]
  }
  readonly operations: {
    /** Reads header and counts of an ontology that is being opened. */
    loadMetadataAndCounts(request: ScreenRequest, isForced: boolean): Promise<void>
    /** Tries again what has failed in opening; never throws. */
    retryMetadata(): Promise<void>
    /** Reads them again after a change, without any sign of loading; of several calls the last one counts. */
    refreshMetadataSilently(delayMs?: number): Promise<void>
  }
}

/** Some changes come in two steps; nobody wants to see the one between. */
const settleTime = 400

/** The counts by entity kind, each with its name inside a `counts` record. */
const entityCounts = [
  ["classCount", "classes"],
  ["objectPropertyCount", "objectProperties"],
  ["dataPropertyCount", "dataProperties"],
  ["individualCount", "individuals"],
  ["annotationPropertyCount", "annotationProperties"],
] as const

const countNames = [...entityCounts.map(([name]) => name), "gciCount", "hiddenGciCount"] as const

type EntityCounts = { [Name in (typeof countNames)[number]]?: number }

/** The counts that an answer holds; null when there are none. */
export function parseEntityCounts(answer: unknown): EntityCounts | null {
  const found: EntityCounts = {}
  for (const name of countNames) {
    const count = numberIn(answer, name)
    if (count !== undefined) found[name] = count
  }
  for (const [name, nameInCounts] of entityCounts) {
    const count = numberIn(fieldIn(answer, "counts"), nameInCounts)
    if (count !== undefined) found[name] ??= count
  }
  return Object.keys(found).length > 0 ? found : null
}

/** Adds the counts of any answer to the metadata, which stays the same object when it has them. */
export function withCountsOf(answer: unknown) {
  return ({ metadata }: EditorScreenModel): Partial<EditorScreenModel> => {
    const counts = parseEntityCounts(answer)
    const isNews = countNames.some(name => counts?.[name] !== undefined && counts[name] !== metadata?.[name])
    return isNews ? { metadata: { ...metadata, ...counts } } : {}
  }
}

/** Everything that a metadata answer says about the ontology. */
export function applyOntologyMetadata(answer: unknown) {
  return (model: EditorScreenModel): Partial<EditorScreenModel> => {
    const record = unwrapInnermost<OntologyMetadata>(answer)
    if (!record) return {}
    const annotations = listIn(record.annotations) ?? []
    const isOvertaken = (record.sourceVersion ?? Number.POSITIVE_INFINITY) < model.countedVersion
    return {
      metadata: {
        ...record,
        annotations,
        prefixes: record.prefixes ?? [],
        ...countsOf(record, model.metadata),
        ...(isOvertaken && parseEntityCounts(model.metadata)),
      },
      metadataFailure: null,
      activeFileName: textIn(record, "filename") ?? model.activeFileName,
      ontologyImports: listIn(record.imports) ?? [],
      generalClassAxioms: (listIn(record.axioms) ?? []).map(generalClassAxiom),
      ontologyAnnotations: normalizeAnnotationValues(annotations),
      ontologyPrefixes: normalizePrefixes(record.prefixes),
    }
  }
}

/**
 * A server that still counts says 0 everywhere. Then the `counts` of the answer and what was known before are
 * better; once any count is there, a 0 is one.
 */
function countsOf(
  record: OntologyMetadata & { readonly counts?: unknown },
  previous: OntologyMetadata | null,
): EntityCounts {
  const sent = parseEntityCounts(record) ?? {}
  const inCounts = record.counts
  const hasCounted = entityCounts.some(([name]) => sent[name])
  const counts: EntityCounts = {
    gciCount: sent.gciCount ?? previous?.gciCount ?? 0,
    hiddenGciCount: sent.hiddenGciCount ?? previous?.hiddenGciCount ?? 0,
  }
  for (const [name, nameInCounts] of entityCounts) {
    const known = hasCounted ? sent[name] : undefined
    counts[name] = sent[name] || numberIn(inCounts, nameInCounts) || (known ?? previous?.[name] ?? 0)
  }
  return counts
}

function generalClassAxiom(axiom: Partial<GeneralClassAxiom>): GeneralClassAxiom {
  const { id = "", value = "", subClass = "", superClass = "", type = "" } = axiom
  return {
    id,
    value,
    subClass,
    superClass,
    type,
    definition: subClass || (axiom.definition ?? ""),
    superClassIri: superClass || (axiom.superClassIri ?? ""),
    subExpression: subClass || (axiom.subExpression ?? ""),
  }
}

export const metadataGroup: ScreenGroup<MetadataGroup> = {
  ofOntology: {
    metadata: null,
    isMetadataOutdated: false,
    metadataFailure: null,
    toldWarnings: [],
    ontologyImports: [],
    generalClassAxioms: [],
    ontologyAnnotations: [],
    ontologyPrefixes: [],
  },
  operations: (_set, get) => {
    const readMetadata = (request: ScreenRequest, isForced = false) =>
      request.answer(
        apiClient.request("GET /api/ontology/metadata/{pid}", {
          copy: request.copy,
          query: readParameters(get(), isForced),
          signal: request.signal,
        }),
      )

    return {
      async loadMetadataAndCounts(request, isForced) {
        const first = await readMetadata(request, isForced).catch(error => {
          request.set({ metadataFailure: apiErrorText(error, "The server did not answer.") })
          throw error
        })
        request.set(applyOntologyMetadata(first))
        // In the web settings the counts can be late by a minute, or there are no classes. The rest is there.
        request.set({ isLoadingMetadata: false })
        for (let attempt = 0; attempt < 20 && !isDesktopApp() && !get().metadata?.classCount; attempt++) {
          if (!(await request.pause(3000))) return
          const answer = await readMetadata(request, true).catch(() => null)
          if (parseEntityCounts(answer)?.classCount) request.set(applyOntologyMetadata(answer))
        }
      },

      async retryMetadata() {
        const request = get().startRequest()
        request.set({ isLoadingMetadata: true })
        await get()
          .loadMetadataAndCounts(request, true)
          .catch(error => console.error("[Dashboard] The header could not be read:", error))
        request.set({ isLoadingMetadata: false })
      },

      async refreshMetadataSilently(delayMs = 0) {
        if (!get().copy.projectId) return
        const request = get().startRequest({ name: "metadata" })
        if (delayMs > 0 && !(await request.pause(delayMs))) return
        request.set(({ outdatedLists }) => ({
          isMetadataOutdated: false,
          outdatedLists: outdatedLists.filter(list => list !== "header"),
        }))
        try {
          const answer = await readMetadata(request)
          if (get().metadata || get().metadataFailure) request.set(applyOntologyMetadata(answer))
        } catch (error) {
          console.debug("[Dashboard] Silent metadata refresh failed:", error)
        }
      },
    }
  },
  effects: [
    {
      reads: model => [model.metadata?.warnings],
      run({ metadata, toldWarnings }, store) {
        const news = (metadata?.warnings ?? []).filter(text => !toldWarnings.includes(text))
        if (news.length === 0) return
        store.setState({ toldWarnings: [...toldWarnings, ...news] })
        for (const text of news) notificationService.warning("Please note", text)
      },
    },
    {
      reads: model => [model.activeEditorTab, model.isMetadataOutdated],
      run({ activeEditorTab, isMetadataOutdated, refreshMetadataSilently }) {
        if (activeEditorTab === "ActiveOntology" && isMetadataOutdated)
          void refreshMetadataSilently(settleTime)
      },
    },
  ],
}
