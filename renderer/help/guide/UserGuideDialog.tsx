/*
 * Shows the user guide in a dialog, with one edition for the desktop and another for the browser.
 * An edition is plain data: sections made of subsections, which in turn hold items, groups and a
 * box, and each level has a component of its own. The set of open section keys is the only state,
 * and the headers, the navigation and the button for all sections work by replacing it. Texts
 * carry a small markup for emphasis and warning signs, which `marked` turns into elements.
 */
import {
  BookOpen,
  ChevronDown,
  ChevronRight,
  CircleAlert,
  CircleCheck,
  Sparkles,
  TriangleAlert,
  X,
} from "lucide-react"
import { type ReactNode, useState } from "react"
import { isDesktopApp } from "../../core/hostEnvironment.ts"
import { Button } from "../../ui/Button.tsx"
import { classNames } from "../../ui/classNames.ts"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { desktopEdition } from "./desktopEdition.ts"
import type {
  GuideBox,
  GuideEdition,
  GuideItem,
  GuideSection,
  GuideText,
  Subsection,
} from "./guideContent.ts"
import { webEdition } from "./webEdition.ts"

interface UserGuideProps {
  readonly isOpen: boolean
  readonly onClose: () => void
}

/**
 * Closing unmounts the guide, so it starts again with only the first section open the next time.
 */
export function UserGuideDialog({ isOpen, onClose }: UserGuideProps) {
  if (!isOpen) return null
  return <Guide edition={isDesktopApp() ? desktopEdition : webEdition} onClose={onClose} />
}

function Guide({ edition, onClose }: { readonly edition: GuideEdition; readonly onClose: () => void }) {
  const { sections, quickReference } = edition
  // Taking a slice instead of the first element also copes with an edition that has no sections.
  const [open, setOpen] = useState<ReadonlySet<string>>(new Set(sections.slice(0, 1).map(({ key }) => key)))
  // Comparing sizes is enough as long as the keys are unique and the set holds nothing but keys of
  // this edition.
  const isAllOpen = open.size === sections.length

  // A new set is built each time, because React would skip the update if the same object came back
  // changed.
  const toggleGuideSection = (key: string) =>
    setOpen(before => new Set(before.has(key) ? [...before].filter(each => each !== key) : [...before, key]))
  const toggleAllGuideSections = () => setOpen(new Set(isAllOpen ? [] : sections.map(({ key }) => key)))
  const jumpToGuideSection = ({ key, anchorId }: GuideSection) => {
    // Closes every other section too, so the target is the only one open.
    setOpen(new Set([key]))
    // Its content must be there first.
    setTimeout(() => {
      const section = document.getElementById(anchorId)
      // A missing anchor makes this and the next step do nothing.
      section?.scrollIntoView({ behavior: "smooth" })
      // The first button inside a section is its header. Without `preventScroll` the focus would
      // make the browser jump and disturb the smooth scrolling.
      section?.querySelector("button")?.focus({ preventScroll: true })
    }, 100)
  }

  return (
    <DialogFrame
      width="large"
      title="Kelvarin User Guide"
      icon={<BookOpen size={18} />}
      closesOnBackdrop={false}
      closesOnEscape={false}
      onClose={onClose}
      actions={
        <Button size="small" onClick={toggleAllGuideSections}>
          {isAllOpen ? "Collapse All" : "Expand All"}
        </Button>
      }
    >
      <p className="border-l-2 border-info pl-3 text-muted">
        Welcome to Kelvarin Studio. The sections follow the order of the work, and each says what to do and
        what to avoid.
      </p>
      <nav aria-label="Quick Navigation" className="rounded border border-line bg-sunken p-3">
        <h3 className="mb-1.5 font-medium">Quick Navigation</h3>
        <ul className="grid grid-cols-[repeat(auto-fill,minmax(220px,1fr))] gap-x-2">
          {sections.map((section, index) => (
            <li key={section.key}>
              <button
                type="button"
                className="flex w-full items-center gap-2 rounded px-2 py-1 text-left text-muted hover:bg-hover hover:text-ink"
                onClick={() => jumpToGuideSection(section)}
              >
                <section.icon size={14} aria-hidden className="shrink-0 text-accent" />
                {index + 1}. {section.navigationLabel}
              </button>
            </li>
          ))}
        </ul>
      </nav>
      {sections.map((section, index) => {
        // The content is in the page only while its section is open, which is why jumping has to
        // open it before it scrolls.
        const isOpen = open.has(section.key)
        const Chevron = isOpen ? ChevronDown : ChevronRight
        return (
          <section key={section.key} id={section.anchorId} className="shrink-0 rounded border border-line">
            <button
              type="button"
              aria-expanded={isOpen}
              className="flex w-full items-center gap-2 rounded px-3 py-2 text-left font-medium hover:bg-hover"
              onClick={() => toggleGuideSection(section.key)}
            >
              <Chevron size={15} aria-hidden className="text-faint" />
              <section.icon size={15} aria-hidden className="text-accent" />
              {index + 1}. {section.headerTitle}
            </button>
            {isOpen && (
              <div className="flex flex-col gap-4 border-t border-line px-4 py-3">
                {section.content.map(part => (
                  <SubsectionView key={part.title} subsection={part} />
                ))}
              </div>
            )}
          </section>
        )
      })}
      <div className="shrink-0 rounded border border-line bg-sunken p-3">
        <h3 className="mb-1.5 font-medium">Quick Reference</h3>
        <ul className="grid grid-cols-[repeat(auto-fit,minmax(200px,1fr))] gap-2">
          {quickReference.map(({ caption, text }) => (
            <li key={caption} className="rounded border border-line bg-surface px-3 py-2">
              <strong>{caption}</strong>
              <div className="text-muted">{marked(text)}</div>
            </li>
          ))}
        </ul>
      </div>
    </DialogFrame>
  )
}

