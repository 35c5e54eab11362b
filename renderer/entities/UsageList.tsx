/*
 * Shows usage entries as rows that can be narrowed by text and by kind. The entries pass through
 * one memoised filter, and both the rows and the numbers beside the switches come from its result.
 * The text filter is state of the list itself, whereas the hidden kinds belong to the caller and
 * are changed through `setHiddenKinds`. In a row, `UsedBy` shows where the use is and can lead
 * there, and `Statement` shows what is said.
 */
import { useMemo, useState } from "react"
import type { EntityWord, UsageEntry } from "../../protocol/entities.ts"
import { hasWords } from "../../protocol/searchWords.ts"
import { CheckBox } from "../ui/CheckBox.tsx"
import { classNames } from "../ui/classNames.ts"
import { SearchInput } from "../ui/SearchInput.tsx"
import { VirtualList } from "../ui/VirtualList.tsx"
import type { Navigate } from "./ManchesterDefinition.tsx"

export interface ShownUsages {
  readonly entries: readonly UsageEntry[]
  /**
   * From the `type` of an entry to the name on its switch; the order of the map is the order of
   * the switches. An entry whose type is not in it has no switch here, but is still listed.
   */
  readonly kinds: ReadonlyMap<string, string>
  /** Of the used entity. */
  readonly label: string
  readonly onNavigate: Navigate | undefined
}

interface UsageListProps extends ShownUsages {
  readonly emptyText: string
  /**
   * Holds what is unticked, not what is ticked, so an empty set shows every kind.
   */
  readonly hiddenKinds: ReadonlySet<string>
  readonly setHiddenKinds: (kinds: ReadonlySet<string>) => void
}

/** The uses of an entity in one list, with a switch for each kind. */
export function UsageList(props: UsageListProps) {
  const { entries, kinds, label, onNavigate, hiddenKinds, setHiddenKinds } = props
  // Lost when the list is mounted anew, as happens in `UsageTab` when its key changes with the
  // entity; `hiddenKinds` outlives that.
  const [filter, setFilter] = useState("")
  const shown = useMemo(() => {
    // The words are looked for in the same name that the row shows, so an entry without a label is
    // found by its subject.
    return entries.filter(entry => !hiddenKinds.has(entry.type) && hasWords(nameOf(entry), filter))
  }, [entries, filter, hiddenKinds])
  const toggle = (kind: string) => {
    // Works on a copy, because the set is the caller's state and a new object is what makes React
    // and the memo above notice. `delete` tells whether the kind was in it: with "A" hidden,
    // toggling "A" empties the set, and toggling "A" again adds it back.
    const kinds = new Set(hiddenKinds)
    if (!kinds.delete(kind)) kinds.add(kind)
    setHiddenKinds(kinds)
  }
  return (
    <>
      <div className="shrink-0 border-b border-line @container">
        <div className="flex flex-col gap-2 px-4 py-2">
          <div className="flex items-center gap-3">
            <p className="min-w-0 flex-1 truncate">
              Found <b className="font-semibold tabular-nums">{entries.length.toLocaleString()}</b> uses of{" "}
              <bdi>{label}</bdi>
            </p>
            <SearchInput
              className="w-36 @min-[480px]:w-56"
              placeholder="Filter usages..."
              value={filter}
              onChange={setFilter}
            />
          </div>
          <fieldset className="flex flex-wrap gap-x-3 gap-y-0.5 text-sm @min-[480px]:grid @min-[480px]:grid-cols-[repeat(auto-fill,minmax(8.75rem,1fr))] @min-[480px]:gap-x-1">
            <legend className="sr-only">Kinds of use</legend>
            {[...kinds].map(([kind, name]) => {
              // Counted after filtering, so the number follows the typed text, and an unticked
              // kind reads 0 and turns faint. The total above counts all entries regardless.
              const count = shown.filter(({ type }) => type === kind).length
              return (
                <CheckBox
                  key={kind}
                  label={`${name} (${count.toLocaleString()})`}
                  checked={!hiddenKinds.has(kind)}
                  onChange={() => toggle(kind)}
                  className={count > 0 ? "text-ink" : "text-faint"}
                />
              )
            })}
          </fieldset>
        </div>
      </div>
      {shown.length === 0 ? (
        <p className="px-4 py-6 text-center text-faint">{props.emptyText}</p>
      ) : (
        <VirtualList
          items={shown}
          rowHeight={24}
          measured
          plainUpTo={100}
          className="@container py-1"
          itemKey={(_, index) => String(index)}
          renderItem={entry => <UsageRow entry={entry} onNavigate={onNavigate} />}
        />
      )}
    </>
  )
}

function UsageRow({
  entry,
  onNavigate,
}: {
  readonly entry: UsageEntry
  readonly onNavigate: Navigate | undefined
}) {
  // `type` may be empty, in which case the row says "annotation". An empty `context` gives way to
  // `value`, too.
  const { type, subject, subjectType, context, value } = entry
  return (
    <div className="flex items-baseline gap-3 px-4 py-0.5 hover:bg-hover">
      <span className="w-36 shrink-0 truncate text-xs text-muted uppercase">
        {type ? type.replaceAll("_", " ") : "annotation"}
      </span>
      <div className="min-w-0 flex-1 gap-3 select-text @min-[640px]:flex">
        <div className="shrink-0 @min-[640px]:w-52">
          <UsedBy name={nameOf(entry)} iri={subject} type={subjectType} onNavigate={onNavigate} />
        </div>
        <div className="min-w-0 wrap-anywhere text-muted">
          <Statement text={context || value} />
        </div>
      </div>
    </div>
  )
}

/**
 * The outer group captures, so `split` keeps the quoted parts in its result. A backslash takes the
 * next character with it, so an escaped quote does not end the part. Double quotes may be empty,
 * single ones need at least one character.
 */
const quoted = /("(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)+')/

/** Each name and value in quotes has its own reading direction. */
export function Statement({ text = "" }: { readonly text: string | undefined }) {
  // With one capturing group the quoted parts stand at the odd places: `a "b" c` splits into `a `,
  // `"b"` and ` c`, and the middle one, index 1, is isolated. Text that starts with a quote yields
  // an empty part first, so the count still holds.
  return text.split(quoted).map((part, index) => (index % 2 === 1 ? <bdi key={index}>{part}</bdi> : part))
}

/** One end of a use; an entity leads to its editor. */
export function UsedBy({
  name,
  iri,
  type,
  onNavigate,
  className,
}: {
  readonly name: string
  readonly iri: string
  readonly type: EntityWord | undefined
  readonly onNavigate: Navigate | undefined
  readonly className?: string
}) {
  const look = classNames("wrap-anywhere", className)
  // Without a type there is no telling which editor to open, so the name stays plain text.
  if (!type || !onNavigate) return <span className={look}>{name}</span>
  return (
    <button
      type="button"
      title={iri}
      className={classNames(
        look,
        // Its first line stands beside the kind of use, not its last one.
        "cursor-pointer text-left align-top underline decoration-line-strong underline-offset-[3px] hover:decoration-current",
      )}
      onClick={() => onNavigate(iri, type)}
    >
      {name}
    </button>
  )
}

/**
 * An empty label counts as none, hence `||` and not `??`.
 */
function nameOf({ subjectLabel, subject }: UsageEntry): string {
  return subjectLabel || subject || ""
}
