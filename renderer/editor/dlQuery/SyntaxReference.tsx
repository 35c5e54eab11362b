/**
 * Explains the keywords of Manchester syntax in a fixed table beside the query. The table is data
 * and the component only draws it, so a keyword is added by adding a pair.
 */
const groups: readonly {
  /**
   * Serves as the React key too, so no two groups may have the same title.
   */
  readonly title: string
  /**
   * The meaning may be missing, as in the examples, which explain themselves. A keyword is the key
   * of its row and must be unique within its group.
   */
  readonly entries: readonly (readonly [keyword: string, meaning?: string])[]
}[] = [
  {
    title: "Logical Operators:",
    entries: [
      ["and", "Intersection"],
      ["or", "Union"],
      ["not", "Complement"],
    ],
  },
  {
    title: "Restrictions:",
    entries: [
      ["some", "Existential (∃)"],
      ["only", "Universal (∀)"],
      ["value", "Has value"],
    ],
  },
  {
    title: "Cardinality:",
    entries: [
      ["min N", "At least N"],
      ["max N", "At most N"],
      ["exactly N", "Exactly N"],
    ],
  },
  { title: "Examples:", entries: [["Person and hasAge some integer"], ["hasChild min 2 Woman"]] },
]

/**
 * Where an entry has no meaning, the dash before it is left out as well.
 */
export function SyntaxReference() {
  return (
    <section className="rounded bg-sunken px-3 py-2 text-sm">
      <h3 className="font-medium">Manchester OWL Syntax Quick Reference</h3>
      <div className="mt-1 grid grid-cols-[repeat(auto-fit,minmax(10rem,1fr))] gap-x-4 gap-y-2">
        {groups.map(({ title, entries }) => (
          <div key={title}>
            <h4 className="text-faint">{title}</h4>
            <ul>
              {entries.map(([keyword, meaning]) => (
                <li key={keyword} className="text-muted">
                  <code className="font-mono text-ink">{keyword}</code>
                  {meaning && ` - ${meaning}`}
                </li>
              ))}
            </ul>
          </div>
        ))}
      </div>
    </section>
  )
}
