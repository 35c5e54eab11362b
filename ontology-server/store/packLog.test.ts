import {
  cpSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from "node:fs"
import { open } from "node:fs/promises"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import type { ChangeNote } from "../changes/ChangeSet.ts"
import { AppendLog } from "../disk/AppendLog.ts"
import { endOf } from "../disk/LogFile.ts"
import { publish } from "../drafts/exchange.ts"
import { restore } from "../drafts/restore.ts"
import { mia, newTeamStore, olga } from "../drafts/testDraftStore.ts"
import { localName } from "../indexes/EntityIndex.ts"
import { rdfs } from "../owl/vocabulary.ts"
import { randomNumbers } from "../testRandomNumbers.ts"
import { testSeeds } from "../testSeeds.ts"
import { temporaryFolder } from "../testServer.ts"
import { sourceOf } from "../testTyping.ts"
import { ChangeHistory, type HistoryEntry, type HistoryStep } from "./ChangeHistory.ts"
import { EarlierSteps, type KnownSteps } from "./EarlierSteps.ts"
import type { OpenOntology } from "./OpenOntology.ts"
import { packLog } from "./packLog.ts"
import { logLength } from "./StepPlaces.ts"
import { randomSteps, toldBy } from "./testSteps.ts"

/** Called before each step of what is written. */
let onDisk = () => {}
let isDiskFull = false
vi.mock("node:fs/promises", async original => {
  const all = await original<typeof import("node:fs/promises")>()
  const watched =
    <Args extends unknown[], Result>(work: (...args: Args) => Result) =>
    (...args: Args) => {
      onDisk()
      return work(...args)
    }
  const statfs = async (path: string) => {
    const found = await all.statfs(path)
    return isDiskFull ? { ...found, bavail: 1 } : found
  }
  return { ...all, statfs, open: watched(all.open), rename: watched(all.rename), rm: watched(all.rm) }
})

test.each(testSeeds([5]))(
  "a history of which the beginning is packed tells what it told before (%s)",
  async seed => {
    const path = join(await temporaryFolder(), "changes.log")
    const random = randomNumbers(seed)
    const [whole, kept] = [new ChangeHistory(), new ChangeHistory()]
    const ends: number[] = []
    const next = randomSteps(random, whole)
    const { log } = await AppendLog.open<HistoryStep, object>(path)
    const take = async (number: number) => {
      const step = next(number)
      for (const history of [whole, kept]) history.follow(step, [])
      const body = await log.append(step, { text: "x".repeat(random() < 0.02 ? 200_000 : 5) }, () => {})
      if (step.type === "change") for (const history of [whole, kept]) history.locate(step.id, body)
      ends.push(endOf(body))
    }
    for (let number = 1; number <= 900; number++) {
      await take(number)
      if (number % 150 > 0) continue
      const before = ends.at(-1 - Math.floor(random() * 100))!
      const packing = log.replace<KnownSteps>(upTo => packLog(path, before, upTo))
      // Others go on meanwhile.
      for (let more = 0; more < 20; more++) await take(++number)
      const { beginning, known } = await packing
      const earlier = new EarlierSteps(path, beginning)
      // The disk is out of reach for a moment.
      renameSync(path, `${path}.away`)
      expect(earlier.read(1)).toBeUndefined()
      renameSync(`${path}.away`, path)
      kept.letGo(earlier, known.history)
      const again = new ChangeHistory()
      again.begin(earlier, known.history)
      for (const { head, body } of (await AppendLog.open<HistoryStep, object>(path)).entries)
        again.follow(head, body)
      const expected = toldBy(whole)
      expect(toldBy(kept)).toEqual(expected)
      expect(toldBy(again)).toEqual(expected)
    }
  },
)

const x = (name: string) => `http://x#${name}`
const note = (user: typeof mia, label: string) => ({
  user,
  label,
  operations: [{ operationType: "", operationData: {} }],
})

function edit(open: OpenOntology, user: typeof mia, name: string, more: Partial<ChangeNote> = {}) {
  const declaration = { type: "Declaration", kind: "Class", entity: x(name) } as const
  const label = {
    type: "AnnotationAssertion",
    property: rdfs("label"),
    subject: x(name),
    value: { value: user.id },
  } as const
  return open.commit(
    { added: [declaration, label], removed: [] },
    { ...note(user, `Create ${name}`), ...more },
  )
}

/** All that people can see of an ontology and a draft with an old base, and what becomes of it when they reach far back. */
async function seenIn(start: Awaited<ReturnType<typeof newTeamStore>>["start"]) {
  const server = start()
  const [shared, draft] = [await server.shared(), await server.draft("mia")]
  const texts = async () => [await sourceOf(shared), await sourceOf(draft)]
  const axioms = (nodes: ReadonlySet<number>) =>
    [...nodes].map(node => JSON.stringify(shared.ontology.table.read(node))).sort()
  const seen: unknown[] = [await texts(), axioms(draft.base!.mine), axioms(draft.base!.theirs)]
  seen.push([...shared.history.latestFirst()].map(({ set, undone }) => [set.label, undone.size]))
  const take = async (type: "undo" | "redo", find: () => HistoryEntry) => {
    const entry = find()
    const later = await shared.changesSince(type, entry)
    const { done, skipped } = await shared.step(type, entry, await shared.contentOf(entry), {
      user: olga,
      later,
    })
    seen.push([done.length, skipped.map(({ reason }) => reason), await texts()])
  }
  const request = () => shared.history.publications[0]!
  await take("undo", request)
  await restore(draft, request(), mia)
  await take("undo", () => [...shared.history.latestFirst()].at(-1)!)
  await take("redo", () => shared.history.nextRedos(9).at(-1)!)
  await server.close()
  const again = start()
  seen.push([await sourceOf(await again.shared()), await sourceOf(await again.draft("mia"))])
  await again.close()
  return seen
}

test("whenever a kill comes while a log is packed, nobody loses anything", async () => {
  const { kept } = logLength
  const { folder, start } = await newTeamStore("x.ttl", "@prefix : <http://x#> .\n")
  const copies = await temporaryFolder()
  const handle = await open(join(folder, "content"))
  const prototype = Object.getPrototypeOf(handle)
  await handle.close()
  for (const name of ["write", "writev", "truncate", "sync", "datasync"]) {
    const work = prototype[name]
    vi.spyOn(prototype, name).mockImplementation(function (this: unknown, ...args: unknown[]) {
      onDisk()
      return work.apply(this, args)
    })
  }
  onTestFinished(() => {
    logLength.kept = kept
    vi.restoreAllMocks()
  })
  const sizes = (at: string) =>
    new Map(
      readdirSync(at, { recursive: true, encoding: "utf8" }).map(name => [
        name,
        statSync(join(at, name)).size,
      ]),
    )
  const goBackTo = (copy: string) => {
    rmSync(folder, { recursive: true })
    cpSync(copy, folder, { recursive: true })
  }

  const first = start()
  await edit(await first.shared(), olga, "First")
  await edit(await first.draft("mia"), mia, "Requested")
  const upTo = (await first.draft("mia")).updatedAt
  const request = { author: mia, label: "Request", isByAuthor: false, upTo, request: "one" }
  await publish(await first.copy("mia", upTo), new Map(), request)
  await edit(await first.draft("mia"), mia, "Own")
  for (let number = 0; number < 9; number++) await edit(await first.shared(), olga, `Class${number}`)
  await first.close()

  for (const round of [1, 2]) {
    logLength.kept = 1000
    const saving = start()
    await (await saving.shared()).save()
    await saving.close()
    const before = join(copies, `${round}`)
    cpSync(folder, before, { recursive: true })
    const expected = await seenIn(start)
    goBackTo(before)

    const states: string[] = []
    let known = sizes(folder)
    const server = start()
    const shared = await server.shared()
    await server.draft("mia")
    onDisk = () => {
      const copy = join(copies, `${round}-${states.length}`)
      cpSync(folder, copy, { recursive: true })
      states.push(copy)
      const now = sizes(copy)
      for (const [name, size] of now) {
        const former = known.get(name) ?? 0
        if (size <= former || !name.includes("changes")) continue
        const half = `${copy}-half`
        cpSync(copy, half, { recursive: true })
        truncateSync(join(half, name), Math.floor((former + size) / 2))
        states.push(half)
      }
      known = now
    }
    logLength.kept = 2
    await shared.save()
    await server.close()
    onDisk()
    onDisk = () => {}
    logLength.kept = 1000
    const after = states.at(-1)!
    expect(readFileSync(join(after, "changes.log"), "utf8")).toMatch(/^.{8}{"type":"packed"/)
    expect(states.length).toBeGreaterThan(10)
    for (const state of states) {
      goBackTo(state)
      expect([state, ...(await seenIn(start))]).toEqual([state, ...expected])
    }
    goBackTo(after)
    const next = start()
    for (let number = 0; number < 9; number++) await edit(await next.shared(), olga, `More${number}`)
    await next.close()
  }
})

test("a log is packed once the disk has room for that and for edits", async () => {
  const { kept } = logLength
  onTestFinished(() => {
    logLength.kept = kept
    vi.restoreAllMocks()
  })
  logLength.kept = 1
  const told = vi.spyOn(console, "error").mockImplementation(() => {})
  const { folder, start } = await newTeamStore("x.ttl", "@prefix : <http://x#> .\n")
  const server = start()
  const shared = await server.shared()
  const isPacked = []
  for (isDiskFull of [true, false]) {
    for (let number = 0; number < 5; number++) await edit(shared, olga, `${isDiskFull}${number}`)
    await shared.save()
    // Waits until the log is packed.
    await shared.save()
    isPacked.push(readFileSync(join(folder, "changes.log"), "utf8").slice(8).startsWith('{"type":"packed"'))
  }
  expect(isPacked).toEqual([false, true])
  expect(told).toHaveBeenCalled()
  await server.close()
})

test.each<readonly [string, steps: number, damaged: string, harm: (log: string) => void]>([
  ["somebody deletes the log", 0, "", log => rmSync(log)],
  ["the first line is damaged", 11, "", log => overwrite(log, 0)],
  ["packed lines are damaged", 2, "10 old entries", log => overwrite(log, 100)],
  [
    "the line behind them is damaged",
    11,
    "",
    log => overwrite(log, readFileSync(log).indexOf('"continues"')),
  ],
  [
    "what is known of them is damaged",
    11,
    "",
    log => overwrite(log, readFileSync(log).lastIndexOf('"knownLength"') + 100),
  ],
  [
    "all is damaged that tells where packed lines are",
    1,
    "old entries",
    log => {
      for (const find of ["indexOf", "lastIndexOf"] as const)
        overwrite(log, readFileSync(log)[find]('"continues"'))
    },
  ],
])("when %s, nothing but history is lost: %i steps are left", async (_, steps, damaged, harm) => {
  const { kept } = logLength
  onTestFinished(() => {
    logLength.kept = kept
  })
  const { folder, start } = await newTeamStore("x.ttl", "@prefix : <http://x#> .\n")
  const log = join(folder, "changes.log")
  const first = start()
  const shared = await first.shared()
  // The log has to know it, and that is too long to stand there as it is.
  const publishes = { author: "eve", upTo: "", labels: ["x".repeat(30_000)] }
  await edit(shared, olga, "First", { publishes })
  await edit(await first.draft("mia"), mia, "Own")
  for (let number = 0; number < 10; number++) await edit(shared, olga, `Class${number}`)
  logLength.kept = 1
  await shared.save()
  await first.close()
  harm(log)
  const classes = (open: OpenOntology) => new Set([...open.ontology.entities("Class")].map(localName))
  const expected = new Set(["First", ...Array.from({ length: 10 }, (_, number) => `Class${number}`)])
  const told = new Set<string>()
  for (let number = 0; number < 4; number++) {
    const server = start()
    const shared = await server.shared()
    expect(classes(shared)).toEqual(expected)
    expect(classes(await server.draft("mia"))).toContain("Own")
    expect([...shared.history.latestFirst()]).toHaveLength(steps + number)
    expect(shared.damage).toBeUndefined()
    for (const text of shared.warnings) told.add(text)
    await edit(shared, olga, `Later${number}`)
    expected.add(`Later${number}`)
    await shared.save()
    await server.close()
  }
  const text = expect.stringContaining(`${damaged} of the history are damaged`)
  expect([...told]).toEqual(damaged === "" ? [] : [text])
})

function overwrite(path: string, place: number): void {
  const bytes = readFileSync(path)
  bytes.fill("#", place, place + 5)
  writeFileSync(path, bytes)
}
