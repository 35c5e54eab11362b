/*
 * Checks the order in which an import queue starts readings and what its records say after
 * failures, edits and restarts. Each test holds readings open through promises that it settles
 * itself, so it decides when a place becomes free. A restart is played by a new queue that
 * restores the same folders: the two queues share nothing but the import.json files there.
 * Readings begin only after some disk access, so tests poll for a state before they go on.
 */
import { mkdir, rm, truncate, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { SyntaxFault } from "../owl/SyntaxFault.ts"
import type { StoredFile } from "../projects/StoredFile.ts"
import { temporaryFolder } from "../testServer.ts"
import { ImportQueue, type OntologyFigures } from "./ImportQueue.ts"

/**
 * Numbers and an empty list come back from JSON unchanged, so the same object can be compared with
 * what a restarted queue has read from disk.
 */
const figures: OntologyFigures = {
  classCount: 1,
  objectPropertyCount: 0,
  dataPropertyCount: 0,
  individualCount: 0,
  annotationPropertyCount: 0,
  gciCount: 0,
  hiddenGciCount: 0,
  tripleCount: 2,
  topLevelClasses: 1,
  imports: [],
}

/**
 * Makes the folders, but no content in them. The queue then takes the size as 0, so these files
 * count as short unless a test writes something larger.
 */
async function filesIn(folder: string, ...ids: string[]): Promise<StoredFile[]> {
  return Promise.all(
    ids.map(async id => {
      const own = join(folder, id)
      await mkdir(own, { recursive: true })
      return { ontologyId: id, projectId: id, fileId: id, folder: own, path: join(own, "content"), name: id }
    }),
  )
}

/** Reads nothing until it is told how the reading ends. */
function startReading(queue: ImportQueue, file: StoredFile) {
  // The reading can be settled before the queue asks for it: the promise keeps its outcome until
  // then.
  const { promise, resolve, reject } = withResolvers<string>()
  const ended = queue.run(
    file,
    () => promise,
    () => figures,
  )
  // Tests that leave a reading to its fate would otherwise cause an unhandled rejection. The
  // promise handed out still rejects for whoever awaits it.
  ended.catch(() => {})
  return { ended, succeed: () => resolve("read"), fail: reject }
}

function withResolvers<Value>() {
  // The promise runs its callback at once, so both placeholders are replaced before they are
  // returned.
  let resolve: (value: Value) => void = () => {}
  let reject: (error: unknown) => void = () => {}
  const promise = new Promise<Value>((onValue, onError) => {
    resolve = onValue
    reject = onError
  })
  // A test may reject this before the queue has called the reader, when nobody else handles it
  // yet.
  promise.catch(() => {})
  return { promise, resolve, reject }
}

test("two files are read at a time, the others in order", async () => {
  const queue = new ImportQueue()
  const files = await filesIn(await temporaryFolder(), "a", "b", "c", "d", "e")
  const readings = files.map(file => startReading(queue, file))
  await expect.poll(() => queue.waiting).toEqual(["c", "d", "e"])
  expect(queue.running).toEqual(["a", "b"])
  expect(queue.get("c")).toEqual({ state: "waiting" })
  queue.forget("c")
  await expect(readings[2]?.ended).rejects.toThrow("does not exist")
  readings[1]?.succeed()
  await readings[1]?.ended
  // The free place goes to d, since c was forgotten; a keeps its place, and the list follows the
  // order of starting.
  expect(queue.running).toEqual(["a", "d"])
  expect(queue.get("b")).toEqual({ state: "done", figures })

  // What was read before is no import, though it takes its turn.
  startReading(queue, files[1]!)
  for (const done of [readings[0], readings[3]]) {
    done?.succeed()
    await done?.ended
  }
  // Once a and d have ended, b follows e into a place, but its record still says "done", so it is
  // not listed.
  expect(queue.running).toEqual(["e"])
})

/** Begins to read these files in turn; "long…" ones are large. */
async function readInTurn(queue: ImportQueue, ...names: string[]) {
  const readings: ReturnType<typeof startReading>[] = []
  for (const file of await filesIn(await temporaryFolder(), ...names)) {
    await writeFile(file.path, "")
    // Beyond the 10,000,000 bytes up to which a file is short; truncating upwards sets the size
    // without writing that much content.
    if (file.name.startsWith("long")) await truncate(file.path, 50_000_000)
    readings.push(startReading(queue, file))
    // The next file is only handed over once this one runs or waits, else the order would depend
    // on how fast the disk answers.
    await expect.poll(() => queue.running.length + queue.waiting.length).toBe(readings.length)
  }
  return readings
}

test("a short file does not wait until long ones are read", async () => {
  const queue = new ImportQueue()
  const readings = await readInTurn(queue, "long", "longer", "longest", "short")
  // Two long ones fill both places, so the third waits. The short one still starts, as fewer than
  // two short ones are running.
  expect(queue.running).toEqual(["long", "longer", "short"])
  readings[3]!.succeed()
  await readings[3]!.ended
  expect(queue.waiting).toEqual(["longest"])
  readings[0]!.succeed()
  await readings[0]!.ended
  expect(queue.running).toEqual(["longer", "longest"])
})

test("a short file that waits begins although long ones before it take the places that become free", async () => {
  const queue = new ImportQueue()
  const readings = await readInTurn(queue, "short", "shorter", "long", "longer", "shortest")
  for (const done of readings.slice(0, 2)) {
    done.succeed()
    await done.ended
  }
  // When the first short one ends, long takes its place, which makes two running. The queue goes
  // on through those that wait: longer finds no room, but shortest does, with only one short one
  // running.
  expect([queue.running, queue.waiting]).toEqual([["long", "shortest"], ["longer"]])
})

test("a failure stays until somebody asks again; what was interrupted begins again after a restart", async () => {
  const folder = await temporaryFolder()
  const files = await filesIn(folder, "broken", "good", "half", "new")
  const [broken, good, half] = files
  const queue = new ImportQueue()
  startReading(queue, broken!).fail(new SyntaxFault("Expected a class", 3, 7))
  await expect.poll(() => queue.get("broken")?.state).toBe("failed")
  startReading(queue, good!).succeed()
  await expect.poll(() => queue.get("good")?.state).toBe("done")
  startReading(queue, half!)
  await expect.poll(() => queue.get("half")?.state).toBe("running")

  // No wait for the disk is needed: half only runs after its first record was written, and records
  // are written one after another, so the earlier ones are there too.
  const restarted = new ImportQueue()
  expect(await restarted.restore(files)).toEqual([half])
  expect(restarted.get("good")).toEqual({ state: "done", figures })
  expect(restarted.get("new")).toBeUndefined()
  const reason = "Expected a class (line 3, column 7)"
  expect(restarted.get("broken")).toEqual({ state: "failed", reason })
  // This is refused with the stored reason, without reading. Only announcing the file sets its
  // record back to "waiting", which lets the third attempt through.
  const again = startReading(restarted, broken!)
  await expect(again.ended).rejects.toThrow(reason)
  await restarted.announce(broken!)
  const third = startReading(restarted, broken!)
  third.succeed()
  expect(await third.ended).toBe("read")
})

test("a reading during which the server ended is begun once more, and then only when somebody asks", async () => {
  const folder = await temporaryFolder()
  const [large, innocent, known] = await filesIn(folder, "large", "innocent", "known")
  /** The next server after a kill, which leaves everything as the disk has it. */
  const restart = async (killed: ImportQueue) => {
    // The count of begun readings must be on disk before the next queue looks, or the restart
    // would not know of them.
    await killed.finished()
    const queue = new ImportQueue()
    return { queue, interrupted: await queue.restore([large!, innocent!, known!]) }
  }
  const first = new ImportQueue()
  startReading(first, known!).succeed()
  await expect.poll(() => first.get("known")?.state).toBe("done")
  for (const file of [large!, innocent!]) startReading(first, file)
  await expect.poll(() => first.running).toEqual(["large", "innocent"])

  const second = await restart(first)
  expect(second.interrupted).toEqual([large, innocent])
  for (const file of second.interrupted) startReading(second.queue, file)
  // Not beside each other: else nobody would know which one is to blame.
  await expect.poll(() => [second.queue.running, second.queue.waiting]).toEqual([["large"], ["innocent"]])

  // Only large had begun again, so its count went from 1 to 2, the limit, while innocent stayed at
  // 1 and may be tried once more.
  const third = await restart(second.queue)
  expect(third.interrupted).toEqual([innocent])
  const reason = expect.stringContaining("ended twice")
  expect(third.queue.get("large")).toEqual({ state: "failed", reason })
  // What could be read before is given up, too.
  startReading(third.queue, known!)
  await expect.poll(async () => (await restart(third.queue)).queue.get("known")?.state).toBe("done")
  const fourth = await restart(third.queue)
  const again = startReading(fourth.queue, known!)
  // The second unended reading brings the count to 2, which outweighs the "done" stored beside it.
  await expect.poll(async () => (await restart(fourth.queue)).queue.get("known")?.state).toBe("failed")

  // A reading that ends removes the count, so known no longer holds up others that have one.
  again.succeed()
  await again.ended

  // Somebody tries again, and the server ends once more.
  await fourth.queue.announce(large!)
  // Announcing has put the count back to 1, not 0, so a single further end of the server gives the
  // file up again.
  startReading(fourth.queue, large!)
  await expect.poll(() => fourth.queue.running).toEqual(["large"])
  const fifth = await restart(fourth.queue)
  expect(fifth.queue.get("large")).toEqual({ state: "failed", reason })
  await fifth.queue.announce(large!)
  const last = startReading(fifth.queue, large!)
  last.succeed()
  await last.ended
  expect((await restart(fifth.queue)).queue.get("large")).toEqual({ state: "done", figures })
})

test("a file that could be read before has not failed for good when it cannot be read once", async () => {
  const files = await filesIn(await temporaryFolder(), "a")
  const queue = new ImportQueue()
  const read = async (how: (reading: ReturnType<typeof startReading>) => void) => {
    const reading = startReading(queue, files[0]!)
    how(reading)
    return reading.ended.catch(({ message }) => message)
  }
  await read(({ succeed }) => succeed())
  // The caller is told of the failure, but the record stays at "done"; with "failed" there, the
  // next reading would be refused at once.
  expect(await read(({ fail }) => fail(new SyntaxFault("Too many open files", 1, 1)))).toContain("Too many")
  expect(queue.get("a")).toEqual({ state: "done", figures })
  expect(await read(({ succeed }) => succeed())).toBe("read")
})

test("what an edit changes is known before the disk has it", async () => {
  const queue = new ImportQueue()
  const [file] = await filesIn(await temporaryFolder(), "a")
  // Not awaited yet: the record changes before the first write begins, which the next line relies
  // on.
  const stored = queue.note(file!, { ...figures, ontologyIri: "http://x.org/a" })
  expect(queue.get("a")).toMatchObject({ state: "done", figures: { ontologyIri: "http://x.org/a" } })
  await stored
})

test("a server that stops begins no further reading; the next start does", async () => {
  const files = await filesIn(await temporaryFolder(), "a", "b", "c")
  const queue = new ImportQueue()
  const [first, , waiting] = files.map(file => startReading(queue, file))
  await expect.poll(() => queue.waiting).toEqual(["c"])
  queue.stop()
  first!.succeed()
  await first!.ended
  await expect(waiting!.ended).rejects.toThrow("stopping")
  await queue.finished()
  const next = new ImportQueue()
  expect(await next.restore(files)).toEqual([files[1], files[2]])
  // That the server ended is no fault of theirs.
  for (const file of files.slice(1)) startReading(next, file)
  // Stopping put the count of b back to 0, and c had never begun. With a count of 1 each, they
  // would have to run one after the other.
  await expect.poll(() => next.running).toEqual(["b", "c"])
})

test("a record that cannot be stored or is damaged keeps nobody from reading the ontology", async () => {
  const [file, damaged] = await filesIn(await temporaryFolder(), "a", "b")
  await writeFile(join(damaged!.folder, "import.json"), '{"state":"do')
  await rm(file!.folder, { recursive: true })
  const queue = new ImportQueue()
  // Without a folder there is no record, so a is not taken for interrupted; a record that cannot
  // be parsed counts as unfinished.
  expect(await queue.restore([file!, damaged!])).toEqual([damaged])
  const reading = startReading(queue, file!)
  reading.succeed()
  expect(await reading.ended).toBe("read")
  expect(queue.get("a")).toEqual({ state: "done", figures })
})
