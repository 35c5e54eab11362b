import { between, type Names, shared, union, without } from "./drafts/testDraftModel.ts"
import { namesIn } from "./testStatements.ts"

export interface Effect {
  readonly added: Names
  readonly removed: Names
}
export const takeBack = (stated: Names, { added, removed }: Effect) => union(without(stated, added), removed)
export const makeAgain = (stated: Names, { added, removed }: Effect) => union(without(stated, removed), added)

/** Whether something that builds on it has to go first. */
export function isBuiltOn(stated: Names, { added, removed }: Effect): boolean {
  const left = without(stated, added)
  const begun = [...added].flatMap(each => (isDeclaration(each) ? namesIn(each) : []))
  return (
    without(added, stated).size + shared(removed, stated).size > 0 ||
    [...left].some(each => namesIn(each).some(name => begun.includes(name)))
  )
}

/** An ontology as somebody sees it. */
interface Copy {
  readonly stated: Names
  /** What is left of the steps that can be undone there, by their ids. */
  readonly steps: ReadonlyMap<string, Effect>
}

/** A private draft, and what its author has asked others to review. */
interface Draft extends Copy {
  /** What it knows of what everybody sees. */
  readonly base: Names
  readonly request?: ReviewRequest | undefined
}

interface ReviewRequest {
  readonly id: string
  readonly base: Names
  readonly stated: Names
  /** Its steps are public, or gone: the draft learns nothing when it is approved. */
  readonly isOver: boolean
}

/** What an ontology must say: to everybody, and to each user who has a draft. */
export interface State {
  readonly everybodys: Copy
  readonly drafts: Readonly<Record<string, Draft>>
}

/** Whose draft is meant; empty for what everybody sees. */
export type Place = string

export const copyAt = ({ everybodys, drafts }: State, place: Place): Copy =>
  place ? drafts[place]! : everybodys

export function newState(stated: Names, authors: readonly string[]): State {
  const everybodys = { stated, steps: new Map() }
  return { everybodys, drafts: Object.fromEntries(authors.map(author => [author, newDraft(stated)])) }
}

const newDraft = (base: Names): Draft => ({ base, stated: base, steps: new Map() })

const withDraft = (state: State, author: string, draft: Draft): State => ({
  ...state,
  drafts: { ...state.drafts, [author]: draft },
})

/** Somebody edits. */
export function edited(state: State, place: Place, stated: Names): State {
  const draft = state.drafts[place]
  if (!draft) return { ...state, everybodys: { ...state.everybodys, stated } }
  return withDraft(state, place, { ...draft, stated })
}

/** What was done between both can be undone. */
export function withStep(before: State, after: State, place: Place, id: string): State {
  const [{ stated: old }, copy] = [copyAt(before, place), copyAt(after, place)]
  const effect = { added: without(copy.stated, old), removed: without(old, copy.stated) }
  const steps = new Map([...copy.steps, [id, effect]])
  return place
    ? withDraft(after, place, { ...after.drafts[place]!, steps })
    : { ...after, everybodys: { ...copy, steps } }
}

/** A draft without changes of its own is what everybody sees. */
export function inStep(state: State): State {
  return Object.entries(state.drafts)
    .filter(([, draft]) => between(draft.stated, draft.base).size === 0)
    .reduce((all, [author]) => caughtUp(all, author), state)
}

/** The author knows what everybody sees, and says this. */
export function caughtUp(state: State, author: string, stated = state.everybodys.stated): State {
  return withDraft(state, author, { ...state.drafts[author]!, base: state.everybodys.stated, stated })
}

const isDeclaration = (statement: string) => statement.startsWith("Declaration")

export type Choice = "mine" | "theirs" | "both"

interface Outcome {
  readonly conflicts: readonly string[]
  readonly becomes: State
}

export function pulled(state: State, author: string, choice: Choice): Outcome {
  const { base, stated } = state.drafts[author]!
  const { merged, conflicts } = settle(base, stated, state.everybodys.stated, choice)
  return { conflicts, becomes: caughtUp(state, author, merged) }
}

export function published(state: State, author: string, choice: Choice): Outcome {
  const { base, stated, request } = state.drafts[author]!
  const { everybodys } = state
  const { merged, conflicts } = settle(base, stated, everybodys.stated, choice)
  const after = caughtUp({ ...state, everybodys: { ...everybodys, stated: merged } }, author)
  if (!request || between(base, stated).size === 0) return { conflicts, becomes: after }
  const reviewed = { ...request, stated: request.base, isOver: true }
  return { conflicts, becomes: withDraft(after, author, { ...after.drafts[author]!, request: reviewed }) }
}

