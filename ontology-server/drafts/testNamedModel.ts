import type { Choice } from "../comparing/settle.ts"
import type { Axiom } from "../owl/axioms.ts"
import { underNames } from "../owl/nodeNames.ts"
import { rdfs } from "../owl/vocabulary.ts"

/**
 * What one side says, as a plain model: entities have an identity of their own here, and a name is one of the things that are said of
 * them.
 */
export interface Said {
  readonly names: ReadonlyMap<number, string>
  /** "0:1" is a label, "0<1" a parent, "0#1" a comment, "0@1" a thing without a name, and "0" the entity itself; each is about the first. */
  readonly texts: ReadonlySet<string>
}

export const iriOf = (name: string) => `http://x#${name}`
export const subjectOf = (text: string) => Number.parseInt(text, 10)
/** Comments, and things without a name, belong to no entity about which people choose. */
const isFree = (text: string) => /[#@]/.test(text)

export function axiomsOf(text: string, names: Said["names"]): readonly Axiom[] {
  const [, one, sign, other = ""] = /^(\d+)(\D?)(\d*)$/.exec(text)!
  const iri = iriOf(names.get(Number(one))!)
  const label = (subject: string): Axiom => ({
    type: "AnnotationAssertion",
    property: rdfs("label"),
    subject,
    value: { value: other },
  })
  switch (sign) {
    case ":":
      return [label(iri)]
    case "#":
      return [{ type: "Comment", subject: iri, text: other, copy: 1 }]
    case "<":
      return [{ type: "SubClassOf", subClass: iri, superClass: iriOf(names.get(Number(other))!) }]
    case "@": {
      const individual = `_:x${other.padStart(16, "0")}`
      const class_ = "class"
      return underNames(
        [{ type: "ClassAssertion", class: class_, individual }, label(individual)],
        new Map([[class_, iri]]),
      )
    }
    default:
      return [{ type: "Declaration", kind: "Class", entity: iri }]
  }
}

/** All axioms, as texts. */
export function linesOf({ names, texts }: Said): readonly string[] {
  return [...texts].flatMap(text => axiomsOf(text, names).map(axiom => JSON.stringify(axiom))).sort()
}

/** What becomes of two sides; undefined when a name would mean two things. */
export function merge(
  base: Said,
  mine: Said,
  theirs: Said,
  choose: (name: string) => Choice,
): Said | undefined {
  const names = new Map<number, string>()
  const texts = new Set<string>()
  for (const entity of new Set([...mine.names.keys(), ...theirs.names.keys()])) {
    const [former, own, others] = [base, mine, theirs].map(side => side.names.get(entity))
    const isRenamed = [own, others].map(name => name !== undefined && former !== undefined && name !== former)
    const newest = (isRenamed[0] || others === undefined ? own : others)!
    const about = (side: Said) => [...side.texts].filter(text => subjectOf(text) === entity)
    const all = new Set([base, mine, theirs].flatMap(about))
    const isChanged = (side: Said, other: Said) =>
      [...all].some(
        text =>
          side.texts.has(text) !== base.texts.has(text) &&
          side.texts.has(text) !== other.texts.has(text) &&
          !isFree(text),
      )
    const hasTwoNames = isRenamed[0] && isRenamed[1] && own !== others
    const isConflict = hasTwoNames || (isChanged(mine, theirs) && isChanged(theirs, mine))
    const choice = isConflict ? choose(newest) : "both"
    names.set(entity, hasTwoNames && choice === "theirs" ? others! : newest)
    for (const text of all) {
      const changer = mine.texts.has(text) !== base.texts.has(text) ? mine : theirs
      const side = isFree(text) || choice === "both" ? changer : choice === "mine" ? mine : theirs
      if (side.texts.has(text)) texts.add(text)
    }
  }
  return new Set(names.values()).size === names.size ? { names, texts } : undefined
}

/** What a state becomes when all that led from one to another is done there, too; what was `renamed` since keeps its name. */
export function taken(
  from: Said,
  to: Said,
  state: Said,
  renamed: ReadonlySet<number> = new Set<number>(),
): Said {
  const names = new Map(state.names)
  for (const [entity, name] of from.names) {
    const latter = to.names.get(entity)
    if (latter === undefined) names.delete(entity)
    else if (state.names.get(entity) === name && !renamed.has(entity)) names.set(entity, latter)
  }
  for (const [entity, name] of to.names) if (!from.names.has(entity)) names.set(entity, name)
  const texts = new Set(state.texts)
  for (const text of from.texts) if (!to.texts.has(text)) texts.delete(text)
  for (const text of to.texts) if (!from.texts.has(text)) texts.add(text)
  return { names, texts }
}

/** What a draft knows after it was published: all that its author said of an entity, or nothing when a reviewer has decided otherwise. */
export function learned(base: Said, mine: Said, published: Said): Said {
  const names = new Map(base.names)
  const texts = new Set(base.texts)
  const changed = [...new Set([...base.texts, ...mine.texts])].filter(
    text => base.texts.has(text) !== mine.texts.has(text),
  )
  const declined = new Set(
    changed
      .filter(text => !isFree(text) && mine.texts.has(text) !== published.texts.has(text))
      .map(subjectOf),
  )
  for (const [entity, name] of mine.names)
    if (name !== base.names.get(entity) && name !== published.names.get(entity)) declined.add(entity)
  for (const [entity, name] of mine.names) if (!declined.has(entity)) names.set(entity, name)
  for (const text of changed) {
    if (!isFree(text) && declined.has(subjectOf(text))) continue
    if (mine.texts.has(text)) texts.add(text)
    else texts.delete(text)
  }
  return { names, texts }
}
