/** Names, texts in quotes, signs and comments of Turtle, Manchester and functional syntax. */
const words =
  /#[^\r\n]*|"""[\s\S]*?"""|'''[\s\S]*?'''|"(?:[^"\\]|\\.)*"|'(?:[^'\\\r\n]|\\.)*'|<[^<> \t\r\n]*>|[()[\]{},;]|(?:\\.|[^ \t\r\n()[\]{},;"<>\\])+|\S/gs
/** Tags, the innermost with their texts, and comments. */
const tags = /<!--[\s\S]*?-->|<\/[^>]*>|<(?:"[^"]*"|'[^']*'|[^"'>])*>(?:(?<!\/>)[^<]*(?=<\/))?/g

interface Word {
  readonly text: string
  readonly start: number
  readonly end: number
}

/**
 * The text of a new value or axiom in the place of an old one. What both begin and end with keeps its layout, and a comment in there
 * only goes when nothing stands any more where it did.
 */
export function editWords(old: string, now: string, lineEnd: string): string {
  return edit(old, now, lineEnd, words)
}

/** The same for elements of XML. */
export function editTags(old: string, now: string, lineEnd: string): string {
  return edit(old, now, lineEnd, tags)
}

function edit(old: string, now: string, lineEnd: string, pattern: RegExp): string {
  const all = wordsIn(old, pattern)
  const before = all.filter(word => !isComment(word))
  const after = wordsIn(now, pattern)
  const most = Math.min(before.length, after.length)
  let first = 0
  while (first < most && before[first]!.text === after[first]!.text) first++
  let last = 0
  while (last < most - first && before.at(-1 - last)!.text === after.at(-1 - last)!.text) last++
  const isLess = first + last === after.length
  // What is new among the old comes in front of the next word.
  if (first + last === most && last > 0) last--
  const gone = before.slice(first, before.length - last)
  const come = after.slice(first, after.length - last)
  if (gone.length === 0 || come.length === 0) return now
  const [start, end] = [gone[0]!.start, gone.at(-1)!.end]
  const indent = /(?:^|\n)([ \t]*)[^\n]*$/.exec(old.slice(0, start))![1]!
  const kept = all
    .filter(word => isComment(word) && word.start > start && word.end < end)
    .filter(word => !isLess || /\n\s*$/.test(old.slice(start, word.start)))
    .map(({ text }) => text + lineEnd + indent)
  const written = now.slice(come[0]!.start, come.at(-1)!.end)
  const edited = old.slice(0, start) + kept.join("") + written + old.slice(end)
  const said = wordsIn(edited, pattern).filter(word => !isComment(word))
  const isSame = said.length === after.length && said.every(({ text }, place) => text === after[place]!.text)
  return isSame ? edited : now
}

function isComment({ text }: Word): boolean {
  return text.startsWith("#") || text.startsWith("<!--")
}

function wordsIn(text: string, pattern: RegExp): Word[] {
  return [...text.matchAll(pattern)].map(({ 0: word, index }) => ({
    text: word,
    start: index,
    end: index + word.length,
  }))
}
