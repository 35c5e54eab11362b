import type { ComponentProps, ReactNode } from "react"
import { searchPattern } from "../../protocol/searchWords.ts"
import { classNames } from "./classNames.ts"

interface LongNameProps extends Omit<ComponentProps<"span">, "children"> {
  readonly text: string
  /** Is marked where the name contains it. */
  readonly searched?: string
  /** From where on it differs from a neighbour that would look the same: this part stays in sight. */
  readonly tellingFrom?: number | undefined
}

/** Shorter names fit even deep in a tree. */
const shortName = 26
const longestEnd = 18

const startsRightToLeft =
  /^\P{L}*[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}\p{Script=Adlam}]/u

/** Blanks at the cut stay. */
const cutOff = "overflow-hidden text-ellipsis whitespace-pre"

/**
 * A name in one line. Where it finds no room it gives way in the middle, since long names differ at their end. The
 * element around it is a row, and carries the whole name as its label.
 */
export function LongName({ text, searched = "", tellingFrom, className, ...rest }: LongNameProps) {
  const cut = text.length > shortName ? (tellingFrom ?? startOfEnd(text)) : text.length
  const found = searched ? searchPattern(searched, false).exec(text) : null
  const [start, end] = found ? [found.index, found.index + found[0].length] : [-1, -1]
  const part = (from: number, to: number) => marked(text, from, to, start, end)
  const isRightToLeft = startsRightToLeft.test(text)
  if (cut === text.length) {
    return (
      <span {...rest} className={classNames("min-w-0 truncate", className)}>
        {isRightToLeft ? <bdi>{part(0, cut)}</bdi> : part(0, cut)}
      </span>
    )
  }
  const [direction, opposite] = isRightToLeft ? ["rtl", "ltr"] : ["ltr", "rtl"]
  const isTold = tellingFrom !== undefined
  return (
    <span {...rest} dir={direction} className={classNames("name-halves flex min-w-0", className)}>
      <span className={classNames("name-start shrink-[9999]", isTold && "min-w-14")}>{part(0, cut)}</span>
      <span aria-hidden className="name-dots shrink-0" />
      {/* In the narrowest place the very last letters stay, unless the first ones tell more. */}
      <span dir={isTold ? direction : opposite} className={cutOff}>
        <bdi dir={direction}>{part(cut, text.length)}</bdi>
      </span>
    </span>
  )
}

const startingLetters = 12

/** For names that look like another one once they are cut in the middle: where they begin to differ from it. */
export function tellingParts(names: Iterable<string>): ReadonlyMap<string, number> {
  const alike = new Map<string, string[]>()
  for (const name of new Set(names)) {
    if (name.length <= shortName) continue
    const look = `${name.slice(0, startingLetters)}…${name.slice(startOfEnd(name))}`
    alike.set(look, [...(alike.get(look) ?? []), name])
  }
  const parts = new Map<string, number>()
  for (const group of alike.values()) {
    if (group.length < 2) continue
    // In this order the name that is most alike stands beside each one.
    group.sort()
    for (const [index, name] of group.entries()) {
      const same = Math.max(sameLetters(name, group[index - 1]), sameLetters(name, group[index + 1]))
      const word = name.slice(0, same + 1).search(/[^\s_/#-]+$/)
      if (word > startingLetters) parts.set(name, word)
    }
  }
  return parts
}

function sameLetters(name: string, other = ""): number {
  let same = 0
  while (same < name.length && name[same] === other[same]) same++
  return same
}

/** At a word or a part of an IRI, else at a hump; else the last few letters have to do. */
function startOfEnd(text: string): number {
  const first = text.length - longestEnd
  const end = text.slice(first)
  const word = end.search(/(?<=\s)\S|[_/#-][^\s_/#-]/)
  if (word >= 0) return first + word
  const hump = end.search(/(?<=[\p{Ll}\d])\p{Lu}/u)
  return hump >= 0 ? first + hump : text.length - longestEnd / 2
}

/** A stretch of the text, with what of it was found. */
function marked(text: string, from: number, to: number, start: number, end: number): ReactNode {
  const [first, last] = [Math.max(from, start), Math.min(to, end)]
  if (start < 0 || first >= last) return text.slice(from, to)
  return (
    <>
      {text.slice(from, first)}
      <mark className="rounded-sm bg-warning/25 font-bold text-inherit">{text.slice(first, last)}</mark>
      {text.slice(last, to)}
    </>
  )
}
