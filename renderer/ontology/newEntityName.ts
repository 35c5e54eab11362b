import { nameToIriLocalPart } from "../../protocol/ontologyNames.ts"
import { ofWholeOntology } from "../../protocol/routes/collaboration.ts"
import {
  defaultEntityCreationPreferences,
  type EntityCreationPreferences,
} from "../core/entityPreferences.tsx"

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
function typedName(text: string): string {
  return text
    .replace(/[\u00ad\u200b\u2060\ufeff]/g, "")
    .replace(/[\u00a0\u202f]/g, " ")
    .trim()
}

/** The label to store: empty when the IRI already reads like the name. */
export function entityLabelFromName(name: string): string {
  const trimmed = name.trim()
  // Of "C/C++" the IRI alone would show no more than "C++".
  return /[\s#/]/.test(trimmed) && !isAbsoluteIri(trimmed) ? trimmed : ""
}

/**
 * A full IRI stays as it is; any other name is put behind the base, as the user wants it. Empty when the preferences
 * leave it to the user to give an IRI.
 */
export function buildEntityIri(
  base: string | null | undefined,
  name: string,
  preferences: EntityCreationPreferences = defaultEntityCreationPreferences,
): string {
  const trimmed = typedName(name)
  if (!trimmed || isAbsoluteIri(trimmed)) return trimmed
  if (!preferences.autoGenerateIRI) return ""
  const namespace = (base || defaultBaseIri).trim()
  const bare = namespace.replace(/[#/]$/, "")
  const entity = nameToIriLocalPart(trimmed)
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
      return `${namespace}${bare === namespace ? "#" : ""}${entity}`
  }
}

/** The IRI of a new entity and the label that it gets, if any; throws when there is no way to an IRI. */
export function nameEntity(
  base: string | null | undefined,
  name: string,
  preferences: EntityCreationPreferences,
): { readonly iri: string; readonly label: string } {
  const iri = buildEntityIri(base, name, preferences)
  if (!iri) throw new Error(missingIri)
  const { enableAnnotations, defaultAnnotations } = preferences
  return { iri, label: enableAnnotations && defaultAnnotations.label ? typedName(name) : "" }
}

export const missingIri =
  "Type a full IRI: the entity creation preferences say that none is generated from the name."

export function validateNewEntityName(
  base: string | null | undefined,
  name: string,
  existingIris: readonly string[],
  preferences?: EntityCreationPreferences,
): NewEntityNameCheck {
  const trimmedName = typedName(name)
  const computedIri = buildEntityIri(base, trimmedName, preferences)
  const isDuplicate = computedIri !== "" && existingIris.includes(computedIri)
  return { trimmedName, computedIri, isDuplicate, canCreate: computedIri !== "" && !isDuplicate }
}

/** Cuts an IRI behind its last "#" or "/", else behind its first ":". */
export function splitIri(iri: string): { readonly namespace: string; readonly localName: string } {
  const separator = Math.max(iri.lastIndexOf("#"), iri.lastIndexOf("/"))
  const cut = separator > 0 ? separator : iri.indexOf(":")
  if (cut <= 0) return { namespace: "", localName: iri }
  return { namespace: iri.slice(0, cut + 1), localName: iri.slice(cut + 1) }
}

export function isValidLocalName(text: string): boolean {
  return /^[A-Za-z0-9_.-]+$/.test(text)
}

export const syntheticOntologyIriPrefixes = ["urn:kelvarin:spreadsheet-import:", ofWholeOntology] as const

/** Whether a change's "entity" stands for a whole import or merge, as other servers tell of them. */
export function isSyntheticOntologyIri(value: unknown): boolean {
  const text = String(value ?? "")
  return syntheticOntologyIriPrefixes.some(prefix => text.startsWith(prefix))
}
