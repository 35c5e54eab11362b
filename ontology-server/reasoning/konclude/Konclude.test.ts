/*
 * Tests how questions are put to Konclude and how its process is handled. Tests of its conclusions
 * run the installed program and are skipped where there is none. The others write small scripts
 * that stand in for it: they hang, take a lot of memory or give a fixed answer, so that time
 * limits, cancelling, cleaning up and retrying can be seen without the reasoner.
 */
import { spawn } from "node:child_process"
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import type { ClassExpression, OwlAxiom } from "../../owl/axioms.ts"
import { axiomsIn } from "../../testAxioms.ts"
import { temporaryFolder } from "../../testServer.ts"
import { Inquiry } from "./Inquiry.ts"
import { Konclude, type KoncludeOptions } from "./Konclude.ts"

const konclude = Konclude.find()

/**
 * Some conclusions need several steps: :ann has a son, hence a child, hence is a :Parent, and as
 * :Mother or :Father she is a :Person either way. As :marriedTo is functional, :bob and :robert
 * are the same.
 */
const family = axiomsIn(`
  SubObjectPropertyOf(:hasSon :hasChild) InverseObjectProperties(:hasChild :hasParent)
  SubDataPropertyOf(:nickname :name) DataPropertyDomain(:name :Person) DataPropertyRange(:age xsd:integer)
  ObjectPropertyDomain(:hasChild :Parent) ObjectPropertyRange(:hasSon :Man)
  EquivalentClasses(:Parent ObjectSomeValuesFrom(:hasChild owl:Thing))
  SubClassOf(:Parent ObjectUnionOf(:Mother :Father)) SubClassOf(:Mother :Person) SubClassOf(:Father :Person)
  DisjointClasses(:Man :Woman) SubClassOf(:Mother :Woman)
  FunctionalObjectProperty(:marriedTo)
  ObjectPropertyAssertion(:marriedTo :ann :bob) ObjectPropertyAssertion(:marriedTo :ann :robert)
  ObjectPropertyAssertion(:hasSon :ann :tom) ClassAssertion(:Woman :eve)`)

/**
 * The assertion holds because the tests that call this are skipped when no program was found.
 */
const askAbout = (axioms: readonly OwlAxiom[], options: KoncludeOptions = {}) =>
  new Inquiry(axioms, konclude!, options)

test.skipIf(!konclude)("tells what follows, for every kind of statement", async () => {
  const cases: readonly [string, boolean][] = [
    ["SubClassOf(:Parent :Person)", true],
    ["SubClassOf(:Person :Parent)", false],
    ["EquivalentClasses(:Parent ObjectSomeValuesFrom(ObjectInverseOf(:hasParent) owl:Thing))", true],
    ["DisjointClasses(:Man :Mother)", true],
    ["DisjointClasses(:Man :Father)", false],
    ["ClassAssertion(:Person :ann)", true],
    ["ClassAssertion(:Person :eve)", false],
    ["SameIndividual(:bob :robert)", true],
    ["SameIndividual(:bob :tom)", false],
    ["DifferentIndividuals(:tom :eve)", true],
    ["DifferentIndividuals(:tom :bob)", false],
    ["ObjectPropertyAssertion(:hasParent :tom :ann)", true],
    ["SubObjectPropertyOf(:hasSon :hasChild)", true],
    ["SubObjectPropertyOf(:hasChild :hasSon)", false],
    ["InverseObjectProperties(:hasParent :hasChild)", true],
    ["InverseObjectProperties(:hasParent :hasSon)", false],
    ["EquivalentObjectProperties(:hasChild :hasSon)", false],
    ["DisjointObjectProperties(:hasChild :hasSon)", false],
    ["ObjectPropertyDomain(:hasSon :Parent)", true],
    ["ObjectPropertyRange(:hasParent :Parent)", true],
    ["ObjectPropertyRange(:hasChild :Man)", false],
    ["SubDataPropertyOf(:nickname :name)", true],
    ["SubDataPropertyOf(:name :nickname)", false],
    ["EquivalentDataProperties(:name :nickname)", false],
    ["DisjointDataProperties(:name :nickname)", false],
    ["DataPropertyDomain(:nickname :Person)", true],
    ["DataPropertyRange(:age xsd:integer)", true],
    ["DataPropertyRange(:age xsd:string)", false],
  ]
  // Each text holds one axiom, so a statement has the same index as its case.
  const statements = cases.flatMap(([text]) => axiomsIn(text))
  // All are asked in one inquiry, which also tests that groups with mixed answers are halved
  // correctly.
  const found = await askAbout(family).whichFollow(statements)
  expect(cases.map(([text], index) => [text, found.has(statements[index]!)])).toEqual(cases)
})