/**
 * Needs an entry for each kind a subsection can have, as the lookup below has no fallback.
 */
const subsectionLooks = {
  practice: { Icon: CircleCheck, ink: "text-success" },
  pitfalls: { Icon: CircleAlert, ink: "text-error" },
  possibilities: { Icon: Sparkles, ink: "text-notable" },
}

/**
 * Items, groups and box are each optional and appear in this order, whichever of them are present.
 */
function SubsectionView({
  subsection: { kind, title, items, groups, box },
}: {
  readonly subsection: Subsection
}) {
  const { Icon, ink } = subsectionLooks[kind]
  return (
    <div className="flex flex-col gap-2">
      <h4 className="flex items-center gap-1.5 font-medium">
        <Icon size={14} aria-hidden className={ink} /> {title}
      </h4>
      {items && <Items items={items} />}
      {groups?.map(group => (
        <div key={group.title} className="ml-1 border-l-2 border-line pl-3">
          <h5 className="mb-0.5 flex items-center gap-1.5 font-medium">
            <group.icon size={14} aria-hidden className="text-faint" /> {group.title}
          </h5>
          <Items items={group.items} />
        </div>
      ))}
      {box && <Box box={box} />}
    </div>
  )
}

function Items({ items }: { readonly items: readonly GuideItem[] }) {
  return (
    <ul className="flex flex-col gap-0.5 pl-5">
      {items.map(item => {
        // An item is either a plain text or a pair of lead and text. The lead, or else the text,
        // is also the React key, so it must not occur twice in one list.
        const [lead, text] = typeof item === "string" ? [undefined, item] : item
        return (
          <li key={lead ?? text} className={classNames("text-muted", lead ? "list-disc" : "list-['◇_']")}>
            {lead && <strong className="font-medium text-ink">{lead}: </strong>}
            {marked(text)}
          </li>
        )
      })}
    </ul>
  )
}

/**
 * Looked up by the kind of the box without a fallback, so a new kind needs its classes here.
 */
const boxLooks = {
  example: "border-success bg-success/8",
  tip: "border-transparent bg-info/8",
  warning: "border-error bg-error/8",
  recommendation: "border-accent bg-accent-tint",
  information: "border-info bg-info/8",
}

function Box({ box: { kind, caption, lines } }: { readonly box: GuideBox }) {
  return (
    <div className={classNames("rounded border-l-2 px-3 py-2", boxLooks[kind])}>
      <strong className="flex items-center gap-1.5 font-medium">
        {kind === "warning" && <TriangleAlert size={14} aria-hidden className="text-error" />}
        {caption}
      </strong>
      {lines.map(line => (
        <div key={line} className={kind === "example" ? "font-mono text-sm" : undefined}>
          {marked(line)}
        </div>
      ))}
    </div>
  )
}

/**
 * The keys must match the signs in the pattern of `marked` character for character, or the sign
 * vanishes from the text. The labels tell screen readers what the icon means.
 */
const signs: Readonly<Record<string, ReactNode>> = {
  "❌": <X size={13} aria-label="Avoid" className="mr-1 mb-0.5 inline text-error" />,
  "⚠️": <TriangleAlert size={13} aria-label="Unwise" className="mr-1 mb-0.5 inline text-warning" />,
}

function marked(text: GuideText): ReactNode[] {
  // Splitting by a pattern with two groups gives a cycle of three: plain text, bracketed words,
  // sign. "Use [Save] now" becomes "Use ", "Save", undefined, " now", so index 1 is set in bold
  // and index 2 renders nothing. "❌ Do this" becomes an empty text, undefined, the sign and "Do
  // this"; the space after the sign is swallowed and the icon's margin takes its place. The lazy
  // match keeps two bracketed words in one line apart.
  return text.split(/\[(.+?)\]|(❌|⚠️) /).map((part, index) =>
    index % 3 === 1 && part ? (
      <strong key={index} className="font-medium text-ink">
        {part}
      </strong>
    ) : index % 3 === 2 && part ? (
      <span key={index}>{signs[part]}</span>
    ) : (
      part
    ),
  )
}
