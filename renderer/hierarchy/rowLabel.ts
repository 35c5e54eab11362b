/*
 * Chooses the text and tooltip of a row by the display mode; the custom mode fills its
 * placeholders through `applyLabelTemplate`.
 */
import { localName } from "../core/iriNames.ts"
import type { HierarchyDisplayMode } from "../core/preferencesService.ts"

interface RowLabelSettings {
  readonly displayMode: HierarchyDisplayMode
  readonly customTemplate: string
  readonly annotationValues: Readonly<Record<string, string>>
}

/**
 * An empty template counts as `{label}`. The replacements are functions so that a `$&` in a label
 * goes in as it stands and is not read as a replacement pattern.
 */
export function applyLabelTemplate(template: string, label: string | undefined, iri: string): string {
  return (template || "{label}")
    .replaceAll("{label}", () => label ?? "")
    .replaceAll("{id}", () => localName(iri))
    .replaceAll("{iri}", () => iri)
}

/** What a row reads, and the name that it hides. */
export function rowLabel(
  node: { readonly id: string; readonly label: string },
  settings: RowLabelSettings,
): { readonly text: string; readonly tooltip: string } {
  const name = localName(node.id)
  switch (settings.displayMode) {
    case "id":
      return { text: name, tooltip: node.label }
    case "annotation": {
      // Only a missing value falls back to the label; an empty one is kept.
      const text = settings.annotationValues[node.id] ?? node.label
      return { text, tooltip: `${text} — ${name}` }
    }
    case "custom":
      return { text: applyLabelTemplate(settings.customTemplate, node.label, node.id), tooltip: name }
    default:
      return { text: node.label, tooltip: name }
  }
}
