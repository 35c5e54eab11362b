/*
 * Renders a bar of hints: a fixed one on dragging, one for each hierarchy view and one for adding
 * a subclass. Keys and titles are read from hierarchyCommands.ts, so a change there shows here
 * without an edit. It only displays the keys and handles none itself.
 */
import { Lightbulb } from "lucide-react"
import { keyLabel } from "../ui/command.ts"
import { addSubclass, hierarchyViews } from "./hierarchyCommands.ts"

/** Says below the class tree what it can do. */
export function HierarchyTip() {
  // Each part begins with its separator, which is cut off where a line begins.
  const part = "-ml-px border-l border-line-strong px-2 leading-4 whitespace-nowrap"
  // Shown from the medium width on and only if the window is at least 560px high, which leaves low
  // windows to the tree.
  return (
    <div className="hidden shrink-0 overflow-hidden border-t border-line px-1 py-1.5 text-xs text-faint md:[@media(min-height:560px)]:block">
      <p className="flex flex-wrap gap-y-1 overflow-hidden">
        <span className={part}>
          <Lightbulb size={11} aria-hidden className="mr-0.5 mb-0.5 inline" />
          <b className="font-semibold">Tip:</b> Drag & drop to reorganize
        </span>
        {hierarchyViews.map(({ key, title }) => (
          <span key={key} className={part}>
            <Key>{key}</Key> {title}
          </span>
        ))}
        <span className={part}>
          <Key>{keyLabel(addSubclass.keys[0])}</Key> {addSubclass.name}
        </span>
      </p>
    </div>
  )
}

function Key({ children }: { readonly children: string }) {
  return (
    <kbd className="rounded-sm border border-line-strong bg-sunken px-1 font-sans text-muted">{children}</kbd>
  )
}