interface Approval extends Outcome {
  /** What the draft builds on then depends on its single steps. */
  readonly isUnclear: boolean
}

/** The draft says what it said before, and what was asked for belongs to its base. */
export function approved(state: State, author: string, choice: Choice): Approval {
  const { everybodys } = state
  const { request, ...draft } = state.drafts[author]!
  const isPublic = between(request!.base, request!.stated).size === 0
  const copy = isPublic ? newDraft(everybodys.stated) : request!
  const { merged, conflicts } = settle(copy.base, copy.stated, everybodys.stated, choice)
  const isKnown = between(request!.base, draft.base).size === 0
  const base = request!.isOver ? draft.base : request!.stated
  const becomes = withDraft(state, author, { ...draft, base })
  return {
    conflicts,
    becomes: { ...becomes, everybodys: { ...everybodys, stated: merged } },
    isUnclear: !request!.isOver && (!isKnown || (choice === "theirs" && conflicts.length > 0)),
  }
}

export function discarded(state: State, author: string): State {
  const { request } = state.drafts[author]!
  const draft = newDraft(state.everybodys.stated)
  return withDraft(state, author, { ...draft, request: request && { ...request, isOver: true } })
}

/** Nothing is left of what the author has done, not even to redo: a review of it brings everything back. */
export function over(state: State, author: string): State {
  const draft = state.drafts[author]!
  const request = draft.request && { ...draft.request, isOver: true }
  return withDraft(state, author, { ...draft, steps: new Map(), request })
}

/** Others can review the draft as it is now. */
export function raised(state: State, author: string, id: string): State {
  const draft = state.drafts[author]!
  const { base, stated } = draft
  return withDraft(state, author, { ...draft, request: { id, base, stated, isOver: false } })
}

/** About what a statement is; nobody decides about comments. */
function subjectOf(statement: string): string {
  const names = namesIn(statement)
  if (statement.startsWith("Comment")) return "other"
  if (statement.startsWith("ClassAssertion") || statement.startsWith("ObjectPropertyAssertion"))
    return names[1] ?? names[0]!
  return names[0]!
}

/**
 * What two copies become that both began as `base`; `choice` decides about what both have changed. `met` is what both differ in
 * where the others have changed something.
 */
function settle(base: Names, mine: Names, theirs: Names, choice: Choice) {
  // Citations need no declaration.
  const isDeclared = (side: Names, name: string) =>
    [...side].some(each => (isDeclaration(each) || name.startsWith("K")) && namesIn(each)[0] === name)
  const removerOf = (name: string) => {
    if (!isDeclared(base, name) || isDeclared(mine, name) === isDeclared(theirs, name)) return undefined
    return isDeclared(mine, name) ? "theirs" : "mine"
  }
  const items = new Map<string, { mine: string[]; theirs: string[] }>()
  const differing = between(mine, theirs)
  const placeOf = (statement: string) => /^SubClassOf\(:(\w+) :\w+\)$/.exec(statement)?.[1]
  for (const statement of differing) {
    const by = base.has(statement) === mine.has(statement) ? "theirs" : "mine"
    const isAdded = !base.has(statement)
    const removed = namesIn(statement).filter(name => {
      const remover = removerOf(name)
      return remover && (remover === by) !== isAdded
    })
    const place = placeOf(statement)
    const isNewPlace = (other: string) =>
      placeOf(other) === place && !base.has(other) && (by === "mine" ? mine : theirs).has(other)
    const isMoved = place !== undefined && [...differing].some(isNewPlace)
    // What it is about may have got another place meanwhile.
    const isAboutItself = isAdded || isMoved || removed.length === 0
    for (const item of new Set([...removed, ...(isAboutItself ? [subjectOf(statement)] : [])])) {
      const found = items.get(item) ?? { mine: [], theirs: [] }
      items.set(item, found)
      found[by].push(statement)
    }
  }
  const goes = new Set<string>()
  const conflicts: string[] = []
  const met = new Set<string>()
  for (const [item, changed] of items) {
    const isBoth = changed.mine.length > 0 && changed.theirs.length > 0
    if (isBoth && item !== "other") conflicts.push(item)
    if (changed.theirs.length > 0)
      for (const statement of [...changed.mine, ...changed.theirs]) met.add(statement)
    const chosen = !isBoth
      ? changed.mine.length > 0
        ? "mine"
        : "theirs"
      : item === "other"
        ? "both"
        : choice
    for (const statement of [...changed.mine, ...changed.theirs])
      if (
        chosen === "both"
          ? !removerOf(item) && base.has(statement)
          : !(chosen === "mine" ? mine : theirs).has(statement)
      )
        goes.add(statement)
  }
  return { conflicts, met, merged: without(union(mine, theirs), goes) }
}
