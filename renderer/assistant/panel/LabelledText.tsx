/*
 * Replaces the entity names in a piece of ontology text by their labels, each with the raw name in
 * a tooltip. With the setting off or no labels given, the text comes back unchanged.
 */
import { type ReactNode, useMemo } from "react"
import type { ProposalGroup } from "../../../protocol/routes/assistant.ts"
import { writtenNames } from "../../../protocol/writtenNames.ts"
import { Tooltip } from "../../ui/Tooltip.tsx"
import { getLabelOverlayEnabled, useAssistantSettings } from "../settings.ts"

/** An ontology's text in which entities are called by their labels, if the user likes. */
export function LabelledText({ text, labels }: { readonly text: string } & Pick<ProposalGroup, "labels">) {
  useAssistantSettings()
  const isOn = getLabelOverlayEnabled()
  return useMemo(() => (isOn && labels ? withLabels(text, labels) : text), [text, labels, isOn])
}

/**
 * Everything between two replaced names is kept as plain text, with end marking how far the text
 * has been used up. matchAll throws on a regular expression without the global flag, so
 * writtenNames needs it.
 */
function withLabels(text: string, labels: Readonly<Record<string, string>>): ReactNode {
  const pieces: ReactNode[] = []
  let end = 0
  for (const { 0: name, index } of text.matchAll(writtenNames)) {
    // Skipping leaves end where it is, so a name without a label goes out with the next plain
    // slice. Object.hasOwn keeps inherited keys such as "constructor" from passing as labels.
    if (!Object.hasOwn(labels, name)) continue
    pieces.push(
      text.slice(end, index),
      <Tooltip key={index} text={name}>
        <span className="font-sans underline decoration-dotted underline-offset-2">{labels[name]}</span>
      </Tooltip>,
    )
    end = index + name.length
  }
  return [...pieces, text.slice(end)]
}
