/*
 * Reads class expressions from Manchester syntax and writes them again, so that the reader and the
 * writer are checked against each other. A small table of names stands in for an ontology and
 * fixes what is a class, a property or an individual. The first group of texts is already in the
 * writer's form, the second comes back in another form with the same meaning, and the third is
 * refused with a message that says where reading stopped.
 */
import { expect, test } from "vitest"
import type { ClassExpression, EntityKind } from "./axioms.ts"
import { expressionText } from "./expressionText.ts"
import { ExpressionReader, type NameSource } from "./readExpression.ts"
import { TokenReader } from "./TokenReader.ts"
import { namespaces, owl, xsd } from "./vocabulary.ts"

const x = (name: string) => `http://x.org/#${name}`
const kinds: Record<string, EntityKind> = {
  [x("eats")]: "ObjectProperty",
  [x("age")]: "DataProperty",
  [x("Cat")]: "Class",
  [x("Fish")]: "Class",
  [x("Tom")]: "NamedIndividual",
  [owl("Thing")]: "Class",
  [xsd("integer")]: "Datatype",
  [xsd("string")]: "Datatype",
}
const names: NameSource = {
  // The sticky pattern matches only at `position` itself, never further on. A known name of a kind
  // that is not wanted counts as no match, so “Tom” is not found where a class is expected.
  match(text, position, wanted) {
    const name = /[\w:]+/y
    name.lastIndex = position
    const word = name.exec(text)?.[0] ?? ""
    const iri = word.startsWith("xsd:")
      ? namespaces.xsd + word.slice(4)
      : word === "Thing"
        ? owl(word)
        : x(word)
    const kind = kinds[iri]
    return kind && wanted.includes(kind) ? { iri, kind, end: name.lastIndex } : undefined
  },
}
const nameOf = (iri: string) =>
  (iri.startsWith(namespaces.xsd) ? "xsd:" : "") + iri.slice(iri.indexOf("#") + 1)
const read = (text: string): ClassExpression => {
  const tokens = new TokenReader(text)
  const expression = new ExpressionReader(tokens, names).readClass()
  // `readClass` stops after one whole expression; without this check “Cat 'sea cat'” would pass as
  // “Cat”.
  if (tokens.kind !== "end") throw tokens.unexpected("the end")
  return expression
}

test.each([
  ["Cat and (eats some Fish) and (not Fish)"],
  ["Cat or (Fish and (inverse(eats) only (Cat or Fish)))"],
  ["eats min 2"],
  ["(eats max 2 Fish) or (age exactly 1)"],
  ["(eats value Tom) and (eats Self)"],
  ["{Tom, Tom}"],
  ["age some xsd:integer[>= 0, < 100]"],
  ['age only ({1, "a\\"b", "c"@en, true} or (not xsd:string[pattern "a b", length 3]))'],
])("%s reads back to itself", text => {
  expect(expressionText(read(text), nameOf)).toBe(text)
})

test.each([
  ["Cat that eats some Fish", "Cat and (eats some Fish)"],
  ["eats min 1 Thing", "eats min 1"],
  ["inverse eats SOME Fish", "inverse(eats) some Fish"],
  ['age some xsd:integer[= "5"]', "age some xsd:integer[>= 5, <= 5]"],
  ["((Cat))", "Cat"],
])("%s means %s", (text, normal) => {
  expect(expressionText(read(text), nameOf)).toBe(normal)
})

// The last text opens 100,000 parentheses: the reader must refuse it with a message of its own
// before the call stack runs out.
test.each([
  ["eats some", "Expected a class instead of the end of the text (line 1, column 10)"],
  ["Cat and\n Dog", "“Dog” is not the name of a class (line 2, column 2)"],
  ["'sea \\'cat\\'' and Cat", "“sea 'cat'” is not the name of a class (line 1, column 1)"],
  ["'sea cat' some Fish", "“sea cat” is not the name of a property (line 1, column 1)"],
  ["Cat 'sea cat'", "Expected the end instead of “sea cat” (line 1, column 5)"],
  ["eats min many Fish", "Expected a number instead of “many” (line 1, column 10)"],
  ["(".repeat(100_000), "This is nested too deeply (line 1, column"],
])("refuses %.30s", (text, message) => {
  expect(() => read(text)).toThrow(message)
})
