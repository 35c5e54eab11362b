import type { ManchesterText } from "./ManchesterText.ts"
import { parseFrame } from "./manchesterFrames.ts"

const farthest = 30

/** The space in a frame and those around it, for what is new. */
export class FrameLayout {
  /** In front of the first section, and of all others. */
  readonly first: string
  readonly section: string
  /** In front of what a section says first, and of all else. */
  readonly value: string
  readonly item: string

  /** For what is new in a frame, or for a new one behind it. */
  constructor(text: ManchesterText, index: number, isBehind = false) {
    const { starts, ends, keywords } = text.frames
    const isHeader = keywords[index] === "Ontology:" && !isBehind
    // What has annotations stands further to the right in some texts.
    let [first, section, value, item]: (string | undefined)[] = []
    for (let distance = 0; distance < (isHeader ? 1 : farthest); distance++)
      for (const each of new Set([index - distance, index + distance])) {
        if (!isHeader && text.kindOf(each) === undefined) continue
        const { verbs } = parseFrame(text.bytes, starts[each]!, ends[each]!)
        const values = verbs.map(verb => verb.values.filter(each => !each.text.startsWith("Annotations:")))
        first ??= spaceIn([verbs[0]])
        section ??= spaceIn(verbs.slice(1))
        value ??= spaceIn(
          verbs.flatMap((verb, place) => values[place]!.filter(each => each === verb.values[0])),
        )
        item ??= spaceIn(
          verbs.flatMap((verb, place) => values[place]!.filter(each => each !== verb.values[0])),
        )
      }
    this.first = first ?? section ?? text.lineEnd + (isHeader ? "" : "    ")
    this.section = section ?? this.first
    this.value = value ?? " "
    this.item = item ?? this.value.slice(Math.max(this.value.indexOf(text.lineEnd), 0))
  }

  /** Whether all that a section says stands in lines of its own. */
  get isList(): boolean {
    return this.value.includes("\n")
  }
}

/** The first space without comments. */
function spaceIn(parts: readonly ({ readonly lead: string } | undefined)[]): string | undefined {
  return parts.find(part => part?.lead.trim() === "")?.lead
}
