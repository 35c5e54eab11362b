/** Why a text is no XML, in the parser's words; null for a sound one. */
export function findXmlError(text: string): string | null {
  const error = new DOMParser().parseFromString(text, "application/xml").querySelector("parsererror")
  return error && (xmlParserMessage(error.textContent ?? "") || "Invalid XML structure")
}

/** The reason in a parser's report, without what introduces it. */
export function xmlParserMessage(report: string): string {
  return report
    .replace(/^.*?error\s*:\s*/i, "")
    .replace(/^This page contains the following errors:\s*/i, "")
    .trim()
}
