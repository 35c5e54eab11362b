import type { DlQueryJobUpdate } from "../../protocol/records.ts"
import type { ReasoningJob, ReasoningJobs } from "../reasoning/ReasoningJobs.ts"
import type { Live } from "./Live.ts"

/** In bytes. The page fetches longer answers by itself. */
const longestResult = 64 * 1024

/** Tells whoever has started a reasoning job how far it is; gives what tells that once more. */
export function tellJobs(
  jobs: ReasoningJobs,
  live: Pick<Live, "isHeard" | "tell">,
): (job: ReasoningJob) => void {
  const tell = (job: ReasoningJob) => {
    for (const topic of ["/topic/dlquery/{jobId}", "/topic/reasoning/{jobId}"] as const)
      if (live.isHeard(topic, job.id) && !job.isCancelled) live.tell(topic, job.id, messageOf(jobs, job))
  }
  jobs.follow(tell)
  return tell
}

function messageOf(jobs: ReasoningJobs, job: ReasoningJob): DlQueryJobUpdate {
  const { answer } = job
  const isShort = answer !== undefined && answer.length <= longestResult
  return {
    ...jobs.progress(job),
    ...(isShort && { result: JSON.parse(Buffer.concat(answer.pieces).toString()) }),
  }
}
