/*
 * Plays random sequences of edits, undos, merges and drafts against a running server and against a
 * model of what it should say. `play` builds the acts of each turn from `editing` and, in a team,
 * `sharing`, picks one and then compares both sides. The acts share the `WatchedOntology`: they
 * compute from its `state` what should be stated next and hand that to `change` along with the
 * request, so the expectation has to be computed from the state just before sending. Everything
 * random comes from the seed and the turn's index, which lets the test at the end replay a failing
 * sequence with turns left out.
 */
import { randomUUID } from "node:crypto"
import { readFile } from "node:fs/promises"
import { setTimeout as wait } from "node:timers/promises"
import { expect, test } from "vitest"
import { compareSources, mergeSources } from "../protocol/compareSources.ts"
import { between, type Names, union, without } from "./drafts/testDraftModel.ts"
import type { OntologyFormat } from "./owl/formats.ts"
import { KillableServer } from "./testKillable.ts"
import { writePeople } from "./testPeople.ts"
import { randomEdit } from "./testRandomEdit.ts"
import { randomNumbers } from "./testRandomNumbers.ts"
import { testSeeds } from "./testSeeds.ts"
import { temporaryFolder, uploadForm } from "./testServer.ts"
import {
  approved,
  type Choice,
  copyAt,
  discarded,
  type Effect,
  edited,
  isBuiltOn,
  makeAgain,
  type Place,
  published,
  pulled,
  raised,
  takeBack,
} from "./testState.ts"
import {
  about,
  dialectOf,
  dialects,
  entitiesIn,
  iriOf,
  renamed,
  statementsIn,
  textIn,
  withClass,
} from "./testStatements.ts"
import { type Change, WatchedOntology } from "./testWatchedOntology.ts"

/**
 * Acts by name. `play` draws from the keys and ignores what the act returns, so an act that finds
 * nothing to do may simply return.
 */
type Acts = Readonly<Record<string, () => Promise<unknown>>>

/** Somebody's turn: who, where, and new names for what is made. */
interface Turn {
  readonly index: number
  readonly user: string
  readonly place: Place
  readonly random: () => number
  readonly oneOf: <Item>(items: readonly Item[]) => Item
}

/**
 * Each turn has its own random numbers: seed 4 and index 3 start from 40033 − 2 = 4 × 10007 + 3 =
 * 40031. Leaving out other turns therefore does not shift what this one draws.
 */
function turnOf(seed: number, index: number, isTeam: boolean): Turn {
  const random = randomNumbers(seed * 10_007 + index)
  // An empty list gives undefined in spite of the `!`, so callers whose list may be empty check
  // the result.
  const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
  const user = isTeam ? oneOf(["olga", "eve"]) : "olga"
  // The empty place is what everybody sees, and a user's name is that user's draft. On a desktop
  // it is always the empty one.
  return { index, user, place: isTeam && random() < 0.5 ? user : "", random, oneOf }
}

