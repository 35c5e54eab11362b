const namePart = "[A-Za-z_][\\w.-]*"

/** How an ontology's text names its entities: by a full IRI in angle brackets, or a prefixed name. */
export const writtenNames = new RegExp(`<[^<>\\s]+>|(?<![\\w:])(?:${namePart})?:${namePart}\\b`, "g")
