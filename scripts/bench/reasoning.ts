/*
 * Times classification and queries on generated ontologies and gives back each figure with its
 * aim, where possible beside one from Konclude. The parts run strictly one after another, so none
 * competes with the next for processor or memory, and each receives an ontology that has already
 * been parsed. Most times go through median, whose callback prepares untimed and returns the work
 * that is then timed. Engines hold resources of their own, so each part closes those it has made
 * before it reports.
 */
import { spawn } from "node:child_process"
import { mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { monitorEventLoopDelay } from "node:perf_hooks"
import { text } from "node:stream/consumers"
import { type Axiom, type ClassExpression, isLogicalAxiom } from "../../ontology-server/owl/axioms.ts"
import { Ontology } from "../../ontology-server/owl/Ontology.ts"
import { parseOntology } from "../../ontology-server/owl/parseOntology.ts"
import { writeOntology } from "../../ontology-server/owl/writeOntology.ts"
import { EngineRoom } from "../../ontology-server/reasoning/EngineRoom.ts"
import { Konclude } from "../../ontology-server/reasoning/konclude/Konclude.ts"
import { OwnEngine } from "../../ontology-server/reasoning/OwnEngine.ts"
import { ReasonedOntology } from "../../ontology-server/reasoning/ReasonedOntology.ts"
import type { Measurement } from "../bench.ts"
import {
  anatomyOntology,
  diseaseOntology,
  largeOntologyFile,
  processOntology,
  relationOntology,
  villageOntology,
} from "../largeOntology.ts"

/** How long conclusions take, parsing aside, beside Konclude where that is installed. */
export async function measure(): Promise<Measurement[]> {
  // Each await finishes before the next argument is parsed. Parts that return an empty list, for
  // want of Konclude, simply add nothing here.
  return [
    ...(await measureOne(
      "84,000 classes",
      parseOntology(await readFile(await largeOntologyFile())).ontology,
    )),
    ...(await measureOne("45,000 processes", parseOntology([...processOntology()].join("")).ontology)),
    await measureGrowth(50_000, 200_000),
    ...(await measureComplete(
      "relations, with chains and rules",
      parseOntology([...relationOntology()].join("")).ontology,
    )),
    ...(await measureComplete("a village", parseOntology([...villageOntology()].join("")).ontology)),
    ...(await measureHard(parseOntology([...anatomyOntology(2000)].join("")).ontology)),
  ]
}

/** How much longer a larger ontology takes, where one class stands in thousands of definitions. */
async function measureGrowth(few: number, many: number): Promise<Measurement> {
  const [ofFew, ofMany] = await Promise.all(
    [few, many].map(async classes => parseOntology([...diseaseOntology(classes)].join("")).ontology),
  )
  const engine = new OwnEngine()
  // An empty classification comes before each timed one, so that no run directly follows a run on
  // the same ontology.
  const timeFor = (ontology: Ontology) =>
    median(3, async () => {
      await engine.classify([])
      return () => engine.classify([ontology])
    })
  // With 50,000 and 200,000 classes the aim reads "about 4 times", which is growth in proportion
  // to size.
  const measurement = {
    name: `classifying ${many} diseases`,
    value: await timeFor(ofMany!),
    unit: "ms",
    baseline: { name: `${few} diseases`, value: await timeFor(ofFew!) },
    aim: `about ${many / few} times`,
  }
  engine.close()
  return measurement
}

/** How long it takes until nothing is missing, where axioms lie outside our engine's fragment. */
async function measureComplete(name: string, ontology: Ontology): Promise<Measurement[]> {
  const konclude = Konclude.find()
  if (!konclude) return []
  // Konclude is timed on the logical axioms alone; annotations and declarations would not change
  // what follows.
  const axioms = [...ontology.axioms()].filter(isLogicalAxiom)
  const alone = await median(3, async () => () => konclude.propose(axioms))
  // Shared by all three rounds: one shortfall with a reason other than "ignored" makes it false
  // for good, and the name of the measurement then says so.
  let isComplete = true
  const complete = await median(3, async () => {
    // Room, mind and reasoned ontology are new in each round, so that a round does not profit from
    // the conclusions of the one before.
    const engines = new EngineRoom(() => new OwnEngine())
    const mind = {}
    // Lends an engine for an empty classification, so that making the first one falls outside the
    // timed work.
    await engines.lend(mind, undefined, engine => engine.classify([]))
    const open = { ontology, imports: [], missingImports: [] }
    const reasoned = new ReasonedOntology(open, { engines, konclude }, mind)
    return async () => {
      const { shortfalls } = await reasoned.reason("HERMIT", new AbortController().signal)
      isComplete &&= shortfalls.every(({ reason }) => reason === "ignored")
      engines.close()
    }
  })
  return [
    {
      name: `all about ${name}${isComplete ? "" : ", which was not complete"}`,
      value: complete,
      unit: "ms",
      baseline: { name: "Konclude", value: alone },
      aim: "at most twice Konclude",
    },
  ]
}

/** How long the complete answer takes, or what can be had of it, where it would take an hour and all memory. */
async function measureHard(ontology: Ontology): Promise<Measurement[]> {
  // Unlike measureComplete, this goes on where Konclude is not found, since the figures have no
  // baseline that would need it.
  const konclude = Konclude.find()
  const engines = new EngineRoom(() => new OwnEngine())
  const reasoned = new ReasonedOntology(
    { ontology, imports: [], missingImports: [] },
    { engines, konclude },
    {},
  )
  const { signal } = new AbortController()
  let most = 0
  // The sum starts at this process and takes in its descendants, because a reasoner in a process
  // of its own would not show up in our own memory figure.
  const watch = setInterval(async () => {
    most = Math.max(most, await memoryOfAll(process.pid))
  }, 200)
  const timed = async (work: Promise<unknown>) => {
    const start = performance.now()
    await work
    return performance.now() - start
  }
  // The three requests go to the same reasoned ontology in this order, so the later figures may
  // profit from what the earlier ones left behind. They are not cold starts.
  const quick = await timed(reasoned.reason("ELK", signal))
  const complete = await timed(reasoned.reason("HERMIT", signal))
  // The first class serves as operand, so the query asks for whatever lies outside it.
  const [operand = ""] = ontology.entities("Class")
  const asked = await timed(reasoned.place({ type: "ObjectComplementOf", operand }, signal))
  clearInterval(watch)
  engines.close()
  return [
    { name: "an anatomy with ELK", value: quick, unit: "ms", aim: "within seconds" },
    { name: "the same with HermiT", value: complete, unit: "ms", aim: "under 120 000 ms" },
    { name: "a DL query with not there", value: asked, unit: "ms", aim: "under 30 000 ms" },
    {
      name: "most memory, Konclude included",
      value: most,
      unit: "MB",
      aim: "at most a quarter of all, and 1000 MB",
    },
  ]
}

/** Megabytes of a process and those that it has started; 0 where the system does not tell. */
async function memoryOfAll(pid: number): Promise<number> {
  try {
    const status = await readFile(`/proc/${pid}/status`, "utf8")
    // Linux lists children per thread, so each task has to be read. A thread that ends in between
    // counts as having none.
    const tasks = await readdir(`/proc/${pid}/task`)
    const children = await Promise.all(
      tasks.map(task => readFile(`/proc/${pid}/task/${task}/children`, "utf8").catch(() => "")),
    )
    // Lists such as "12 15 " and "" join into one text with surplus blanks; filter drops the empty
    // pieces, leaving 12 and 15 for the recursion.
    const sizes = await Promise.all(
      children.join(" ").split(" ").filter(Boolean).map(Number).map(memoryOfAll),
    )
    // VmRSS is given in kB: 204800 becomes 200 MB. A status without that line adds 0 for the
    // process itself.
    return sizes.reduce((sum, size) => sum + size, Number(/^VmRSS:\s*(\d+)/m.exec(status)?.[1] ?? 0) / 1024)
  } catch {
    // A process that ends while it is being read lands here too, and does not spoil the sum of its
    // parent.
    return 0
  }
}

/**
 * Picks classes and properties by fixed index, so the ontology needs at least 24,001 classes and
 * three object properties. Konclude runs first, before memory is watched and our engine exists.
 */
async function measureOne(name: string, ontology: Ontology): Promise<Measurement[]> {
  const konclude = await measureKonclude(ontology)
  const classes = [...ontology.entities("Class")]
  const properties = [...ontology.entities("ObjectProperty")]
  const memoryBefore = process.memoryUsage().rss
  let memory = 0
  // Keeps the largest growth over the level before the engine was made, looking every 50 ms.
  const watch = setInterval(() => {
    memory = Math.max(memory, process.memoryUsage().rss - memoryBefore)
  }, 50)
  const delay = monitorEventLoopDelay({ resolution: 5 })

  const engine = new OwnEngine()
  // Its thread is there before somebody asks.
  await engine.classify([])
  const classified = await median(3, async () => {
    await engine.classify([])
    return () => engine.classify([ontology])
  })
  // By now this process has cleared up after the parser.
  delay.enable()
  // One more classification, now with the delay monitor on, so that the longest pause covers it.
  // It also leaves the unedited ontology as the starting point for the edits.
  await engine.classify([])
  await engine.classify([ontology])
  // Rounds go in pairs: 2 and 3 both have place 1, so one puts class 21,000 under class 101 and
  // the next takes that away. Round 8 adds without a partner, and its axiom stays for the queries
  // below. The edit is part of the preparation; the clock sees the classification alone.
  const edited = await median(9, async round => {
    const place = round >> 1
    const edit: Axiom = {
      type: "SubClassOf",
      subClass: classes[20_000 + place * 1000]!,
      superClass: classes[100 + place]!,
    }
    if (round % 2 === 0) ontology.add(edit)
    else ontology.remove(edit)
    return () => engine.classify([ontology])
  })
  // Each round asks something else, so that no answer can be reused: round 4 takes class 4,
  // property 1 and filler 2,500.
  const asked = await median(21, async round => {
    const filler = classes[500 * (round + 1)]!
    const some: ClassExpression = { type: "ObjectSomeValuesFrom", property: properties[round % 3]!, filler }
    return () => engine.query({ type: "ObjectIntersectionOf", operands: [classes[round]!, some] })
  })
  const excluded = await median(
    9,
    async round => () => engine.query({ type: "ObjectComplementOf", operand: classes[700 * (round + 1)]! }),
  )
  delay.disable()
  clearInterval(watch)
  engine.close()
  // delay.max is in nanoseconds, so 42,000,000 becomes 42 ms. Memory is in bytes, of which 2 ** 20
  // make one MB.
  return [
    {
      name: `classifying ${name}`,
      value: classified,
      unit: "ms",
      ...(konclude !== undefined && { baseline: { name: "Konclude", value: konclude } }),
      aim: "less than Konclude",
    },
    { name: "again after an edit", value: edited, unit: "ms", aim: "under 1000 ms" },
    { name: "a DL query", value: asked, unit: "ms", aim: "under 100 ms" },
    { name: "a DL query with not", value: excluded, unit: "ms", aim: "under 1000 ms" },
    { name: "longest pause for everybody else", value: delay.max / 1e6, unit: "ms", aim: "at most 50 ms" },
    { name: "memory on top", value: memory / 2 ** 20, unit: "MB", aim: "under 1000 MB" },
  ]
}

/** The middle one of some times. What comes before the work itself does not count. */
async function median(
  rounds: number,
  prepare: (round: number) => Promise<() => Promise<unknown>>,
): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < rounds; round++) {
    const work = await prepare(round)
    const start = performance.now()
    await work()
    times.push(performance.now() - start)
  }
  // Sorted, three rounds give index 1 and 21 give index 10, so a single slow run does not count.
  // There must be at least one round, or there is no time to return.
  return times.sort((one, other) => one - other)[rounds >> 1]!
}

