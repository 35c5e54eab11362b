import { randomUUID } from "node:crypto"
import { nextStepTime } from "../changes/stepTime.ts"
import { AppendLog, logIn } from "../disk/AppendLog.ts"
import { replaceFile } from "../disk/replaceFile.ts"
import { inUtf8 } from "../owl/decodeText.ts"
import type { StoredFile } from "../projects/StoredFile.ts"
import { EditedText } from "../texts/EditedText.ts"
import type { LogRecord } from "./LogRecord.ts"
import { type SavedEdits, signOfFile, signsOf } from "./StoredText.ts"

/**
 * Gives an ontology that cannot be read another text. Its log, should it have one from better days, says first that this text was typed
 * and saved: else the steps that the former one lacked would be made in it.
 */
export async function replaceUnread({ folder, path }: StoredFile, text: Buffer): Promise<void> {
  const { log, entries } = await AppendLog.open<LogRecord, SavedEdits>(logIn(folder))
  if (entries.length > 0) {
    const steps = entries.flatMap(({ head }) =>
      head.type !== "saved" && "auditId" in head ? [head.auditId] : [],
    )
    const auditId = steps.at(-1) ?? ""
    const time = nextStepTime()
    const [from, { sign: to, beginnings }] = [
      await signOfFile(path),
      await signsOf(EditedText.of(inUtf8(text))),
    ]
    const nothing = () => {}
    await Promise.all([
      log.append({ type: "saves", from, to, beginnings, time }, undefined, nothing),
      log.append({ type: "typed", text: to, time, hasComments: true }, undefined, nothing),
      log.append(
        {
          type: "saved",
          auditId,
          time,
          from: { text: from, changes: "" },
          to: { text: to, changes: randomUUID() },
        },
        [],
        nothing,
      ),
    ])
    await log.close()
  }
  await replaceFile(path, text)
}