/** What people do with an ontology, wherever they work. */
function editing(ontology: WatchedOntology, { index, user, place, random, oneOf }: Turn): Acts {
  const { pid, dialect, server } = ontology
  // The index keeps names apart between turns: turn 12 makes N12 and word12.
  const [name, word] = [`N${index}`, `word${index}`]
  // Stays empty outside a draft, so that it can be appended to any query as it is.
  const inDraft = place && "&draft=true"
  // A function, because the state can change within one turn, as when `source` lets somebody else
  // edit first.
  const stated = () => copyAt(ontology.state, place).stated
  const log = (text: string) => ontology.log.push(`  ${user}${place && " in the draft"} ${text}`)
  // `says` is the whole set of statements expected at this place afterwards, not just the
  // difference. The next state is derived from it at the moment of the call.
  const change = ({ says, by = user, ...sent }: Omit<Change, "becomes"> & { says: Names; by?: string }) =>
    ontology.change(by, { ...sent, becomes: edited(ontology.state, place, says), stepAt: place }, random)

  // Also serves `source`, which passes another name so that the edit in between does not make the
  // same entity as the turn itself.
  const edit = async (by = user, itsName = name) => {
    const { op, stated: says } = randomEdit(stated(), itsName, word, { random, oneOf })
    log(`${by === user ? "" : `meets ${by}: `}${JSON.stringify(op)}`)
    await change({ by, path: `/api/ontology/mutations/${pid}?${inDraft}`, body: { ops: [op] }, says })
  }
  const content = async (format: OntologyFormat) => {
    const path = `/api/ontology/${pid}/content?forceRefresh=true&format=${format}${inDraft}`
    const { status, body } = await ontology.ask(user, "GET", path)
    expect([status, body.error]).toEqual([200, undefined])
    return body as { content: string; sourceVersion: number }
  }
  // At least six in ten times the ontology's own format, since the other draw can hit it too.
  const anyFormat = () => (random() < 0.6 ? dialect.format : oneOf(dialects).format)
  /** Gives a text another word or class; `makes` does the same to what is stated. */
  const type = (text: string, format: OntologyFormat) => {
    // Without a match `match` gives null, the set stays empty and `old` is undefined, so a class
    // is added below.
    const old = oneOf([...new Set(text.match(/\bword\d+\b/g))])
    if (old && random() < 0.5) {
      // The word boundaries keep word1 from matching inside word12.
      const all = new RegExp(`\\b${old}\\b`, "g")
      return {
        text: text.replace(all, word),
        makes: (stated: Names) => new Set([...stated].map(each => each.replace(all, word))),
      }
    }
    // What the class added by `withClass` has to state. Its comment is expected only if the text
    // is in the ontology's own format and that is not JSON-LD.
    const said = [`Declaration(Class(:${name}))`, `AnnotationAssertion(rdfs:label :${name} "${word}")`]
    if (format === dialect.format && format !== "jsonld") said.push(`Comment(:${name} c${index})`)
    return {
      text: withClass(text, format, name, word, `c${index}`),
      makes: (stated: Names) => union(stated, new Set(said)),
    }
  }

  // The server says which step comes next, and the model looks up by `changeSetId` what that step
  // added and removed.
  const step = async (direction: "undo" | "redo") => {
    const next = (await ontology.ask(user, "GET", `/api/ontology/${pid}/undo/next?${inDraft}`)).body[
      direction
    ]
    if (!next.available || next.changeSetId === undefined) return
    const { steps } = copyAt(ontology.state, place)
    const effect = steps.get(next.changeSetId)
    // What a draft has kept when it learned of something can be undone, too: see `backAndForth`.
    if (place && !effect) return
    log(`${direction}: ${next.label}`)
    const take = direction === "undo" ? takeBack : makeAgain
    // Names the step that was offered: undo goes by its change, redo by its audit entry.
    const named: Record<string, string> =
      direction === "undo" ? { expectedChangeId: next.changeId } : { expectedAuditId: next.auditId }
    // The effects are applied in the order given, each to the result of the one before, to get the
    // expected statements.
    const ask = (effects: readonly Effect[], more = {}) => {
      const query = new URLSearchParams({ opId: randomUUID(), confirmTarget: "true", ...named, ...more })
      const path = `/api/ontology/${pid}/${direction}?${query}${inDraft}`
      // Later changes count as a reason to refuse only for a redo, or for an undo of something
      // that others were built on. Any other undo may be refused only for the sake of a pull
      // request.
      const refusal = direction === "redo" || isBuiltOn(stated(), effects[0]!) ? inTheWay : isReview
      return change({ path, body: {}, says: effects.reduce(take, stated()), isNamed: true, refusal })
    }
    // The first request does not confirm the steps of others. If the answer lists some on top, an
    // undo is sent again with `confirmOther`, and then those are expected to go first and the step
    // itself last.
    const onTop = (await ask([effect!]))?.body?.othersOnTop ?? []
    if (direction === "redo" || onTop.length === 0) return
    log(`${direction}, with ${onTop.length} on top`)
    const others = onTop.map(({ changeId }: { changeId: string }) => steps.get(changeId)!)
    await ask([...others, effect!], { confirmOther: "true" })
  }

  // Keys are drawn evenly, so repeating an act makes it more frequent: on a desktop 4 of 16 turns
  // edit and 2 undo.
  return {
    edit,
    again: edit,
    more: edit,
    most: edit,
    undo: () => step("undo"),
    undoMore: () => step("undo"),
    redo: () => step("redo"),
    // Saves a typed text, in four of ten cases after an edit that made its version stale. On a 409
    // it merges base, typed and latest text and saves once more against the latest version.
    async source() {
      const format = anyFormat()
      const base = await content(format)
      const typed = type(base.content, format)
      const isStale = random() < 0.4
      log(`types ${format}${isStale ? ", stale" : ""}`)
      if (isStale) await edit(place || "olga", `M${index}`)
      const save = (content: string, expectedSourceVersion: number) =>
        change({
          path: `/api/ontology/${pid}/code-view-save?${inDraft}`,
          body: { content, format, expectedSourceVersion },
          says: typed.makes(stated()),
          refusal: isStale ? /^This ontology changed since you opened its source/ : undefined,
        })
      // `save` reads `stated()` when called, so after a stale start both the edit in between and
      // the typed change are expected.
      if ((await save(typed.text, base.sourceVersion))?.status !== 409) return
      const latest = await content(format)
      const comparison = compareSources(base.content, typed.text, latest.content)
      // Where both sides changed the same place there is no single right result, so the turn ends
      // with the typed text unsaved.
      if (comparison.differences.some(({ changedBy }) => changedBy === "both")) return
      log("puts both together")
      // Takes only my differences, which leaves the other's edit from the latest text in place.
      const both = mergeSources(comparison, ({ changedBy }) => changedBy === "me")
      await save(both, latest.sourceVersion)
    },
    // In three of ten cases the first file comes back, and then only its statements are expected,
    // whatever was stated before.
    async replace() {
      const isFirst = random() < 0.3
      const format = anyFormat()
      const typed = type((await content(format)).content, format)
      log(`replaces the file by ${isFirst ? "the first one" : format}`)
      const { extension } = isFirst ? dialect : dialectOf(format)
      await change({
        path: `/api/ontology/${pid}/replace?${inDraft}`,
        body: uploadForm(`x.${extension}`, isFirst ? ontology.first : typed.text),
        says: isFirst ? statementsIn(ontology.first, dialect.format) : typed.makes(stated()),
      })
    },
    async merge() {
      const { format, extension } = oneOf(dialects)
      const other = textIn(format, `Ontology(<http://y> Declaration(Class(<${iriOf("A")}>)))`)
      const file = withClass(other, format, name, word, `c${index}`)
      log(`merges ${format}`)
      // Comments of the merged file are not expected in an ontology kept as JSON-LD.
      const said = [...statementsIn(file, format)].filter(
        each => dialect.format !== "jsonld" || !each.startsWith("Comment"),
      )
      await change({
        path: `/api/projects/${pid}/merge/execute?${inDraft}`,
        body: uploadForm(`y.${extension}`, file),
        says: union(stated(), new Set(said)),
      })
    },
    async cite() {
      // Just three keys, K0 to K2, so that citations soon meet one that is already there.
      const key = `K${Math.floor(random() * 3)}`
      // Inserting replaces everything said about the key: `former` is taken out first, and the new
      // statements are added to `others`.
      const former = about(key, stated())
      const others = without(stated(), new Set(former))
      const path = `/api/citations/${pid}`
      if (former.length > 0 && random() < 0.6) {
        log(`removes citation ${key}`)
        const citation = encodeURIComponent(iriOf(key))
        return change({ method: "DELETE", path: `${path}/${citation}?${inDraft}`, says: others })
      }
      log(`inserts citation ${key}`)
      const citation = `<${iriOf(key)}> a <http://www.w3.org/ns/prov#Entity> ; <http://purl.org/dc/elements/1.1/title> "${word}" .`
      const says = union(others, statementsIn(citation, "turtle"))
      return change({ path: `${path}/insert?${inDraft}`, body: { citation, format: "turtle" }, says })
    },
    async assistant() {
      const lines = (await content("turtle")).content.split("\n")
      // Lines of the Turtle text that hold a label such as "word7". The position in the array is
      // the line number sent as `startLine`.
      const startLine = oneOf(lines.flatMap((line, at) => (/"word\d+"/.test(line) ? [at] : [])))
      if (startLine === undefined) return
      const originalText = lines[startLine]!
      const [old] = /"word\d+"/.exec(originalText)!
      const before = [...stated()]
      // The edit replaces one place in the text, while the model replaces the word wherever it is
      // stated. The two agree only if a single statement holds it.
      if (before.filter(each => each.includes(old)).length !== 1) return
      const newText = originalText.replace(old, `"${word}"`)
      log(`lets the assistant write ${newText}`)
      const root = "/api/v1/code-assistant/sessions"
      const asked = {
        projectId: pid,
        documentPath: "",
        actionType: "local-edit",
        actionContext: "{}",
        tokenBudget: 8000,
        retrievalAttempts: 8,
        draft: place !== "",
      }
      const session = `${root}/${(await ontology.ask(user, "POST", root, asked)).body.sessionId}`
      const edits = [{ targetPath: "turtle", range: { startLine, lineCount: 1 }, originalText, newText }]
      const groups = [{ clientGroupId: "g", edits }]
      const proposed = (await ontology.ask(user, "POST", `${session}/propose`, { groups })).body
      const group = `${session}/groups/${proposed.groups[0].serverGroupId}`
      // The group is applied only once its check is no longer pending.
      while ((await ontology.ask(user, "GET", `${group}/consistency-check`)).body.status === "pending")
        await wait(20)
      await change({
        path: `${group}/apply`,
        body: { summary: "Ask" },
        headers: { "Idempotency-Key": `${index}` },
        says: new Set(before.map(each => each.replace(old, `"${word}"`))),
      })
    },
    async otherFormat() {
      const { format } = oneOf(dialects)
      log(`exports ${format}`)
      // Comments are left out on both sides, as in the expectations for typed text in a foreign
      // format.
      const bare = (stated: Names) => [...stated].filter(each => !each.startsWith("Comment")).sort()
      expect(bare(await ontology.seen(user, place, format))).toEqual(bare(stated()))
    },
    async tree() {
      const classes = entitiesIn(stated(), "Class")
      for (const parent of classes) {
        const path = `/api/ontology/classes/children/${pid}?parentIri=${encodeURIComponent(iriOf(parent))}${inDraft}`
        const { data } = (await ontology.ask(user, "GET", path)).body
        const below = classes.filter(
          each => each !== parent && stated().has(`SubClassOf(:${each} :${parent})`),
        )
        // The parent stands on both sides just so that a failure shows which class it was about.
        expect([parent, data.map(({ id }: { id: string }) => id).sort()]).toEqual([
          parent,
          below.map(iriOf).sort(),
        ])
      }
    },
    // On a desktop the stored file must hold exactly what the model states. In a team the server
    // is ended instead, and the comparison after the turn has to hold all the same.
    async save() {
      if (server.isTeam) return server.end("SIGTERM")
      await ontology.ask(user, "POST", `/api/desktop/save/${pid}`)
      const file = statementsIn(await readFile(ontology.storedFile), dialect.format)
      expect([...file].sort(), "the stored file").toEqual([...stated()].sort())
    },
    async rename() {
      // In a team names are a matter of their own: see `renames.test.ts`.
      if (server.isTeam) return
      // Draws the kind first and then an entity of it. If there is none of that kind, nothing is
      // renamed.
      const old = oneOf(entitiesIn(stated(), oneOf(["Class", "NamedIndividual", "ObjectProperty"])))
      if (!old) return
      log(`renames ${old} to ${name}`)
      await change({
        path: `/api/ontology/entity/${pid}/rename`,
        body: { oldIri: iriOf(old), newIri: iriOf(name) },
        says: renamed(stated(), old, name),
      })
    },
  }
}

