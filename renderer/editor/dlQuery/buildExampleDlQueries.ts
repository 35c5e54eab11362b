/*
 * Writes example queries in Manchester syntax from the names of an ontology. At most two classes,
 * one object property and one data property are picked, and these few names run through all the
 * examples. Examples that need a property are left out when there is none, and a group that ends
 * up empty is dropped. The result depends on the arguments alone, so callers may memoize it.
 */
import type { EntityName } from "../../../protocol/entities.ts"
import { quotedWhereNeeded } from "../../../protocol/expressionNames.ts"

interface ExampleQuery {
  readonly name: string
  readonly expression: string
  readonly description: string
}

interface ExampleGroup {
  readonly title: string
  readonly queries: readonly ExampleQuery[]
}

/** Queries to begin with, if possible about entities whose names can stand in an expression as they are. */
export function buildExampleDlQueries(
  classes: readonly EntityName[],
  objectProperties: readonly EntityName[],
  dataProperties: readonly EntityName[],
): readonly ExampleGroup[] {
  // No class gives Thing twice, and a single class Cone gives Cone twice. The class examples can
  // therefore always be written, if with a repeated name as in "Cone or Cone".
  const [one = "Thing", other = one] = names(classes, 2)
  // Undefined when there is no usable property; unlike the classes, properties get no substitute.
  const [property] = names(objectProperties, 1)
  const [value] = names(dataProperties, 1)
  const groups: readonly ExampleGroup[] = [
    {
      title: "Basic Class Queries",
      queries: [
        example("Simple class", one, `Find all subclasses/instances of ${one}`),
        example("Union (or)", `${one} or ${other}`, `Either ${one} or ${other}`),
        example("Complement (not)", `not ${one}`, `Everything that is not a ${one}`),
      ],
    },
    {
      title: "Existential Restrictions (some)",
      queries: [
        ...about(property, name => [
          example("Has some relation", `${name} some ${other}`, `Things with ${name} to some ${other}`),
        ]),
        ...about(value, name => [
          example("Has some data", `${name} some xsd:integer`, `Things with some ${name} value`),
        ]),
      ],
    },
    {
      title: "Universal Restrictions (only)",
      queries: about(property, name => [
        example("Only restriction", `${name} only ${one}`, `Things where all ${name} are ${one}`),
        example(
          "Intersection + only",
          `${one} and ${name} only ${other}`,
          `${one} with ${name} only to ${other}`,
        ),
      ]),
    },
    {
      title: "Cardinality Restrictions",
      queries: about(property, name => [
        example("Minimum", `${name} min 1`, "Things with at least 1 relation"),
        example("Maximum", `${name} max 3`, "Things with at most 3 relations"),
        example("Exactly", `${name} exactly 2`, "Things with exactly 2 relations"),
        example("Qualified cardinality", `${name} min 1 ${one}`, `At least 1 ${name} to ${one}`),
      ]),
    },
    {
      title: "Complex Expressions",
      queries: [
        example("Intersection (and)", `${one} and ${other}`, `Things that are both ${one} and ${other}`),
        ...about(property, name => [
          example(
            "Nested restriction",
            `${one} and ${name} some ${other}`,
            `${one} with ${name} to some ${other}`,
          ),
          example(
            "Inverse property",
            `inverse(${name}) some ${one}`,
            `Things that are ${name} target of some ${one}`,
          ),
        ]),
      ],
    },
  ]
  // Without any properties, just the basic and the complex group remain. A data property alone
  // also keeps the one about "some".
  return groups.filter(({ queries }) => queries.length > 0)
}

function example(name: string, expression: string, description: string): ExampleQuery {
  return { name, expression, description }
}

/**
 * Writes the examples about a property if there is one, else none. The callback receives the name
 * as a definite string, so the templates can never print "undefined".
 */
function about(
  name: string | undefined,
  write: (name: string) => readonly ExampleQuery[],
): readonly ExampleQuery[] {
  return name === undefined ? [] : write(name)
}

/**
 * Picks up to `count` names ready for use in an expression, those without spaces first and
 * otherwise in the given order.
 */
function names(entities: readonly EntityName[], count: number): readonly string[] {
  // Entities without a label are skipped, and so are the built-in Thing and the top properties,
  // which would make empty examples.
  const labels = entities
    .filter(({ id, label }) => label && !/owl#(Thing|top)/.test(id))
    .map(({ label }) => label)
  const isPlain = (label: string) => !/\s/.test(label)
  // Quoting happens after the sorting, and only for labels with white space: Ice cream becomes
  // 'Ice cream'.
  const quoted = labels.filter(label => !isPlain(label)).map(quotedWhereNeeded)
  // Repeated names go before the list is cut. Were it cut first, two classes that are both called
  // Cone would use up both places, although another name was to be had.
  return [...new Set([...labels.filter(isPlain), ...quoted])].slice(0, count)
}
