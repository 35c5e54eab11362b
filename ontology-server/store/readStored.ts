import { readFile } from "node:fs/promises"
import { AppendLog, logIn } from "../disk/AppendLog.ts"
import { inUtf8 } from "../owl/decodeText.ts"
import { Refusal } from "../Refusal.ts"
import { EditedText } from "../texts/EditedText.ts"
import { readWithComments } from "../texts/readWithComments.ts"
import { damageReasons, isCutShort } from "./damage.ts"
import type { LogRecord } from "./LogRecord.ts"
import type { StoredContent } from "./OpenOntology.ts"
import { signsOf, type TextSigns } from "./StoredText.ts"

export interface ReadFile extends StoredContent, TextSigns {
  readonly path: string
}

/** Reads an ontology's stored file, or an earlier one; the change log in its folder tells why that may fail. */
export async function readStored(path: string, folder: string): Promise<ReadFile> {
  const source = await readFile(path)
  const storedBytes = source.length
  // Reading may take the text away.
  const signs = await signsOf(EditedText.of(inUtf8(source)))
  try {
    return { ...(await readWithComments(source)), storedBytes, path, ...signs }
  } catch (error) {
    const { entries } = await AppendLog.open<LogRecord, object>(logIn(folder))
    const isCut = await isCutShort(entries, { path, ...signs })
    throw isCut ? new Refusal("failed", damageReasons.wholeFile) : error
  }
}
