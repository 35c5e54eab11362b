import { expect, test } from "vitest"
import { ReasoningJobs } from "../reasoning/ReasoningJobs.ts"
import { tellJobs } from "./tellJobs.ts"

// The second text has 80,000 characters, more than the 65,536 bytes sent along, so its last update
// carries no result.
test.each([
  ["a short answer comes along", "short", { text: "short" }],
  ["a long one is fetched by the page", "long".repeat(20_000), undefined],
])("each step of a job is told, and %s", async (_, text, result) => {
  const jobs = new ReasoningJobs()
  const told: [string, { status?: string; result?: unknown }][] = []
  const tell = (topic: string, _id: string, message: object) => void told.push([topic, message])
  tellJobs(jobs, { isHeard: name => name === "/topic/reasoning/{jobId}", tell })
  const job = jobs.start({ ontologyId: "o", userId: "ann", type: "CLASSIFY", work: async () => ({ text }) })
  await job.ended
  expect(told.map(([topic, { status }]) => [topic, status])).toEqual([
    ["/topic/reasoning/{jobId}", "PROCESSING"],
    ["/topic/reasoning/{jobId}", "COMPLETED"],
  ])
  expect(told.at(-1)?.[1].result).toEqual(result)
})
