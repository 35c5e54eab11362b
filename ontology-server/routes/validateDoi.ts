import type { DoiValidationResult } from "../../protocol/routes/citations.ts"
import type { Fields } from "../http/Fields.ts"
import { Refusal } from "../Refusal.ts"

const publicResolver = "https://doi.org"
const longestWait = 10_000

/** Asks the registry whether a DOI exists, and whether it is that of the work that somebody cites. */
export async function validateDoi(query: Fields): Promise<DoiValidationResult> {
  const normalizedDoi = query.text("doi").trim()
  if (!/^10\.\d{4,9}\/\S+$/.test(normalizedDoi)) throw new Refusal("invalid", "This is no DOI.")
  const resolver = (process.env.KELVARIN_DOI_RESOLVER_URL || publicResolver).replace(/\/+$/, "")
  const answer = await fetch(`${resolver}/${normalizedDoi.split("/").map(encodeURIComponent).join("/")}`, {
    headers: { Accept: "application/vnd.citationstyles.csl+json" },
    signal: AbortSignal.timeout(longestWait),
  }).catch(() => undefined)
  // The page has words of its own for it.
  if (!answer || answer.status >= 500 || answer.status === 429)
    throw new Refusal("unreachable", "The DOI resolver does not answer.", { error: undefined })
  // Only a registered one is sent on to its publisher, whatever that says.
  const isSentOn = answer.url !== "" && new URL(answer.url).host !== new URL(resolver).host
  if (answer.status === 404 && !isSentOn)
    return { valid: false, relevant: false, normalizedDoi, error: "This DOI is not registered." }
  const isRecord = answer.ok && answer.headers.get("Content-Type")?.includes("json")
  const work: unknown = isRecord ? await answer.json().catch(() => undefined) : await answer.body?.cancel()
  // Some registries only have a page for people: there is nothing to compare.
  if (!work) return { valid: true, relevant: true, normalizedDoi }
  const cited = {
    title: query.text("title", ""),
    publicationTitle: query.text("publicationTitle", ""),
    year: query.text("year", ""),
  }
  return { valid: true, normalizedDoi, ...compareWork(cited, work) }
}

interface CitedWork {
  readonly title: string
  readonly publicationTitle: string
  readonly year: string
}

/** Whether a registered work is the cited one. What is not given on one side counts as alike. */
export function compareWork(
  cited: CitedWork,
  work: unknown,
): Omit<DoiValidationResult, "valid" | "normalizedDoi"> {
  const title = firstText(work, "title")
  const publicationTitle = firstText(work, "container-title")
  const years = ["issued", "published-print", "published-online"].flatMap(name => yearIn(work, name))
  const differing = [
    !isAlike(cited.title, title) && "title",
    years.length > 0 && !["", ...years].includes(cited.year.trim()) && "year",
  ].filter(Boolean)
  // Journals have many names: one that differs says nothing where the title is the same.
  const isTold = cited.title.trim() !== "" && title !== undefined && differing.length === 0
  if (!isTold && !isAlike(cited.publicationTitle, publicationTitle)) differing.splice(1, 0, "publication")
  return {
    relevant: differing.length === 0,
    ...(title && { resolvedTitle: title }),
    ...(publicationTitle && { resolvedPublicationTitle: publicationTitle }),
    ...(years[0] && { resolvedYear: years[0] }),
    ...(differing.length > 0 && {
      error: `This DOI is registered for a work with another ${differing.join(" and ")}.`,
    }),
  }
}

function firstText(work: unknown, name: string): string | undefined {
  const [value] = [Object(work)[name]].flat()
  return typeof value === "string" && value !== "" ? withoutMarkup(value) : undefined
}

function yearIn(work: unknown, name: string): string[] {
  const year: unknown = Object(work)[name]?.["date-parts"]?.[0]?.[0]
  return year ? [String(year)] : []
}

const characters: Readonly<Record<string, string>> = {
  amp: "&",
  lt: "<",
  gt: ">",
  quot: '"',
  apos: "'",
  nbsp: " ",
  ndash: "–",
  mdash: "—",
}

/** A title as people read it: "<i>Drosophila</i> &amp; others". Some are escaped twice. */
function withoutMarkup(text: string): string {
  const plain = text
    .replace(/<\/?[a-z][^<>]*>/gi, "")
    .replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (entity, decimal, hexadecimal, name) => {
      const code = decimal ? Number(decimal) : Number.parseInt(hexadecimal, 16)
      if (code <= 0x10_ff_ff) return String.fromCodePoint(code)
      return characters[name] ?? entity
    })
    .replace(/\s+/g, " ")
    .trim()
  return plain === text ? text : withoutMarkup(plain)
}

/** Titles are written in many ways, and one may lack its second half. */
function isAlike(given: string, registered: string | undefined): boolean {
  if (given.trim() === "" || registered === undefined) return true
  const [one, other] = [given, registered].map(text =>
    withoutMarkup(text)
      .normalize("NFKD")
      .toLowerCase()
      .replace(/[^\p{L}\p{N}]/gu, ""),
  )
  return one!.includes(other!) || other!.includes(one!)
}
