import { nameToIriLocalPart, ownNamespace } from "../../protocol/ontologyNames.ts"
import { ofWholeOntology } from "../../protocol/routes/collaboration.ts"
import type { NewIri } from "../../protocol/routes/edits.ts"
import { apiClient } from "../core/apiClient.ts"
import {
  defaultEntityCreationPreferences,
  type EntityCreationPreferences,
} from "../core/entityPreferences.tsx"
import { shortIriName } from "../core/iriNames.ts"
import type { OntologyCopy } from "../core/ontologyCopy.ts"
import { failureStatus } from "../core/serverAnswers.ts"
import type { EntityKind } from "./entityItem.ts"
import { entityKindLooks } from "./entityKinds.ts"

/** How the name that a user types for a new entity becomes its IRI and its label. */

/** The base of new IRIs where the ontology has none to offer. */
export const defaultBaseIri = "http://example.org/ontology"

/** What was typed about a new entity besides its name. */
export interface NewAnnotations {
  /** Where the name is an IRI; else the name is the label too. */
  readonly label?: string
  readonly comment?: string
  readonly seeAlso?: string
}

/** Where a new entity goes, and how its user wants it to be named. */
export interface Naming {
  readonly copy: OntologyCopy | undefined
  readonly kind: EntityKind
  /** The base of the new IRI. */
  readonly base: string | undefined
  readonly preferences?: EntityCreationPreferences | undefined
}

export interface NewEntityNameCheck {
  readonly trimmedName: string
  /** Empty for a blank name. */
  readonly computedIri: string
  readonly isDuplicate: boolean
  readonly canCreate: boolean
}

/** Whether a text begins with a scheme and "://", and so is an IRI by itself. */
export function isAbsoluteIri(text: string): boolean {
  return /^[a-z][a-z0-9+.-]*:\/\//i.test(text.trim())
}

/** Pasted text brings blanks that do not break, and signs that nobody sees and nobody would type to find the name again. */
export function typedName(text: string): string {
  return text
    .normalize("NFC")
    .replace(/[\u00ad\u200b\u2060\ufeff]/g, "")
    .replace(/[\u00a0\u202f]/g, " ")
    .trim()
}

/** The label to store for those who want none that the IRI makes needless: empty when that reads like the name. */
export function entityLabelFromName(name: string, iri: string): string {
  return shortIriName(iri) === name ? "" : name
}

/**
 * A full IRI stays as it is; any other name is put behind the base, as the user wants it. Empty when the preferences
 * leave it to the user to give an IRI.
 */
export function buildEntityIri(
  base: string | undefined,
  name: string,
  preferences: EntityCreationPreferences = defaultEntityCreationPreferences,
  kind: EntityKind = "Classes",
): string {
  const trimmed = typedName(name)
  if (!trimmed || isAbsoluteIri(trimmed)) return trimmed
  if (!preferences.autoGenerateIRI) return ""
  const namespace = (base || defaultBaseIri).trim()
  const bare = namespace.replace(/#.*$|\/$/, "")
  const entity = nameToIriLocalPart(trimmed, entityKindLooks[kind].singular)
  const { customPattern, iriGenerationPattern: pattern } = preferences
  // Without the name every entity would get the same IRI.
  const isUsable = pattern !== "custom" || customPattern.includes("{entity}")
  switch (isUsable && pattern) {
    case "namespace_slash_entity":
      return `${bare}/${entity}`
    case "namespace_entity":
      return namespace + entity
    case "custom": {
      const iri = customPattern
        .trim()
        // The separator that follows stands in the pattern.
        .replace(/\{namespace\}(?=[#/])/g, () => bare)
        .replaceAll("{namespace}", () => namespace)
        .replaceAll("{entity}", () => entity)
      return /^[a-z][a-z0-9+.-]*:/i.test(iri) ? iri : ""
    }
    // "namespace_hash_entity", also in the place of what another version has stored or nobody can use.
    default:
      return ownNamespace(namespace) + entity
  }
}

/** What the ontology says to a new IRI, which follows from a name or is the name itself. */
export async function checkNewIri(
  { copy, kind }: Pick<Naming, "copy" | "kind">,
  iri: string,
  name: string,
  signal?: AbortSignal,
): Promise<NewIri> {
  if (!copy?.projectId || iri === "") return { iri, isTaken: false }
  const { type } = entityKindLooks[kind]
  return apiClient
    .request("POST /api/ontology/{pid}/new-iri", {
      copy,
      body: { iri, name: name === iri ? undefined : name, type },
      ...(signal && { signal }),
    })
    .catch(error => {
      // Other servers do not know the question, and refuse what is taken.
      if (failureStatus(error) === 404) return { iri, isTaken: false }
      throw error
    })
}

/** What becomes of a typed name, as far as it is known: the ontology's `answer` can still be to come. */
export function validateNewEntityName(
  { base, preferences, kind }: Naming,
  name: string,
  answer?: NewIri,
): NewEntityNameCheck {
  const trimmedName = typedName(name)
  const computedIri = answer?.iri ?? buildEntityIri(base, trimmedName, preferences, kind)
  const isDuplicate = answer?.isTaken ?? false
  return { trimmedName, computedIri, isDuplicate, canCreate: computedIri !== "" && !isDuplicate }
}

/**
 * The IRI of a new entity and the label that it gets, if any; rejects when there is no way to an IRI. One that is taken is
 * left to the server to refuse, which knows whether the same edit comes a second time.
 */
export async function nameEntity(
  naming: Naming,
  typed: string,
): Promise<{ readonly iri: string; readonly label: string; readonly advice?: string | undefined }> {
  const { trimmedName: name, computedIri } = validateNewEntityName(naming, typed)
  if (!computedIri) throw new Error(missingIri)
  const { iri, advice } = await checkNewIri(naming, computedIri, name)
  if (name === iri) return { iri, label: "", advice }
  const { enableAnnotations, defaultAnnotations } = naming.preferences ?? defaultEntityCreationPreferences
  const isLabelled = enableAnnotations && defaultAnnotations.label
  return { iri, label: isLabelled ? name : entityLabelFromName(name, iri), advice }
}

export const missingIri =
  "Type a full IRI: the entity creation preferences say that none is generated from the name."

/** Cuts an IRI behind its last "#" or "/", else behind its first ":". */
export function splitIri(iri: string): { readonly namespace: string; readonly localName: string } {
  const separator = Math.max(iri.lastIndexOf("#"), iri.lastIndexOf("/"))
  const cut = separator > 0 ? separator : iri.indexOf(":")
  if (cut <= 0) return { namespace: "", localName: iri }
  return { namespace: iri.slice(0, cut + 1), localName: iri.slice(cut + 1) }
}

export const syntheticOntologyIriPrefixes = ["urn:kelvarin:spreadsheet-import:", ofWholeOntology] as const

/** Whether a change's "entity" stands for a whole import or merge, as other servers tell of them. */
export function isSyntheticOntologyIri(value: unknown): boolean {
  const text = String(value ?? "")
  return syntheticOntologyIriPrefixes.some(prefix => text.startsWith(prefix))
}
