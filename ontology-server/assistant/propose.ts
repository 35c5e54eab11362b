/*
 * Turns requested groups into candidates with a diff, checks and, where these passed, a change
 * that can be applied. Groups of edits are read first and checked in a second pass, because the
 * check of one needs to know what the others declare. A rename takes a shorter way: it is
 * resolved, checked and shown in one step, and its change holds two names instead of axioms.
 * Neither way writes anything; the results keep the order of the requests.
 */
import type {
  ProposalCheck,
  ProposalDifference,
  ProposedEdit,
  RequestedGroup,
} from "../../protocol/routes/assistant.ts"
import { checkRename } from "../edits/renameEntity.ts"
import { namespaceOfIri } from "../indexes/EntityIndex.ts"
import type { Iri } from "../owl/axioms.ts"
import type { OntologyFormat } from "../owl/formats.ts"
import { isAbsoluteIri } from "../owl/isAbsoluteIri.ts"
import { Refusal } from "../Refusal.ts"
import type { OpenOntology } from "../store/OpenOntology.ts"
import { applyEdits } from "../texts/TextEdit.ts"
import { asAsked, type CheckedGroup, checkChanges, readGroup, refuseDisguised } from "./checkGroup.ts"
import { formatNamed } from "./formatNamed.ts"
import type { KeptText } from "./KeptText.ts"
import type { ProposedChange } from "./Proposals.ts"
import { type Context, iriOf } from "./readContext.ts"
import { assistantRefusal } from "./refusals.ts"

/** The formats whose texts can be edited line by line. */
const proposedFormats: readonly OntologyFormat[] = ["turtle", "rdfxml", "owlxml", "manchester", "functional"]

export function isProposed(format: OntologyFormat): boolean {
  return proposedFormats.includes(format)
}

interface CandidateGroup {
  readonly format: OntologyFormat
  readonly diff: readonly ProposalDifference[]
  readonly checks: readonly ProposalCheck[]
  /** Missing when a check has failed. */
  readonly change?: ProposedChange
}

/**
 * A group of edits between the two passes. Having `changes` is what sends it on to the second one.
 */
type Read = CheckedGroup & { readonly format: OntologyFormat }

/** What each group would change, with all checks but that of consistency. Each is read against the ontology as it stands. */
export async function propose(
  context: Context,
  groups: readonly RequestedGroup[],
): Promise<readonly CandidateGroup[]> {
  // Renames are finished here, while groups of edits still wait for their check. Both go into one
  // list, so that an index means the same group in `read`, `declared` and the result.
  const read: (Read | CandidateGroup)[] = []
  for (const group of groups)
    read.push("edits" in group ? await readIn(context, group.edits) : await rename(context, group.operation))
  // This must be complete before the first check, since a group may use a name that a later one
  // declares.
  const declared = read.map(group => new Set("changes" in group ? declaredBy(group) : []))
  const checked: CandidateGroup[] = []
  for (const [index, group] of read.entries()) {
    // Renames end up here, and edits whose format was refused: their checks are final.
    if (!("changes" in group)) {
      checked.push(group)
      continue
    }
    // Of three groups, the second gets the names that the first and third declare, but not its
    // own.
    const beside = new Set(declared.flatMap((names, other) => (other === index ? [] : [...names])))
    const { changes, ...rest } = await checkChanges(context.open, group, beside)
    checked.push({ format: group.format, ...rest, ...(changes && { change: { changes } }) })
  }
  return checked
}

function declaredBy({ changes }: CheckedGroup): Iri[] {
  return (changes?.added ?? []).flatMap(axiom => (axiom.type === "Declaration" ? axiom.entity : []))
}

async function readIn({ open, textIn, format }: Context, edits: readonly ProposedEdit[]): Promise<Read> {
  // Different spellings of a format become one. A target that names no format stays as written, so
  // that a message can quote it.
  const named = edits.map(edit => ({ ...edit, targetPath: formatNamed(edit.targetPath) ?? edit.targetPath }))
  // The first edit decides the format for the whole group; a group without edits takes that of the
  // context.
  const wanted = edits[0] ? formatNamed(edits[0].targetPath) : format
  if (wanted && isProposed(wanted))
    return { format: wanted, ...(await readGroup(open, await textIn(wanted), named)) }
  const detail = `“${edits[0]?.targetPath}” is none of ${proposedFormats.join(", ")}.`
  // Without `changes`, `propose` hands this on as it is, with the failed check.
  return { format, diff: asAsked(edits), checks: [{ name: "single_target_path", passed: false, detail }] }
}

