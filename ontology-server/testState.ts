import { between, type Names, none, shared, taking, union, without } from "./drafts/testDraftModel.ts"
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
  /** What the author has changed in the draft since. */
  readonly since: Names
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
  const { request } = draft
  const since = request && between(request.since, between(draft.stated, stated))
  return withDraft(state, place, { ...draft, stated, request: request && { ...request, since: since! } })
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

/** A draft knows what everybody says of these names, and says `stated` of them. */
function learned(draft: Draft, names: Names, everybodys: Names, stated: Names): Draft {
  const [base, said] = [taking(draft.base, names, everybodys), taking(draft.stated, names, stated)]
  const own = between(base, said)
  const wanted = shared(own, names)
  const forgotten = withReplaced(
    draft,
    union(names, without(usesOfTorn(draft, names, said), own)),
    union(own, said),
  )
  const left = ({ added, removed }: Effect) => ({
    added: without(added, forgotten),
    removed: without(removed, forgotten),
  })
  const { request } = draft
  return {
    base,
    stated: said,
    steps: new Map([...draft.steps].map(([id, effect]) => [id, left(effect)])),
    request: request && { ...request, since: union(without(request.since, forgotten), wanted) },
  }
}

/** No step puts an earlier value beside the one that took its place. */
function withReplaced({ steps }: Draft, forgotten: Names, kept: Names): Names {
  const topicOf = (statement: string) =>
    [
      /^\w+/.exec(statement),
      subjectOf(statement),
      /^\w+PropertyAssertion\(\S+|^Annotation\S+/.exec(statement),
    ].join()
  return [...steps.values()].reduceRight((all, { added, removed }) => {
    const topics = [...shared(added, all)].map(topicOf)
    return union(all, new Set([...without(removed, kept)].filter(each => topics.includes(topicOf(each)))))
  }, forgotten)
}

/** A draft without changes of its own is what everybody sees. */
export function inStep(state: State): State {
  return Object.entries(state.drafts)
    .filter(([, draft]) => between(draft.stated, draft.base).size === 0)
    .reduce((all, [author]) => caughtUp(all, author), state)
}

/** The author knows what everybody sees, and keeps what nobody else has changed. */
export function caughtUp(state: State, author: string): State {
  const [draft, { stated }] = [state.drafts[author]!, state.everybodys]
  const changed = between(draft.base, stated)
  const names = union(changed, usesOfTorn(draft, changed, stated))
  return withDraft(state, author, learned(draft, names, stated, stated))
}

/** No step leaves a name without a declaration: neither of what is deleted, nor of what others use by now. */
function usesOfTorn({ base, stated, steps }: Draft, names: Names, after: Names): Names {
  const inSteps = [...steps.values()].flatMap(({ added, removed }) => [added, removed])
  const own = union(between(base, stated), ...inSteps)
  const declared = [...own].filter(isDeclaration).flatMap(namesIn)
  const torn = [...names].flatMap(each =>
    after.has(each)
      ? namesIn(each).filter(name => declared.includes(name))
      : isDeclaration(each)
        ? namesIn(each)
        : [],
  )
  return new Set([...own].filter(each => namesIn(each).some(name => torn.includes(name))))
}

/** The same for what a draft learns of alone: it goes on without what would do that. */
function withoutTorn(draft: Draft, names: Names, stated: Names, everybodys: Names): Names {
  const said = [...taking(draft.stated, names, stated)]
  const declared = new Set(said.filter(isDeclaration).flatMap(namesIn))
  const isDescription = (statement: string) => /^(?:Comment|Annotation)/.test(statement)
  const usedIn = (statements: readonly string[]) =>
    new Set(statements.filter(each => !isDescription(each)).flatMap(namesIn))
  const [used, usedByAll] = [usedIn(said), usedIn([...everybodys])]
  // Nothing describes what only the others still have.
  const described = said.filter(isDescription).map(each => namesIn(each)[0]!)
  const torn = [
    ...[...used].filter(name => !declared.has(name) && !name.startsWith("K")),
    ...described.filter(name => !used.has(name) && usedByAll.has(name)),
  ]
  const left = new Set([...names].filter(each => !namesIn(each).some(name => torn.includes(name))))
  return left.size < names.size ? withoutTorn(draft, left, stated, everybodys) : names
}

const isDeclaration = (statement: string) => statement.startsWith("Declaration")

export type Choice = "mine" | "theirs" | "both"

interface Outcome {
  readonly conflicts: readonly string[]
  readonly becomes: State
}

export function pulled(state: State, author: string, choice: Choice): Outcome {
  const [draft, { stated }] = [state.drafts[author]!, state.everybodys]
  const { merged, met, conflicts } = settle(draft.base, draft.stated, stated, choice)
  const names = union(between(draft.base, stated), met)
  return { conflicts, becomes: withDraft(state, author, learned(draft, names, stated, merged)) }
}

export function published(state: State, author: string, choice: Choice): Outcome {
  const [draft, everybodys] = [state.drafts[author]!, state.everybodys]
  const { merged, conflicts } = settle(draft.base, draft.stated, everybodys.stated, choice)
  const names = union(between(draft.stated, draft.base), between(everybodys.stated, merged))
  const { request, ...after } = learned(draft, names, merged, merged)
  const reviewed = request && {
    ...request,
    base: taking(request.base, names, merged),
    stated: taking(request.stated, names, merged),
  }
  const becomes = withDraft(state, author, { ...after, request: reviewed })
  return { conflicts, becomes: { ...becomes, everybodys: { ...everybodys, stated: merged } } }
}

export function approved(state: State, author: string, choice: Choice): Outcome {
  const { everybodys } = state
  const { request, ...draft } = state.drafts[author]!
  const isPublic = between(request!.base, request!.stated).size === 0
  const copy = isPublic ? newDraft(everybodys.stated) : request!
  const { merged, conflicts } = settle(copy.base, copy.stated, everybodys.stated, choice)
  // What the reviewer decides against stays in the draft.
  const accepted = without(between(copy.base, copy.stated), between(copy.stated, merged))
  const names = union(between(everybodys.stated, merged), accepted)
  const stated = taking(merged, request!.since, draft.stated)
  const known = withoutTorn(draft, names, stated, merged)
  const becomes = withDraft(state, author, learned(draft, known, merged, stated))
  return { conflicts, becomes: { ...becomes, everybodys: { ...everybodys, stated: merged } } }
}

/** The author has once more what was published and taken out again. */
export function restored(state: State, author: string, { added, removed }: Effect): State {
  const [draft, { stated }] = [state.drafts[author]!, state.everybodys]
  const names = withoutTorn(draft, union(added, removed), added, stated)
  return withDraft(state, author, learned(draft, names, stated, added))
}

export function discarded(state: State, author: string): State {
  const { request } = state.drafts[author]!
  const draft = newDraft(state.everybodys.stated)
  return withDraft(state, author, { ...draft, request: request && { ...request, since: none } })
}

/** Nothing is left of what the author has done, not even to redo: a review of it brings everything back. */
export function over(state: State, author: string): State {
  const draft = state.drafts[author]!
  const request = draft.request && { ...draft.request, since: none }
  return withDraft(state, author, { ...draft, steps: new Map(), request })
}

/** Others can review the draft as it is now. */
export function raised(state: State, author: string, id: string): State {
  const draft = state.drafts[author]!
  const { base, stated } = draft
  return withDraft(state, author, { ...draft, request: { id, base, stated, since: none } })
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
  for (const statement of between(mine, theirs)) {
    const by = base.has(statement) === mine.has(statement) ? "theirs" : "mine"
    const isAdded = !base.has(statement)
    const removed = namesIn(statement).filter(name => {
      const remover = removerOf(name)
      return remover && (remover === by) !== isAdded
    })
    for (const item of removed.length > 0 ? removed : [subjectOf(statement)]) {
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
