/*
 * Plays the part of the page between the fake model and a test server: it sends each tool call to
 * the server and hands the result back, until a proposal comes. The test then looks at the checks
 * that the server has made of it, once for each format.
 */
import { expect, test } from "vitest"
import { serverWith } from "../../ontology-server/testServer.ts"
import type { ProposalGroup } from "../../protocol/routes/assistant.ts"
import type { ToolResult } from "./conversation.ts"
import { reply } from "./reply.ts"

const root = "/api/v1/code-assistant"
const food = `Prefix(:=<http://x.org/#>)
Ontology(<http://x.org/>
Declaration(Class(:Food)) Declaration(Class(:Pizza))
SubClassOf(:Pizza :Food)
)`

/** Lets the fake model ask the server until it proposes something, while the source view shows a format. */
async function ask(question: string, format: string) {
  const server = await serverWith(food)
  await server.read("/api/ontology/{pid}/content", { format })
  const request = { projectId: server.pid, actionType: "local-edit" }
  const { sessionId } = (await server.ask("POST", `${root}/sessions`, request)).body
  const results: ToolResult[] = []
  for (;;) {
    const said = reply({ question, results })
    // False for a refusal, undefined for an answer in words. Both end the loop with an error,
    // since nothing was proposed.
    const call = "text" in said && said.calls?.[0]
    if (!call) throw new Error(JSON.stringify(said))
    const { name, arguments: body } = call
    const isProposal = name.startsWith("propose")
    const path = isProposal ? "propose" : `tools/${name}`
    // A rename comes as bare arguments, but the server takes groups of changes, so it is wrapped
    // first.
    const sent =
      name === "propose_rename" ? { groups: [{ operation: { type: "rename_identifier", ...body } }] } : body
    const answer = await server.ask("POST", `${root}/sessions/${sessionId}/${path}`, sent)
    if (isProposal) return answer.body.groups as readonly ProposalGroup[]
    // One more result moves the script to its next step.
    results.push({ result: answer.body.result })
  }
}

test.each(["turtle", "rdfxml", "owlxml", "manchester", "functional"])(
  "what the fake model proposes in %s can be applied",
  async format => {
    // Keeps the failed checks of each group, so `[[], []]` means two groups without a failure.
    const passes = (groups: readonly ProposalGroup[]) =>
      groups.map(({ validation: { checks } }) => checks.filter(({ passed }) => !passed))
    expect(passes(await ask("Please add class Calzone under Pizza.", format))).toEqual([[]])
    expect(passes(await ask("two changes", format))).toEqual([[], []])
    expect(passes(await ask("rename Pizza to Pie", format))).toEqual([[]])
  },
)
