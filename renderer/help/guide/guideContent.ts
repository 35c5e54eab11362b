import type { LucideIcon } from "lucide-react"

/**
 * What a guide says. In its texts [square brackets] enclose the names that stand on the screen; they become bold.
 * "❌" and "⚠️" at the beginning are drawn as icons, since not every computer has these signs.
 */
export type GuideText = string

/** A lead-in with its explanation, or the explanation alone. */
export type GuideItem = GuideText | readonly [lead: string, text: GuideText]

export interface GuideBox {
  readonly kind: "example" | "tip" | "warning" | "recommendation" | "information"
  readonly caption: string
  readonly lines: readonly GuideText[]
}

interface StepGroup {
  readonly icon: LucideIcon
  readonly title: string
  readonly items: readonly GuideItem[]
}

export interface Subsection {
  readonly kind: "practice" | "pitfalls" | "possibilities"
  readonly title: string
  readonly items?: readonly GuideItem[]
  readonly groups?: readonly StepGroup[]
  readonly box?: GuideBox
}

export interface GuideSection {
  readonly key: string
  readonly anchorId: string
  readonly navigationLabel: string
  readonly headerTitle: string
  readonly icon: LucideIcon
  readonly content: readonly Subsection[]
}

export interface GuideEdition {
  readonly sections: readonly GuideSection[]
  readonly quickReference: readonly { readonly caption: string; readonly text: GuideText }[]
}
