/*
 * Lets the user assemble an ordered list of object properties and hands it over as IRIs on
 * confirmation. The dialog holds the chain as its only editable data; the list on the left appends
 * to it through a callback, and the right side removes links and previews the result. Properties
 * are first relabelled and sorted, and that one list then serves the search, the rows and the
 * names shown in the chain. Labels that several properties share get their IRI written beside
 * them.
 */
import { PanelLeftClose, PanelLeftOpen, Plus, X } from "lucide-react"
import { useMemo, useState } from "react"
import { compareAsRead } from "../../protocol/sortKeyOf.ts"
import { shortIriName } from "../core/iriNames.ts"
import { useNameOf } from "../hierarchy/EntityNames.ts"
import { bestMatch } from "../hierarchy/hierarchyFilter.ts"
import type { PropertyItem } from "../ontology/propertyItem.ts"
import { classNames } from "../ui/classNames.ts"
import { IconButton } from "../ui/IconButton.tsx"
import { SearchInput } from "../ui/SearchInput.tsx"
import { sharedLabels } from "../ui/sharedLabels.ts"
import { VirtualList } from "../ui/VirtualList.tsx"
import { whileOpen } from "../ui/whileOpen.tsx"
import { PickerFrame } from "./PickerFrame.tsx"
import { type SearchedOntology, useTreeSearch } from "./useTreeSearch.ts"

interface PropertyChainDialogProps extends SearchedOntology {
  readonly onClose: () => void
  /** Takes the IRIs of the chain, at least two; an inverse property is "inverse({IRI})". */
  readonly onConfirm: (chain: readonly string[]) => unknown
  readonly properties: readonly PropertyItem[]
  readonly title?: string
  /**
   * Only the starting value of the chain: it seeds the state when the dialog mounts, and a later
   * change of this prop does not reach a dialog that is already mounted.
   */
  readonly initialChain?: readonly string[]
}

/** Puts properties into an order: the left side of a property chain axiom. */
export const PropertyChainDialog = whileOpen(OpenDialog)

/**
 * The two-link minimum is enforced through canConfirm, so onConfirm receives the chain exactly as
 * it stands, in order and with repeats. Hiding the left list unmounts PropertyList, while the
 * chain survives because its state lives here.
 */
function OpenDialog(props: PropertyChainDialogProps) {
  const { title = "Create Property Chain", initialChain = [] } = props
  const properties = useNamed(props.properties)
  // Links are told apart by position, not by IRI, since the same property may occur twice. Removal
  // therefore filters by index: dropping position 0 from [a, b, a] leaves [b, a]. Every change
  // sets a new array, as React needs to see a difference.
  const [chain, setChain] = useState(initialChain)
  const [isListShown, setListShown] = useState(true)
  // Turns a link into the name to display, calling itself for what stands inside an inverse. With
  // a property labelled hasParent, "inverse(IRI)" gives "inverse (hasParent)". An IRI that is not
  // among the properties, say from initialChain, falls back to its short form instead of failing.
  const nameOf = (link: string): string => {
    // The greedy group runs to the last closing bracket, so "inverse(inverse(X))" yields
    // "inverse(X)" and the recursion peels off one layer at a time. IRIs that contain brackets
    // themselves stay whole for the same reason.
    const inverse = /^inverse\((.*)\)$/.exec(link)?.[1]
    if (inverse) return `inverse (${nameOf(inverse)})`
    return properties.find(({ id }) => id === link)?.label ?? shortIriName(link)
  }
  const shared = sharedLabels(properties)
  // Zero links would also give the plural, but the status line shows its own hint in that case.
  const noun = chain.length === 1 ? "property" : "properties"

  return (
    <PickerFrame
      title={title}
      width="large"
      closesOnBackdrop={false}
      canConfirm={chain.length >= 2}
      onConfirm={() => props.onConfirm(chain)}
      onClose={props.onClose}
      status={
        chain.length === 0
          ? "Select at least 2 properties to create a chain"
          : `${chain.length} ${noun} in chain`
      }
    >
      <div className="flex min-h-0 flex-1 border-y border-line">
        <section
          aria-labelledby="chain-properties"
          className={classNames("flex min-w-0 flex-col border-r border-line", isListShown && "flex-1")}
        >
          <div className="flex items-center px-3 pt-1">
            <h3 id="chain-properties" className="min-w-0 flex-1 truncate font-medium">
              Property Hierarchy
            </h3>
            <IconButton
              label={isListShown ? "Hide properties" : "Show properties"}
              icon={isListShown ? <PanelLeftClose size={15} /> : <PanelLeftOpen size={15} />}
              onClick={() => setListShown(!isListShown)}
            />
          </div>
          {isListShown && (
            <PropertyList
              {...{ properties, shared }}
              copy={props.copy}
              onAdd={id => setChain([...chain, id])}
            />
          )}
        </section>
        <section
          aria-label="Property Chain"
          className="flex min-w-0 flex-1 flex-col gap-2 overflow-y-auto p-3"
        >
          <h3 className="font-medium">Property Chain</h3>
          <p className="text-sm text-muted">
            Build a chain by selecting properties from the left. Order matters!
          </p>
          {chain.length === 0 && (
            <p className="py-6 text-center text-faint">No properties added to chain yet</p>
          )}
          <ol className="flex flex-col">
            {chain.map((link, position) => (
              <li key={position}>
                {position > 0 && <div className="text-center font-mono text-faint">o</div>}
                <div className="flex items-center rounded border border-line bg-sunken pl-2" title={link}>
                  <span className="min-w-0 flex-1 truncate font-mono">
                    {nameOf(link)} {shared.has(nameOf(link)) && <Iri>{link}</Iri>}
                  </span>
                  <IconButton
                    label={`Remove ${nameOf(link)}, position ${position + 1}`}
                    icon={<X size={14} />}
                    onClick={() => setChain(chain.filter((_, other) => other !== position))}
                  />
                </div>
              </li>
            ))}
          </ol>
          {chain.length > 0 && (
            <div role="status" className="text-sm">
              <span className="text-muted">Chain Preview:</span>{" "}
              <span className="font-mono wrap-break-word">{chain.map(nameOf).join(" o ")}</span>
            </div>
          )}
        </section>
      </div>
    </PickerFrame>
  )
}

