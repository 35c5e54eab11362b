import { readField } from "../core/readField.ts"

export const DOI_RESOLVER_BASE_URL = "https://doi.org/"

const doiInText = /10\.\d{4,9}\/[^\s"<>]+/i

/** The bare DOI in whatever form people write it; "" for none. */
export function normalizeDoi(value: unknown): string {
  if (typeof value !== "string") return ""
  const bare = value
    .trim()
    .replace(/^[\s<([{"']+/, "")
    .replace(/[\s>)\]}"']+$/, "")
    .replace(/^https?:\/\/(?:dx\.)?doi\.org\//i, "")
    .replace(/^doi:\s*/i, "")
    .replace(/^info:doi\//i, "")
  return decoded(bare)
    .replace(/[.,;:)\]}>]+$/, "")
    .trim()
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    // A "%" that escapes nothing belongs to the DOI.
    return text
  }
}

export function isValidDoi(value: unknown): boolean {
  return /^10\.\d{4,9}\/\S+$/i.test(normalizeDoi(value))
}

export function findDoiInText(text: unknown): string {
  const found = typeof text === "string" ? normalizeDoi(doiInText.exec(text)?.[0]) : ""
  return isValidDoi(found) ? found : ""
}

/** The DOI of a bibliographic item: its own field, else what its notes or its address hold. */
export function extractItemDoi(item: unknown): string {
  if (typeof item !== "object" || item === null) return ""
  const extra = readField(item, "extra")
  const url = readField(item, "url")
  const labelled = typeof extra === "string" ? /(?:^|\n)\s*DOI\s*[:=]\s*(.*)/i.exec(extra)?.[1] : undefined
  const candidates = [
    ...["DOI", "doi", "Doi"].map(name => readField(item, name)),
    labelled,
    findDoiInText(extra),
    url,
    findDoiInText(url),
  ]
  return normalizeDoi(candidates.find(isValidDoi))
}

/** The address that a DOI link opens; "" for an empty value. */
export function doiUrl(value: string): string {
  const doi = normalizeDoi(value)
  if (doi === "" || /^https?:\/\//i.test(value)) return doi && value
  // Half a character cannot be encoded.
  const whole = doi.replace(/\p{Surrogate}/gu, "\uFFFD")
  return DOI_RESOLVER_BASE_URL + encodeURI(whole).replace(/[#?]/g, encodeURIComponent)
}
