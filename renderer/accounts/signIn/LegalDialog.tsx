/*
 * Shows the terms or the privacy policy in a dialog. The two exported components differ only in
 * the text and icon they pass to `LegalDialog`, which lays out the sections and leaves the inline
 * parts to `Paragraph`. Whether it is open is up to the parent.
 */
import { FileText, Shield } from "lucide-react"
import type { ReactNode } from "react"
import { Button } from "../../ui/Button.tsx"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { type LegalParagraph, type LegalText, privacyPolicy, termsAndConditions } from "./legalTexts.ts"

interface LegalDialogProps {
  readonly isOpen: boolean
  readonly onClose: () => void
}

export function TermsModal(props: LegalDialogProps) {
  return <LegalDialog {...props} text={termsAndConditions} icon={<FileText size={18} />} />
}

export function PrivacyPolicyModal(props: LegalDialogProps) {
  return <LegalDialog {...props} text={privacyPolicy} icon={<Shield size={18} />} />
}

function LegalDialog({
  isOpen,
  onClose,
  text,
  icon,
}: LegalDialogProps & { readonly text: LegalText; readonly icon: ReactNode }) {
  // A closed dialog mounts nothing, so each opening starts with a fresh frame and the focus on
  // Close.
  if (!isOpen) return null
  // The section numbers come from the position, so the first title gets "1. " and moving a section
  // renumbers the rest; the texts should carry no numbers themselves. Titles serve as keys and
  // must differ within one text, as must the items of one list. A part that has a `list` becomes
  // bullets, any other a paragraph.
  return (
    <DialogFrame
      title={text.title}
      subtitle={`Effective date: ${text.effectiveDate}`}
      icon={icon}
      className="max-h-[85vh]"
      closesOnEscape={false}
      onClose={onClose}
      footer={
        // Not the first link in the text, which would scroll there.
        <Button autoFocus onClick={onClose}>
          Close
        </Button>
      }
    >
      {text.sections.map(({ title, content }, index) => (
        <section key={title} className="flex flex-col gap-1.5">
          <h3 className="font-semibold">{`${index + 1}. ${title}`}</h3>
          {content.map((part, place) =>
            "list" in part ? (
              <ul key={place} className="ml-5 flex list-disc flex-col gap-1 text-muted">
                {part.list.map(item => (
                  <li key={item.text}>
                    <Paragraph {...item} />
                  </li>
                ))}
              </ul>
            ) : (
              <p key={place} className="text-muted">
                <Paragraph {...part} />
              </p>
            ),
          )}
        </section>
      ))}
    </DialogFrame>
  )
}

/**
 * Puts the optional label, with its colon, before the text and the optional mail link after it. It
 * brings no block element of its own, so it fits in both `li` and `p`.
 */
function Paragraph({ label, text, address }: LegalParagraph) {
  return (
    <>
      {label && <strong className="font-semibold text-ink">{label}: </strong>}
      {text}
      {address && (
        <>
          {" "}
          <a href={`mailto:${address}`} className="text-accent">
            {address}
          </a>
        </>
      )}
    </>
  )
}
