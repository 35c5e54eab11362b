/** How values stand in the texts of the formats. */

const turtleSigns: Readonly<Record<string, string>> = {
  "\\": "\\\\",
  '"': '\\"',
  "\n": "\\n",
  "\r": "\\r",
  "\t": "\\t",
}

export const escapeTurtle = (text: string): string => text.replace(/[\\"\n\r\t]/g, sign => turtleSigns[sign]!)

export const escapeNTriples = (text: string): string => text.replace(/[\\"\n\r]/g, sign => turtleSigns[sign]!)

/** Manchester and functional syntax know no sign for a line's end. */
export const escapeOwlText = (text: string): string =>
  text.replace(/[\\"]/g, sign => turtleSigns[sign]!).replace(/\r\n|[\n\r]/g, " ")

const xmlSigns: Readonly<Record<string, string>> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&apos;",
}

export const escapeXml = (text: string): string => text.replace(/[&<>"']/g, sign => xmlSigns[sign]!)

/** Two hyphens would end the comment. */
export const escapeXmlComment = (text: string): string => escapeXml(text).replace(/-(?=-|$)/g, "- ")

export const oneLine = (text: string): string => text.replace(/[\n\r]/g, " ")

export const escapeIri = (iri: string): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these may not stand in an IRI
  iri.replace(/[\u0000- <>"{}|^`\\]/g, sign =>
    [...new TextEncoder().encode(sign)]
      .map(byte => `%${byte.toString(16).toUpperCase().padStart(2, "0")}`)
      .join(""),
  )