const isReview = /Revert the pull request instead/
/**
 * Includes `isReview`, so whoever accepts these refusals accepts that one too.
 */
const inTheWay =
  /Revert the pull request instead|Later changes|no longer exists|was changed since|was created again/

/**
 * The words that pulling and approving use for a choice. Publishing has its own, where the draft
 * is the source and what everybody sees is the target.
 */
const draftWords = { mine: "keep_draft", theirs: "take_public", both: "merge" }
const publishingWords = { mine: "KEEP_SOURCE", theirs: "KEEP_TARGET", both: "MERGE" }

/** What goes from private drafts to everybody, and back. */
function sharing(ontology: WatchedOntology, { user, random, oneOf }: Turn): Acts {
  const path = `/api/ontology/${ontology.pid}`
  // The state as the turn began. `discard` reads `ontology.state` instead, because in `approve` it
  // runs after a change.
  const { state } = ontology
  // Drawn before `play` picks the act, whether or not that act needs it.
  const choice = oneOf<Choice>(["mine", "theirs", "both"])
  const log = (text: string) => ontology.log.push(`  ${text}`)
  const change = (by: string, sent: Change) => ontology.change(by, sent, random)
  const resolving = (conflicts: readonly string[], word: unknown) =>
    Object.fromEntries(conflicts.map(name => [iriOf(name), word]))
  const discard = async (author: string) => {
    log(`${author} discards`)
    const becomes = discarded(ontology.state, author)
    await change(author, { method: "DELETE", path: `${path}/drafts`, becomes, isNamed: true })
  }
  return {
    async pull() {
      // The conflicts the model foresees must be just those the server's analysis finds before
      // they are resolved.
      const { conflicts, becomes } = pulled(state, user, choice)
      log(`${user} pulls, ${choice}: ${conflicts}`)
      const found = (await ontology.ask(user, "POST", `${path}/pull-from-public/analyze`, {})).body.conflicts
      const iris = found.map(({ entityIri }: { entityIri: string }) => entityIri)
      expect(iris.sort(), "conflicts").toEqual(conflicts.map(iriOf).sort())
      const body = { resolutions: resolving(conflicts, draftWords[choice]) }
      await change(user, { path: `${path}/pull-from-public/apply`, body, becomes, isNamed: true })
    },
    async publish() {
      // What its author gives up goes from the draft first.
      if (choice === "theirs") return this.pull!()
      // The step belongs to what everybody sees, though its author worked in a draft.
      const { conflicts, becomes } = published(state, user, choice)
      log(`${user} publishes, ${choice}: ${conflicts}`)
      const body = resolving(conflicts, { action: publishingWords[choice] })
      await change(user, { path: `${path}/drafts/apply?merge=true`, body, becomes, stepAt: "" })
    },
    async discard() {
      if (random() < 0.5) await discard(user)
    },
    async request() {
      const draft = state.drafts[user]!
      // A draft that states the same as its base has nothing to review.
      if (between(draft.base, draft.stated).size === 0) return
      log(`${user} ${draft.request ? "updates the request" : "asks for a review"}`)
      const again = draft.request ? `/${draft.request.id}/update` : ""
      const { status, body } = await ontology.ask(user, "POST", `${path}/draft-prs${again}`, {})
      expect(status, JSON.stringify(body)).toBe(200)
      // Asking changes no statements, so the model is set directly. An updated request keeps its
      // id.
      ontology.state = raised(state, user, draft.request?.id ?? body.pr.id)
    },
    async approve() {
      const id = state.drafts[user]!.request?.id
      if (!id) return
      const { conflicts, becomes, isUnclear } = approved(state, user, choice)
      log(`olga approves ${user}'s request, ${choice}: ${conflicts}`)
      const body = { resolutions: resolving(conflicts, draftWords[choice]) }
      const answer = await change("olga", {
        path: `${path}/draft-prs/${id}/approve`,
        body,
        becomes,
        stepAt: "",
      })
      // Without a step in the answer `merged` becomes falsy, and `revert` and `restore` then do
      // nothing until another approval.
      const step = answer?.body?.change?.changeSetId
      ontology.merged = step && { id, author: user, step }
      // An unclear outcome for the draft is settled by discarding it, so that the comparison after
      // the turn has a definite state.
      if (isUnclear) await discard(user)
    },
    /** Takes what was approved last out again, or puts it back. */
    async revert() {
      if (!ontology.merged) return
      const { id, step } = ontology.merged
      const { prs } = (await ontology.ask("olga", "GET", `${path}/draft-prs`)).body
      // The server's list tells whether the request is out at the moment, which decides the
      // direction.
      const isOut = prs.find((each: { id: string }) => each.id === id).status === "REVERTED"
      log(`olga ${isOut ? "applies the request again" : "reverts the request"}`)
      const { stated, steps } = state.everybodys
      const says = (isOut ? makeAgain : takeBack)(stated, steps.get(step)!)
      await change("olga", {
        path: `${path}/draft-prs/${id}/${isOut ? "reapply" : "revert"}`,
        body: { reason: "So" },
        becomes: edited(state, "", says),
        refusal: isOut || isBuiltOn(stated, steps.get(step)!) ? inTheWay : undefined,
      })
    },
    /** Takes back any step of what everybody sees, whatever came since. */
    async rollBack() {
      const { stated, steps } = state.everybodys
      // Before the first step there is nothing to draw, and the empty array leaves `effect`
      // undefined.
      const [changeId, effect] = oneOf([...steps]) ?? []
      if (!effect) return
      log(`${user} rolls back ${[...effect.added]}, without ${[...effect.removed]}`)
      // A refusal may give any reason here, as the pattern matches every text that has a character
      // on a line.
      await change(user, {
        path: `${path}/changes/rollback`,
        body: { changeId },
        becomes: edited(state, "", takeBack(stated, effect)),
        refusal: /./,
      })
    },
    async restore() {
      if (!ontology.merged) return
      const { id, author } = ontology.merged
      log(`${author} restores the request`)
      // Either answer is accepted and merely logged. Discarding the draft afterwards brings it
      // back to a state the model knows.
      const { status, body } = await ontology.ask(author, "POST", `${path}/draft-prs/${id}/restore`, {})
      log(`${status} ${body.message ?? body.error}`)
      await discard(author)
    },
    /** Undo always leads back to what everybody sees, and redo to what the draft was. */
    async backAndForth() {
      // With steps left to redo, redoing everything would go beyond where the draft stood at the
      // start.
      if ((await ontology.ask(user, "GET", `${path}/undo/next?draft=true`)).body.redo.available) return
      // Undoing leads to the draft's base, which can equal what everybody sees only if nothing has
      // changed there since.
      if (between(state.drafts[user]!.base, state.everybodys.stated).size > 0) return
      // Goes on until the server answers with something other than 200, and returns how many steps
      // succeeded.
      const all = async (direction: string) => {
        for (let count = 0; ; count++) {
          const { status } = await ontology.ask(user, "POST", `${path}/${direction}?draft=true`, {})
          if (status !== 200) return count
        }
      }
      log(`${user} undoes ${await all("undo")}`)
      expect(await ontology.seen(user, user)).toEqual(state.everybodys.stated)
      // The model's state was not touched, so the comparison after the turn checks that redoing
      // restored the draft.
      log(`${user} redoes ${await all("redo")}`)
    },
  }
}