/** What Konclude says that it needs from the parsed file to the class hierarchy; undefined where it is not installed. */
async function measureKonclude(ontology: Ontology): Promise<number | undefined> {
  const folder = await mkdtemp(join(tmpdir(), "kelvarin-reasoning-"))
  try {
    // Declarations and logical axioms go into a copy, which keeps annotations out of the file that
    // Konclude reads.
    const logical = new Ontology(undefined, ontology.size)
    for (const axiom of ontology.axioms())
      if (axiom.type === "Declaration" || isLogicalAxiom(axiom)) logical.add(axiom)
    const file = join(folder, "ontology.ofn")
    await writeFile(file, await writeOntology(logical, "functional"))
    const konclude = spawn("Konclude", [
      "classification",
      "-w",
      "8",
      "-i",
      file,
      "-o",
      join(folder, "classes.owx"),
    ])
    // A command that cannot be started emits "error", which would be thrown if nobody listened.
    // The race then settles on undefined.
    const missing = new Promise<undefined>(resolve => konclude.once("error", () => resolve(undefined)))
    const output = await Promise.race([text(konclude.stdout), missing])
    // Adds up the phases that Konclude reports, so its start and its parsing stay out: 1200, 300
    // and 2500 ms make 4000. Without such a line the result is undefined, and measureOne leaves
    // the baseline away.
    const times = [
      ...(output ?? "").matchAll(/Finished (?:preprocessing|precomputing|class classification) in (\d+) ms/g),
    ]
    return times.length === 0 ? undefined : times.reduce((sum, [, time]) => sum + Number(time), 0)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