test.skipIf(!konclude).each([
  [
    "at most one",
    `SubClassOf(ObjectMaxCardinality(1 :r :C) ObjectIntersectionOf(:A ObjectUnionOf(:B :D)))
     SubClassOf(ObjectIntersectionOf(:C :D ObjectSomeValuesFrom(:r :D)) ObjectAllValuesFrom(:s ObjectAllValuesFrom(:r :C)))`,
    "SubClassOf(owl:Thing :A)",
  ],
  [
    "not at most one",
    `SubClassOf(:A ObjectComplementOf(ObjectMaxCardinality(1 :r :B))) SubClassOf(:A ObjectAllValuesFrom(:s :B))
     EquivalentClasses(:C ObjectIntersectionOf(:D ObjectAllValuesFrom(:s :A)))`,
    "SubClassOf(:A :C)",
  ],
  [
    "chains that run in circles",
    "SubObjectPropertyOf(ObjectPropertyChain(:t ObjectInverseOf(:r)) :r)",
    "SubObjectPropertyOf(:t :r)",
  ],
])("concludes nothing false from %s", async (_, axioms, statement) => {
  // False is more than "not confirmed": without an answer in time the result would be undefined,
  // and the test would fail.
  expect(await askAbout(axiomsIn(axioms)).follows(axiomsIn(statement)[0]!)).toBe(false)
})

test.skipIf(!konclude)("reads lists without members", async () => {
  const nobody: ClassExpression = { type: "ObjectOneOf", individuals: [] }
  const [impossible] = axiomsIn("SubClassOf(:A owl:Nothing)")
  // Nothing belongs to an empty enumeration, so :A can have no members. The writer has to put
  // owl:Nothing in its place for the program to read it.
  const empty: OwlAxiom = { type: "SubClassOf", subClass: "http://x#A", superClass: nobody }
  expect(await askAbout([empty]).follows(impossible!)).toBe(true)
})

test("a question that is cancelled or takes too long ends its program", async () => {
  const folder = await temporaryFolder()
  const program = join(folder, "endless")
  // The script notes its own process number, and "exec" lets the endless command keep that number.
  // As it merely waits, it uses next to no processor time.
  await writeFile(program, `#!/bin/sh\necho $$ > "${folder}/pid"\nexec tail -f /dev/null\n`, { mode: 0o700 })
  const endless = new Konclude(program)
  // The pattern asks for the line break as well, so a number that is still being written is not
  // taken.
  const started = () => expect.poll(() => readFile(join(folder, "pid"), "utf8")).toMatch(/\d\n/)
  const isRunning = async () => {
    try {
      // Signal 0 ends nothing; it throws when there is no such process.
      return process.kill(Number(await readFile(join(folder, "pid"), "utf8")), 0)
    } catch {
      return false
    }
  }
  const cancel = new AbortController()
  const question = endless.isConsistent(family, { signal: cancel.signal })
  await started()
  expect(await isRunning()).toBe(true)
  cancel.abort(new Error("Not wanted any more"))
  await expect(question).rejects.toThrow("Not wanted any more")
  // No polling is needed: the question is rejected once the shell has closed, and the shell waits
  // for its program before that.
  expect(await isRunning()).toBe(false)
  // A limit of 100 ms of processor time is not reached by waiting, so the timer ends the call
  // after four times as long, 400 ms.
  await expect(endless.isConsistent(family, { timeLimit: 100 })).rejects.toThrow("Konclude took too long.")
  expect(await isRunning()).toBe(false)
})

