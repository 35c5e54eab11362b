/*
 * Finds declared and used IRIs by cutting the text down step by step. The generator at the end
 * yields one statement at a time with its first line; firstTerm splits off the subject, and
 * splitTopLevel cuts the rest at semicolons and the objects at commas. A type from the declaring
 * set declares the subject, while a predicate from the reference set makes its objects used.
 * Prefixes are collected from the whole text beforehand, and terms that cannot be resolved are
 * passed over.
 */
import { standardPrefixes } from "../../core/iriNames.ts"
import type { FoundIris, IriOccurrence } from "./checkDeclaredIris.ts"
import { quotedText, splitTopLevel } from "./splitTopLevel.ts"

const { rdf, rdfs, owl } = standardPrefixes

const RDF_TYPE_IRI = `${rdf}type`
const DECLARATION_TYPE_IRIS = new Set([
  ...["Class", "ObjectProperty", "DatatypeProperty", "AnnotationProperty", "NamedIndividual"].map(
    name => owl + name,
  ),
  `${rdfs}Datatype`,
])
const REFERENCE_PREDICATE_IRIS = new Set([
  ...["subClassOf", "subPropertyOf", "domain", "range"].map(name => rdfs + name),
  ...["equivalentClass", "equivalentProperty", "disjointWith", "someValuesFrom", "allValuesFrom"].map(
    name => owl + name,
  ),
  ...["onProperty", "onClass", "sameAs", "differentFrom", "inverseOf"].map(name => owl + name),
])

/** An IRI or a prefixed name and what follows it. */
const firstTerm = /^(<[^>]*>|[\p{L}\p{N}_-]*:[\p{L}\p{N}_.-]*|a)\s+(.*)$/su

/** Reads Turtle and N-Triples. */
export function findTurtleIris(text: string): FoundIris {
  const namespaces = new Map<string, string>()
  for (const [, prefix, namespace] of text.matchAll(
    /(?:@prefix|\bPREFIX)\s+([\p{L}\p{N}_-]*):\s*<([^>]*)>/giu,
  ))
    namespaces.set(prefix!, namespace!)

  const resolve = (term: string): string | undefined => {
    if (term.startsWith("<")) return term.slice(1, -1)
    // Blank nodes and bracketed groups have no IRI, so what stands inside [ owl:onProperty :unseen
    // ] is not looked at.
    if (/^(?:["[(]|_:)/.test(term) || !term.includes(":")) return undefined
    const colon = term.indexOf(":")
    const namespace = namespaces.get(term.slice(0, colon))
    return namespace === undefined ? undefined : namespace + term.slice(colon + 1)
  }

  const declared: IriOccurrence[] = []
  const referenced: IriOccurrence[] = []
  for (const { text: statement, line } of statements(text)) {
    const [, subject, description] = firstTerm.exec(statement) ?? []
    const iri = subject && subject !== "a" ? resolve(subject) : undefined
    if (iri === undefined || !description) continue
    for (const piece of splitTopLevel(description, ";")) {
      const [, predicate, objects] = firstTerm.exec(piece.trim()) ?? []
      const relation = predicate === "a" ? RDF_TYPE_IRI : resolve(predicate ?? "")
      const isType = relation === RDF_TYPE_IRI
      if (!objects || !relation || !(isType || REFERENCE_PREDICATE_IRIS.has(relation))) continue
      for (const object of splitTopLevel(objects, ",")) {
        const target = resolve(object.trim())
        if (target === undefined) continue
        if (!isType) referenced.push({ iri: target, line })
        else if (DECLARATION_TYPE_IRIS.has(target)) declared.push({ iri, line })
      }
    }
  }
  namespaces.delete("")
  return { declared, referenced, knownNamespaces: new Set(namespaces.values()) }
}

/** A full stop within a name or number ends nothing. */
const word = String.raw`[^\s#.[\]()<"']+(?:\.\w[^\s#.[\]()<"']*)*`
/**
 * The order matters: strings and IRIs are taken whole first, so that a # or a full stop within
 * them starts no comment and ends no statement. 1.5 is a single word.
 */
const statementTokens = new RegExp(String.raw`${quotedText}|<[^>]*(?:>|$)|[\n#.[\]()]|${word}`, "gs")
/**
 * Such a line has no full stop and would otherwise run into the next statement. The match stops
 * before the line feed, which still has to be counted.
 */
const prefixLine = /[^\S\n]*(?:PREFIX|BASE)\s[^\n]*/iy

/** The statements of a text without their full stops and comments, each with the line that it begins on. */
function* statements(text: string): Generator<{ readonly text: string; readonly line: number }> {
  /** Without the comments. */
  let parts: string[] = []
  let start = 0
  let line = 1
  let firstLine = 1
  let depth = 0
  /** Nothing of a statement was met so far. */
  let isIdle = true
  const statementUpTo = (end: number) => [...parts, text.slice(start, end)].join("").trim()
  const skipPrefixLine = (from: number) => {
    prefixLine.lastIndex = from
    // A failed sticky match sets lastIndex to 0, hence the position comes from the argument then.
    return prefixLine.test(text) ? prefixLine.lastIndex : from
  }
  start = skipPrefixLine(0)
  statementTokens.lastIndex = start
  // The position lives in lastIndex of a shared expression, also across a yield, so two of these
  // generators must not run in turns.
  for (let match = statementTokens.exec(text); match; match = statementTokens.exec(text)) {
    const [token] = match
    const end = statementTokens.lastIndex
    if (token === "\n") {
      line++
      if (!isIdle) continue
      firstLine = line
      start = skipPrefixLine(end)
      statementTokens.lastIndex = start
    } else if (token === "#") {
      parts.push(text.slice(start, match.index))
      const next = text.indexOf("\n", end)
      // Goes on at the line feed, not behind it, so that the branch above counts the line.
      start = next < 0 ? text.length : next
      statementTokens.lastIndex = start
      if (next < 0) break
    } else if (token === "." && depth <= 0) {
      yield { text: statementUpTo(match.index), line: firstLine }
      parts = []
      start = end
      firstLine = line
      isIdle = true
    } else {
      // From now on a line feed no longer moves firstLine, so a statement keeps the line of its
      // first token.
      isIdle = false
      if (token === "[" || token === "(") depth++
      else if (token === "]" || token === ")") depth--
      else if (token.includes("\n")) line += token.split("\n").length - 1
    }
  }
  // A last statement without its full stop counts too.
  const rest = statementUpTo(text.length)
  if (rest !== "") yield { text: rest, line: firstLine }
}
