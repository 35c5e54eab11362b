import { type ReactNode, useMemo } from "react"
import { Tooltip } from "../../ui/Tooltip.tsx"
import { type EntityLabels, useEditor } from "../assistantEditor.ts"
import { getLabelOverlayEnabled, useAssistantSettings } from "../settings.ts"

const namePart = "[A-Za-z_][\\w.-]*"
/** A full IRI in angle brackets, or a prefixed name. */
const names = new RegExp(`<[^<>\\s]+>|(?<![\\w:])(?:${namePart})?:${namePart}\\b`, "g")
const builtIn =
  /^http:\/\/www\.w3\.org\/(?:1999\/02\/22-rdf-syntax-ns|2000\/01\/rdf-schema|2002\/07\/owl|2001\/XMLSchema)#/

/** An ontology's text in which entities are called by their labels, if the user likes. */
export function LabelledText({ text }: { readonly text: string }) {
  useAssistantSettings()
  const labels = useEditor(({ labels }) => labels)
  const isOn = getLabelOverlayEnabled()
  return useMemo(() => (isOn ? withLabels(text, labels()) : text), [text, labels, isOn])
}

function withLabels(text: string, { labelMap, prefixMappings }: EntityLabels): ReactNode {
  if (labelMap.size === 0) return text
  const pieces: ReactNode[] = []
  let end = 0
  for (const { 0: name, index } of text.matchAll(names)) {
    const iri = iriOf(name, prefixMappings)
    const label = iri && !builtIn.test(iri) ? labelMap.get(iri) : undefined
    // Who has no label is called by its local name, which stands there already.
    if (!label || name.endsWith(`:${label}`)) continue
    pieces.push(
      text.slice(end, index),
      <Tooltip key={index} text={name}>
        <span className="font-sans underline decoration-dotted underline-offset-2">{label}</span>
      </Tooltip>,
    )
    end = index + name.length
  }
  return [...pieces, text.slice(end)]
}

function iriOf(name: string, prefixMappings: EntityLabels["prefixMappings"]): string | undefined {
  if (name.startsWith("<")) return name.slice(1, -1)
  const colon = name.indexOf(":") + 1
  const prefix = name.slice(0, colon)
  if (prefix === "http:" || prefix === "https:") return undefined
  const namespace = prefixMappings.find(mapping => mapping.prefix === prefix)?.namespace
  return namespace && namespace + name.slice(colon)
}