test("nothing stays in the temporary folder when the server is killed", async () => {
  const folder = await temporaryFolder()
  const [program, temporary] = [join(folder, "endless"), join(folder, "temporary")]
  await mkdir(temporary)
  await writeFile(program, "#!/bin/sh\nexec tail -f /dev/null\n", { mode: 0o700 })
  // The question is asked in a process of its own, since that one is to be killed.
  const ask = `import { Konclude } from ${JSON.stringify(new URL("./Konclude.ts", import.meta.url).href)}
    await new Konclude(${JSON.stringify(program)}).isConsistent([])`
  // TMPDIR moves the private folders of this process to a place where no other test leaves files.
  const server = spawn(
    process.execPath,
    ["--import", import.meta.resolve("tsx"), "--input-type=module", "-e", ask],
    { env: { ...process.env, TMPDIR: temporary }, stdio: "inherit" },
  )
  const copies = async () =>
    (await readdir(temporary, { recursive: true })).filter(name => name.endsWith(".ofn"))
  await expect.poll(copies).toHaveLength(1)
  // SIGKILL leaves no time for a "finally" block, so the folder can only go through the separate
  // shell that notices the end of its input. That takes a moment, hence the polling.
  server.kill("SIGKILL")
  await expect.poll(copies).toEqual([])
})

test.skipIf(process.platform === "win32")(
  "calls that take too much memory together are answered one after the other",
  async () => {
    const program = join(await temporaryFolder(), "greedy")
    // Filling the buffer with ones makes the system really provide the 300 MB, and using it in the
    // callback keeps it alive for the two seconds. The last argument is the path of the answer,
    // which becomes "true".
    const script = `const taken = Buffer.alloc(300e6, 1)
    setTimeout(() => require("fs").writeFileSync(process.argv.at(-1), String(taken.length > 0)), 2000)`
    await writeFile(program, `#!${process.execPath}\n${script}\n`, { mode: 0o700 })
    // Two calls take over 600 MB together and exceed the limit of 500 MB, while one alone stays
    // below it. The call that is ended starts again when it can run by itself.
    const two = new Konclude(program, 500e6)
    expect(await Promise.all([two.isConsistent(family), two.isConsistent(family)])).toEqual([true, true])
    // Here even one is too much: the first failure leads to a second try alone, and the error of
    // that one is passed on.
    await expect(new Konclude(program, 200e6).isConsistent(family)).rejects.toThrow("more memory than")
  },
)

test("a question without an answer is left out, and said to be", async () => {
  const program = join(await temporaryFolder(), "endless-with-mothers")
  // The fifth argument is the file with the question. If it speaks of an exception that involves
  // :Mother, the script hangs; otherwise the loop leaves the last argument in "output", and
  // "false" is written there. No exception can exist then, so the statement follows.
  const answer = `grep -q :exception.*Mother "$5" && exec tail -f /dev/null\nfor output; do :; done\necho false > "$output"`
  await writeFile(program, `#!/bin/sh\n${answer}\n`, { mode: 0o700 })
  const statements = axiomsIn("SubClassOf(:Parent :Person) SubClassOf(:Mother :Person)")
  const konclude = new Konclude(program)
  // Only what has no answer runs out of time.
  const ask = konclude.isConsistent.bind(konclude)
  // The exceptions come last among the axioms, so the last one tells what is asked. Both
  // statements together hit the short limit and are halved; then :Parent gets its answer and
  // :Mother again gets none.
  vi.spyOn(konclude, "isConsistent").mockImplementation((axioms, options) =>
    ask(axioms, JSON.stringify([...axioms].at(-1)).includes("Mother") ? { timeLimit: 100 } : options),
  )
  const inquiry = new Inquiry(family, konclude, {})
  expect([...(await inquiry.whichFollow(statements))]).toEqual([statements[0]])
  expect(inquiry.isCut).toBe(true)
})

test
  .skipIf(!konclude)
  .each([
    'DataPropertyAssertion(:size :tom "1.5"^^xsd:decimal)',
    'DataPropertyAssertion(:size :tom "3/2"^^owl:rational)',
    "ClassAssertion(DataSomeValuesFrom(:size xsd:decimal) :tom)",
  ])("a number need not be an integer: %s", async axiom => {
  // The same claim with two ranges: :tom has a size that is an integer, or a size of whatever
  // kind.
  const [isWhole, isAny] = ["xsd:integer", "rdfs:Literal"].map(
    range => axiomsIn(`ClassAssertion(DataSomeValuesFrom(:size ${range}) :tom)`)[0]!,
  )
  // Concluding an integer from 1.5, from 3/2 or from some decimal would be wrong.
  expect(await askAbout(axiomsIn(axiom)).follows(isWhole!)).toBe(false)
  const sized = axiomsIn('DataPropertyAssertion(:size :tom "2"^^xsd:integer)')
  // The opposite case: a size of 2 is a value, so having any value at all must follow.
  expect(await askAbout(sized).follows(isAny!)).toBe(true)
})