/** So many places are shown. A much used name stands in ten thousands. */
const mostShown = 100

/**
 * A refusal becomes a failed check with its message, so one bad rename does not end the whole
 * proposal. Refusals that carry an error code, and other errors, still go to the caller.
 */
async function rename(
  { open, textIn, format }: Context,
  operation: Extract<RequestedGroup, { operation: unknown }>["operation"],
): Promise<CandidateGroup> {
  if (operation.type !== "rename_identifier")
    throw assistantRefusal("PLUGIN_NOT_INSTALLED", "This needs a plugin that the project does not have.")
  const { targetPath, targetIdentifier, replacementIdentifier } = operation
  const named = formatNamed(targetPath)
  const written = named && isProposed(named) ? named : format
  const check = (passed: boolean, detail: string): ProposalCheck => ({
    name: "rename_occurrences_complete",
    passed,
    detail,
  })
  try {
    const from = iriOf(open, targetIdentifier)
    if (from === undefined) throw new Refusal("missing", `Nothing is called “${targetIdentifier}”.`)
    const to = newIri(open, from, replacementIdentifier.trim())
    checkRename(open, from, to)
    // The diff is there to be read, while the change keeps just the two names. That is why the
    // diff can be cut short without leaving anything out of the rename.
    const { runs, total } = changedLines(await textIn(written), from, to)
    const places = total === 1 ? "1 place changes" : `${total} places change`
    const detail = total > runs.length ? `${places}; the first ${runs.length} are shown.` : `${places}.`
    return { format: written, diff: runs, checks: [check(true, detail)], change: { rename: { from, to } } }
  } catch (error) {
    if (!(error instanceof Refusal) || error.extra.errorCode !== undefined) throw error
    return { format: written, diff: [], checks: [check(false, error.message)] }
  }
}

/** A plain word takes the place of the old one's last part. */
function newIri({ names }: OpenOntology, from: Iri, written: string): Iri {
  const bare = written.replace(/^<(.*)>$/, "$1")
  const iri = names.expand(bare) ?? namespaceOfIri(from) + bare
  refuseDisguised([iri])
  if (isAbsoluteIri(iri)) return iri
  throw new Refusal("invalid", `“${written}” is no identifier.`)
}

/** The lines of a text that a rename changes, those that follow each other as one run. */
function changedLines(text: KeptText, from: Iri, to: Iri): { runs: ProposalDifference[]; total: number } {
  // Runs grow by comparing an edit with the last run alone, which needs the edits in the order of
  // the text. A text without blocks yields no edits, and so no places.
  const edits = (text.blocks?.rename(new Map([[from, to]])) ?? []).toSorted((one, other) => one.at - other.at)
  const runs: { first: number; last: number; edits: typeof edits }[] = []
  for (const edit of edits) {
    const first = text.lineAt(edit.at)
    // Places count bytes, not characters. The last byte removed decides, not the one behind it,
    // which could already be on the next line.
    const last = text.lineAt(edit.at + Math.max(Buffer.byteLength(edit.removed) - 1, 0))
    const run = runs.at(-1)
    if (run && first <= run.last + 1) {
      run.last = Math.max(run.last, last)
      run.edits.push(edit)
    } else runs.push({ first, last, edits: [edit] })
  }
  const shown = runs.slice(0, mostShown).map(({ first, last, edits }) => {
    const start = text.startOf(first)
    const part = text.bytes.subarray(start, text.startOf(last + 1))
    // The edits count from the start of the text, but the part starts at `start`.
    const after = applyEdits(
      part,
      edits.map(edit => ({ ...edit, at: edit.at - start })),
    )
    return {
      targetPath: text.format,
      startLine: first,
      lineCount: last - first + 1,
      before: part.toString().replace(/\r?\n$/, ""),
      after: after.toString().replace(/\r?\n$/, ""),
    }
  })
  return { runs: shown, total: runs.length }
}
