/*
 * Times the requests of a code assistant against a server with a large ontology. Sessions are
 * opened as needed, statements or axioms are read through them, and some rounds send an edit built
 * from the text and range just read.
 */
import type { Measurement } from "../bench.ts"
import { classIri, withLargeServer } from "../serveLargeOntology.ts"

const root = "/api/v1/code-assistant"

/** What a language model asks for while the source view shows the text: medians, from request to answer. */
export function measure(): Promise<Measurement[]> {
  return withLargeServer(async ({ pid, ask, median }) => {
    await ask(`/api/ontology/${pid}/content-page?format=turtle&lineCount=1`)
    const begin = async () => {
      const budgets = { tokenBudget: 50_000, retrievalAttempts: 30 }
      const { sessionId } = await ask(`${root}/sessions`, {
        projectId: pid,
        actionType: "local-edit",
        ...budgets,
      })
      return `${root}/sessions/${sessionId}`
    }
    const read = async (session: string, type: string, value: string, kind = "definitions") => {
      const { result } = await ask(`${session}/tools/read_context`, {
        targets: [{ type, value }],
        kind,
      })
      return result.items[0]
    }
    const propose = (
      session: string,
      startLine: number,
      lineCount: number,
      originalText: string,
      newText: string,
    ) =>
      ask(`${session}/propose`, {
        groups: [
          { edits: [{ targetPath: "turtle", range: { startLine, lineCount }, originalText, newText }] },
        ],
      })
    // Nothing has been read through a session before this, and the time includes opening one.
    const first = performance.now()
    await read(await begin(), "statement", classIri(1))
    const firstStatement = {
      name: "the first statement of a text",
      value: performance.now() - first,
      unit: "ms",
    }
    // Shared by all medians below. A new session begins at rounds 0, 25, 50 and so on; with one
    // read a round, 25 rounds stay below the 30 retrieval attempts.
    let session = ""
    // Each round has budgets of its own.
    const each = async (round: number) => {
      if (round % 25 === 0) session = await begin()
      return session
    }
    // Each `await` ends before the next begins, so the medians never compete for the server.
    return [
      firstStatement,
      await median("a statement", "under 20 ms", async round =>
        read(await each(round), "statement", classIri(round * 800)),
      ),
      await median("axioms of a class", "under 20 ms", async round =>
        read(await each(round), "identifier", classIri(round * 800)),
      ),
      await median("uses of a class", "under 20 ms", async round =>
        read(await each(round), "identifier", classIri(round * 800), "references"),
      ),
      await median("a statement, and a proposal for its label checked", "under 70 ms", async round => {
        const current = await each(round)
        const { text, range } = await read(current, "statement", classIri(round * 800))
        const lines: string[] = text.split("\n")
        const line = lines.findIndex(each => each.includes("rdfs:label"))
        const old = lines[line]!
        await propose(
          current,
          Number(range.split("-")[0]) + line,
          1,
          old,
          old.replace(/"[^"]*"/, `"New ${round}"`),
        )
      }),
      await median("a new class, consistency included", "", async round => {
        const current = await each(round)
        const { range } = await read(current, "statement", classIri(round * 800))
        const [start, count] = range.split("-").map(Number)
        const added = `<${classIri(900_000 + round)}> a owl:Class ; rdfs:subClassOf <${classIri(round)}> .`
        await propose(current, start + count, 0, "", added)
      }),
    ]
  })
}