/** As the tree calls them, and in that order. */
function useNamed(properties: readonly PropertyItem[]): readonly PropertyItem[] {
  // Labels are replaced before sorting, so the order, the search and the check for shared labels
  // all work on the names the user sees.
  const nameOf = useNameOf()
  // The sort works in place, which is harmless only because map has just made a new array; sorting
  // the prop directly would reorder the caller's list. The memo keeps the array's identity until
  // the properties or the naming function change.
  return useMemo(
    () =>
      properties
        .map(property => ({ ...property, label: nameOf(property) }))
        .sort((one, other) => compareAsRead(one.label, other.label)),
    [properties, nameOf],
  )
}

function Iri({ children }: { readonly children: string }) {
  return <span className="text-xs text-faint">{children}</span>
}

/**
 * The addable properties with their search. A click on a row and Enter in the search field both
 * end in onAdd, and a property stays in the list after it was added, so it can be added again.
 */
function PropertyList({
  properties,
  copy,
  shared,
  onAdd,
}: Pick<PropertyChainDialogProps, "properties" | "copy"> & {
  /** The labels that do not tell which property is meant. */
  readonly shared: ReadonlySet<string>
  readonly onAdd: (iri: string) => void
}) {
  // Matches may be undefined, hence the empty default, which lets the Enter handler pass them on
  // without a check.
  const {
    query,
    setQuery,
    matches = [],
    tree: shown,
  } = useTreeSearch({ kind: "ObjectProperties", copy, tree: properties })
  // The 26 given as row height and the 26 pixel height of the button belong together; change both
  // or neither.
  return (
    <>
      <div className="p-2">
        <SearchInput
          placeholder="Search properties..."
          value={query}
          onChange={setQuery}
          onEnter={() => {
            // When no match comes back, Enter does nothing and the chain stays as it is.
            const match = bestMatch(matches, query)
            if (match) onAdd(match.id)
          }}
        />
      </div>
      {shown.length === 0 && <p className="py-4 text-center text-faint">No properties found</p>}
      <VirtualList
        items={shown}
        rowHeight={26}
        plainUpTo={100}
        itemKey={({ id }) => id}
        renderItem={({ id, label }) => (
          <button
            type="button"
            title={id}
            onClick={() => onAdd(id)}
            className="flex h-[26px] w-full items-center gap-2 px-3 text-left hover:bg-hover focus-visible:-outline-offset-2"
          >
            <span className="min-w-0 flex-1 truncate font-mono">
              {label} {shared.has(label) && <Iri>{id}</Iri>}
            </span>
            <Plus size={14} aria-hidden className="shrink-0 text-faint" />
          </button>
        )}
      />
    </>
  )
}
