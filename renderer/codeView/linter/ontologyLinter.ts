import type { CodeFormat } from "../codeFormats.ts"
import { checkDeclaredIris, type FoundIris, type LintIssue } from "./checkDeclaredIris.ts"
import { findFunctionalIris } from "./findFunctionalIris.ts"
import { findJsonLdIris } from "./findJsonLdIris.ts"
import { findManchesterIris } from "./findManchesterIris.ts"
import { findOwlXmlIris } from "./findOwlXmlIris.ts"
import { findRdfXmlIris } from "./findRdfXmlIris.ts"
import { findTurtleIris } from "./findTurtleIris.ts"

export type { LintIssue }

/** What looks suspicious in a text and did not in the one that the user began with. */
type Scanner = (text: string, before?: string) => readonly LintIssue[]

const scanner =
  (find: (text: string) => FoundIris): Scanner =>
  (text, before = "") => {
    const found = find(text)
    const issues = checkDeclaredIris(found)
    return issues.length > 0 && before !== "" ? checkDeclaredIris(found, find(before)) : issues
  }

export const scanTurtleIris = scanner(findTurtleIris)
export const scanRdfXmlIris = scanner(findRdfXmlIris)
export const scanOwlXmlIris = scanner(findOwlXmlIris)
export const scanManchesterIris = scanner(findManchesterIris)
export const scanFunctionalIris = scanner(findFunctionalIris)
export const scanJsonLdIris = scanner(findJsonLdIris)

const scanners: Readonly<Record<CodeFormat, Scanner>> = {
  turtle: scanTurtleIris,
  ntriples: scanTurtleIris,
  rdfxml: scanRdfXmlIris,
  owlxml: scanOwlXmlIris,
  manchester: scanManchesterIris,
  functional: scanFunctionalIris,
  jsonld: scanJsonLdIris,
  // Names without a frame are common there.
  obo: () => [],
}

/**
 * A quick look at a text before it is saved, at what the user has made of the text `before`. It reads the usual
 * layouts line by line, never blocks a save and never fails: what it does not recognise, it passes over.
 */
export function lintOntologyText(text: string, format: string, before?: string): readonly LintIssue[] {
  if (text.trim() === "" || !Object.hasOwn(scanners, format)) return []
  try {
    return scanners[format as CodeFormat](text, before)
  } catch (error) {
    console.warn("[ontologyLinter] Lint pass failed, skipping:", error)
    return []
  }
}
