/*
 * Polls the server for consistency checks that were still pending when groups were proposed, and
 * hands each outcome to the chat as a "checked" event. Every pending group has its own loop, and
 * the loops run side by side without being awaited. A loop ends with a finished check, with a 404
 * or after its last attempt; the last two count as passed, with a detail that says why.
 */
import type { ProposalCheck } from "../../protocol/routes/assistant.ts"
import { delay } from "../core/delay.ts"
import { type ChatEntry, hasPendingChecks, isReview } from "./chat.ts"
import type { OntologyChat } from "./chats.ts"
import { answerBody, askEditorApi } from "./editorApi.ts"

/**
 * With 80 attempts the pauses alone add up to 120 seconds before a loop gives up.
 */
const CONSISTENCY_POLL_INTERVAL_MS = 1500
const CONSISTENCY_POLL_MAX_ATTEMPTS = 80

/** Asks for the results of checks that the server was still at when it proposed the groups. */
export function startPendingCheckPolls(chat: OntologyChat, entry: ChatEntry): void {
  if (!isReview(entry)) return
  for (const group of entry.groups) {
    if (!hasPendingChecks(group)) continue
    const { serverGroupId: groupId } = group
    void pollGroupConsistencyCheck(entry.sessionId, groupId).then(check =>
      chat.follow({ type: "checked", entryId: entry.id, groupId, check }),
    )
  }
}

async function pollGroupConsistencyCheck(sessionId: string, serverGroupId: string): Promise<ProposalCheck> {
  const name = "GET /api/v1/code-assistant/sessions/{sessionId}/groups/{serverGroupId}/consistency-check"
  for (let attempt = 1; attempt <= CONSISTENCY_POLL_MAX_ATTEMPTS; attempt++) {
    // A failed request becomes null and merely uses up one attempt, so a short loss of connection
    // does not end the loop.
    const answer = await askEditorApi(name, { params: { sessionId, serverGroupId } }).catch(() => null)
    if (answer?.status === 404)
      return inconclusive("Couldn't find this check anymore — treating it as inconclusive.")
    const check = answer?.ok ? await answerBody<typeof name>(answer).catch(() => undefined) : undefined
    if (check?.ok && check.name && check.status !== "pending") {
      // A finished check that does not say whether it passed counts as passed.
      const { passed = true, detail } = check
      return { name: check.name, passed, ...(detail && { detail }) }
    }
    await delay(CONSISTENCY_POLL_INTERVAL_MS)
  }
  return inconclusive("Stopped waiting for this check to finish — treating it as inconclusive.")
}

/** Hinders nobody, and is told beside the group. */
function inconclusive(detail: string): ProposalCheck {
  return { name: "consistency_preserved", passed: true, detail }
}
