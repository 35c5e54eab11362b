import type { AppliedChange } from "../protocol/changes.ts"
import { applySource, checkSource } from "./edits/editSource.ts"
import type { OpenOntology } from "./store/OpenOntology.ts"
import { SourceTexts } from "./store/SourceTexts.ts"

/** The text of an ontology as its source view shows it. */
export async function sourceOf(open: OpenOntology): Promise<string> {
  return (await new SourceTexts().written(open, open.format)).bytes.toString()
}

/** What somebody makes of that text there. Without `isStrict` it counts also when others have changed the same meanwhile. */
export async function typeSource(
  open: OpenOntology,
  change: (text: string) => string,
  { user = "eve", isStrict = true } = {},
): Promise<AppliedChange | undefined> {
  const written = await new SourceTexts().written(open, open.format)
  const text = change(written.bytes.toString())
  const version = isStrict ? { version: open.sourceVersion } : {}
  const checked = await checkSource(open, written, {
    text,
    format: open.format,
    mayLoseMuch: true,
    ...version,
  })
  return applySource(open, checked, written, {
    user: { id: user, name: user },
    label: "Type",
    operations: [{ operationType: "editSource", operationData: { format: open.format } }],
  })
}
