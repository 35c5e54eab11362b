import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from "react"
import { localStore } from "./browserStorage.ts"

/** How the user wants new entities to be made. */
export interface EntityCreationPreferences {
  readonly autoGenerateIRI: boolean
  readonly iriGenerationPattern:
    | "namespace_hash_entity"
    | "namespace_slash_entity"
    | "namespace_entity"
    | "custom"
  /** With the placeholders {namespace} and {entity}. */
  readonly customPattern: string
  /** The ontology that was open when the pattern was chosen: without {namespace} it holds only there. */
  readonly patternOntology: string
  readonly enableAnnotations: boolean
  readonly defaultAnnotations: {
    readonly label: boolean
    readonly comment: boolean
    readonly seeAlso: boolean
    readonly isDefinedBy: boolean
  }
  readonly confirmBeforeDelete: boolean
  readonly expandNewEntities: boolean
  readonly selectAfterCreation: boolean
  readonly showParentInDialog: boolean
  readonly enableDragDrop: boolean
}

export const defaultEntityCreationPreferences: EntityCreationPreferences = {
  autoGenerateIRI: true,
  iriGenerationPattern: "namespace_hash_entity",
  customPattern: "{namespace}#{entity}",
  patternOntology: "",
  enableAnnotations: true,
  defaultAnnotations: { label: true, comment: false, seeAlso: false, isDefinedBy: false },
  confirmBeforeDelete: true,
  expandNewEntities: true,
  selectAfterCreation: false,
  showParentInDialog: true,
  enableDragDrop: true,
}

/** What follows from the preferences for the screen; `saved` is null as long as the user has never saved any. */
export function creationHabits(saved: EntityCreationPreferences | null) {
  const { comment, seeAlso, isDefinedBy } = saved?.defaultAnnotations ?? {}
  const isAnnotated = saved?.enableAnnotations ?? false
  return {
    selectsNew: (saved ?? defaultEntityCreationPreferences).selectAfterCreation,
    expandsParent: saved?.expandNewEntities ?? true,
    showsParent: saved?.showParentInDialog ?? true,
    asksBeforeDeleting: saved?.confirmBeforeDelete ?? true,
    dragsClasses: saved?.enableDragDrop ?? true,
    /** What the dialog for a new entity asks for. */
    askedAnnotations: [
      ...(isAnnotated && comment ? (["comment"] as const) : []),
      ...(isAnnotated && seeAlso ? (["seeAlso"] as const) : []),
    ],
    namesOntology: isAnnotated && isDefinedBy === true,
  }
}

export { defaultEntityCreationPreferences as defaultEntityPreferences }

interface EntityPreferencesContextValue {
  readonly preferences: EntityCreationPreferences
  /** Whether the user has ever saved any. Until then only what IRIs and labels are made of follows them. */
  readonly areSaved: boolean
  updatePreferences(preferences: EntityCreationPreferences): void
  /** For a button that may come: the dialog's own only fills in the defaults. */
  resetPreferences(): void
}

const key = "entityPreferences"
/** The defaults are stored too, at the first start. */
const savedKey = "entityPreferencesSaved"

export const EntityPreferencesContext = createContext<EntityPreferencesContextValue | null>(null)

export function useEntityPreferences(): EntityPreferencesContextValue {
  const value = useContext(EntityPreferencesContext)
  if (!value) throw new Error("useEntityPreferences must be used within EntityPreferencesProvider")
  return value
}

export function EntityPreferencesProvider({ children }: { readonly children: ReactNode }) {
  const [preferences, setPreferences] = useState(readPreferences)
  useEffect(() => localStore.set(key, JSON.stringify(preferences)), [preferences])
  const [areSaved, setSaved] = useState(() => localStore.get(savedKey) === "true")
  const value = useMemo(
    () => ({
      preferences,
      areSaved,
      updatePreferences(changed: EntityCreationPreferences) {
        localStore.set(savedKey, "true")
        setSaved(true)
        setPreferences(changed)
      },
      resetPreferences: () => setPreferences(defaultEntityCreationPreferences),
    }),
    [preferences, areSaved],
  )
  return <EntityPreferencesContext value={value}>{children}</EntityPreferencesContext>
}

/** Records of older versions lack fields; those get their defaults. */
function readPreferences(): EntityCreationPreferences {
  const stored = localStore.getJson(key)
  if (stored === undefined && localStore.get(key)) {
    console.error("Failed to parse stored preferences:", localStore.get(key))
  }
  const preferences = layOver(defaultEntityCreationPreferences, stored)
  if (localStore.get(savedKey) === "true") return preferences
  // Former versions stored another default, which was never in force.
  return { ...preferences, selectAfterCreation: defaultEntityCreationPreferences.selectAfterCreation }
}

/** The defaults with every stored field that has the right type. */
function layOver<Fields extends object>(defaults: Fields, stored: unknown): Fields {
  if (typeof stored !== "object" || stored === null || Array.isArray(stored)) return defaults
  const storedFields: Readonly<Record<string, unknown>> = { ...stored }
  const merged = Object.entries(defaults).map(([name, value]) => {
    const own = storedFields[name]
    if (typeof own !== typeof value) return [name, value]
    return [name, typeof value === "object" ? layOver(value, own) : own]
  })
  return Object.fromEntries(merged)
}
