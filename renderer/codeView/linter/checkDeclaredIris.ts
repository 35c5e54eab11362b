/** Something suspicious in a text that can be read all the same. */
export interface LintIssue {
  /** Counted from 1. */
  readonly line: number
  readonly severity: "warning"
  readonly message: string
  readonly iri: string
}

/** An IRI where a text declares or uses it. */
export interface IriOccurrence {
  readonly iri: string
  readonly line: number
}

/** What a scanner has found in a text, in the text's order. */
export interface FoundIris {
  readonly declared: readonly IriOccurrence[]
  readonly referenced: readonly IriOccurrence[]
  /** Namespaces that the text itself names. */
  readonly knownNamespaces: ReadonlySet<string>
}

const LINT_MAX_ISSUES = 200

const nothing: FoundIris = { declared: [], referenced: [], knownNamespaces: new Set() }

/**
 * Finds entities outside the ontology's namespace, and names that nothing declares; not those that were so in the
 * text `before` the user's edits.
 */
export function checkDeclaredIris(
  { declared, referenced, knownNamespaces }: FoundIris,
  before: FoundIris = nothing,
): readonly LintIssue[] {
  const own = declared.filter(({ iri }) => !isCitation(iri))
  const dominant = dominantNamespace(own.map(({ iri }) => iri))
  const declaredBefore = new Set(before.declared.map(({ iri }) => iri))
  const referencedBefore = new Set(before.referenced.map(({ iri }) => iri))
  const issues: LintIssue[] = []
  const report = ({ iri, line }: IriOccurrence, message: string) =>
    issues.push({ line, severity: "warning", message, iri })

  for (const occurrence of own) {
    const namespace = iriNamespace(occurrence.iri)
    if (namespace === dominant || knownNamespaces.has(namespace) || declaredBefore.has(occurrence.iri))
      continue
    report(
      occurrence,
      `This IRI resolves to "${occurrence.iri}", outside the ontology's namespace ("${dominant}"). If this was meant to be a local entity, check for a missing '#' or '/'.`,
    )
    if (issues.length === LINT_MAX_ISSUES) return issues
  }
  const known = new Set(declared.map(({ iri }) => iri))
  for (const occurrence of referenced) {
    const { iri } = occurrence
    if (known.has(iri) || isCitation(iri) || /#(?:Thing|Nothing)$|^https?:\/\/www\.w3\.org\//.test(iri))
      continue
    known.add(iri)
    if (referencedBefore.has(iri) && !declaredBefore.has(iri)) continue
    report(
      occurrence,
      `"${iri}" is used here but never declared as a class, property, or individual anywhere in this document.`,
    )
    if (issues.length === LINT_MAX_ISSUES) return issues
  }
  return issues.toSorted((a, b) => a.line - b.line)
}

/** Citations have a namespace of their own, which the application gives them. */
export function isCitation(iri: string): boolean {
  return iri.startsWith("urn:citation:")
}

/** The IRI up to its last "#", else its last "/". */
export function iriNamespace(iri: string): string {
  const end = iri.includes("#") ? iri.lastIndexOf("#") : iri.lastIndexOf("/")
  return end < 0 ? iri : iri.slice(0, end + 1)
}

/** The namespace of most IRIs; of several, the one met first. */
export function dominantNamespace(iris: readonly string[]): string | undefined {
  const counts = new Map<string, number>()
  for (const iri of iris) {
    const namespace = iriNamespace(iri)
    counts.set(namespace, (counts.get(namespace) ?? 0) + 1)
  }
  const most = Math.max(...counts.values())
  return [...counts].find(([, count]) => count === most)?.[0]
}

const absolute = /^[a-z][a-z0-9+.-]*:\/\//i

/** What a short reference in a text stands for. Only a scheme with "//" makes it a full IRI. */
export function resolveRelativeIri(base: string, reference: string): string {
  if (absolute.test(reference)) return reference
  const scheme = absolute.exec(base)?.[0]
  if (reference.startsWith("#") || !scheme) return base + reference
  const rest = base.slice(scheme.length)
  const path = rest.indexOf("/")
  return path < 0 ? `${base}/${reference}` : scheme + rest.slice(0, rest.lastIndexOf("/") + 1) + reference
}
