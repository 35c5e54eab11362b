import { readFile } from "node:fs/promises"
import { AppendLog, logIn } from "../disk/AppendLog.ts"
import { inUtf8 } from "../owl/decodeText.ts"
import { Refusal } from "../Refusal.ts"
import { EditedText } from "../texts/EditedText.ts"
import { readWithComments } from "../texts/readWithComments.ts"
import { damageReasons, isCutShort } from "./damage.ts"
import type { LogRecord } from "./LogRecord.ts"
import type { StoredContent } from "./OpenOntology.ts"
import { signOf } from "./StoredText.ts"

export interface ReadFile extends StoredContent {
  /** By this the change log knows the text. */
  readonly sign: string
}

/** Reads an ontology's stored file, or an earlier one; the change log in its folder tells why that may fail. */
export async function readStored(path: string, folder: string): Promise<ReadFile> {
  const source = await readFile(path)
  const storedBytes = source.length
  // Reading may take the text away.
  const sign = await signOf(EditedText.of(inUtf8(source)))
  try {
    return { ...(await readWithComments(source)), storedBytes, sign }
  } catch (error) {
    const { entries } = await AppendLog.open<LogRecord, object>(logIn(folder))
    throw isCutShort(entries, sign) ? new Refusal("failed", damageReasons.wholeFile) : error
  }
}