/** Does these turns of a random sequence; throws when the server says something else than the model. */
async function play(ontology: WatchedOntology, seed: number, indexes: readonly number[]): Promise<void> {
  const { server, log } = ontology
  await ontology.create()
  // Kept for the end, when undoing everything on a desktop has to lead back here.
  const begun = ontology.state
  for (const index of indexes) {
    const turn = turnOf(seed, index, server.isTeam)
    const acts = { ...editing(ontology, turn), ...(server.isTeam && sharing(ontology, turn)) }
    const act = turn.oneOf(Object.keys(acts)) as keyof typeof acts
    log.push(`${index}: ${act}`)
    await acts[act]!()
    // Compared after every turn, so a fault shows at the act that caused it.
    expect(await ontology.differences()).toEqual([])
  }
  if (server.isTeam) return
  log.push("undo everything")
  // The request itself is the loop's condition: it ends at the first undo that is not answered
  // with 200.
  while ((await ontology.ask("olga", "POST", `/api/ontology/${ontology.pid}/undo`, {})).status === 200);
  expect(await ontology.differences(begun)).toEqual([])
}

/** With SEEDS="1 2 3" STEPS=500 it does more, and tells a fault in as few steps as show it. */
const { SEEDS, STEPS = "40" } = process.env

test.each(testSeeds([4, 7]))("whatever people do, the ontology says what was answered (%s)", async seed => {
  const dataFolder = await temporaryFolder()
  // The seed picks the setting as well. If `dialects` held four, seed 6 would be a team, as 6 / 4
  // rounds down to 1, with the dialect at index 2.
  const isTeam = Math.floor(seed / dialects.length) % 2 === 1
  if (isTeam) await writePeople(dataFolder, { olga: "OWNER", eve: "MEMBER" })
  const server = new KillableServer(dataFolder, isTeam)
  const dialect = dialects[seed % dialects.length]!
  // Each attempt gets an ontology of its own on the same server and gives undefined if all went
  // well.
  const faultIn = async (indexes: readonly number[]) => {
    const ontology = new WatchedOntology(server, dialect)
    return play(ontology, seed, indexes).then(
      () => undefined,
      error => ({ error, log: ontology.log, indexes }),
    )
  }
  let fault = await faultIn(Array.from({ length: Number(STEPS) }, (_, index) => index + 1))
  if (!fault) return
  // Runs only with SEEDS. Of 40 turns it tries to leave out blocks of 20, then 10, 5, 2 and 1.
  for (let size = SEEDS ? fault.indexes.length >> 1 : 0; size > 0; size >>= 1)
    for (let at = 0; at < fault.indexes.length; ) {
      // If it still fails without the block, the shorter list stays and `at` too, since the next
      // turns have moved there. Otherwise the block is kept and skipped. Any error counts, even a
      // different one.
      const shorter = await faultIn(fault.indexes.toSpliced(at, size))
      if (shorter) fault = shorter
      else at += size
    }
  console.log(`${isTeam ? "Team" : "Desktop"}, ${dialect.format}:\n${fault.log.join("\n")}`)
  throw fault.error
})
