/*
 * Gives the pages around signing in a common layout: a centred card with a heading, a form with
 * one submit button, and a quiet button for going back. The page supplies the content and keeps
 * all the state; these components only draw what they are given and report submits and clicks.
 */
import { ArrowLeft } from "lucide-react"
import type { ReactNode } from "react"
import { ReportIssueButton } from "../../help/ReportIssueButton.tsx"
import { Button } from "../../ui/Button.tsx"
import { ScreenTitle } from "../../ui/ScreenTitle.tsx"

interface EntryPageProps {
  /** Above the card's title, over its whole width. */
  readonly banner?: ReactNode
  readonly icon?: ReactNode
  readonly title: string
  readonly text?: ReactNode
  readonly children?: ReactNode
}

/** The frame of the screens that come before signing in: one card in the middle of the window. */
export function EntryPage({ banner, icon, title, text, children }: EntryPageProps) {
  return (
    <main className="flex h-full flex-col items-center overflow-y-auto p-4">
      <div className="my-auto flex w-full max-w-[400px] shrink-0 flex-col overflow-hidden rounded-lg border border-line bg-surface shadow-raised">
        {banner}
        <div className="flex flex-col gap-4 px-6 py-5">
          <header className="flex flex-col items-center gap-1 text-center">
            {icon && <span className="mb-1 text-accent">{icon}</span>}
            <ScreenTitle className="text-xl">{title}</ScreenTitle>
            {text && <p className="max-w-full wrap-break-word text-muted">{text}</p>}
          </header>
          {children}
        </div>
      </div>
      <ReportIssueButton />
    </main>
  )
}

/** The fields of such a screen, with the button that sends them. */
export function EntryForm({
  action,
  isRunning,
  isReady = true,
  onSubmit,
  children,
}: {
  /** What the button says. */
  readonly action: string
  readonly isRunning: boolean
  /**
   * For conditions of the page's own; left out, only a running request disables the button.
   */
  readonly isReady?: boolean
  readonly onSubmit: () => void
  readonly children: ReactNode
}) {
  return (
    <form
      className="flex flex-col gap-3"
      onSubmit={event => {
        // Without this the browser would send the form itself and load the page anew, losing what
        // was typed. The handler serves both a click on the button and Enter in a field, and the
        // browser calls it only after its own checks, such as `required`, have passed.
        event.preventDefault()
        onSubmit()
      }}
    >
      {children}
      <Button look="primary" size="large" type="submit" busy={isRunning} disabled={isRunning || !isReady}>
        {action}
      </Button>
    </form>
  )
}

/**
 * Meant to stand below the form, not in it: `EntryForm` has its own submit button.
 */
export function BackButton({
  children,
  onClick,
}: {
  readonly children: ReactNode
  readonly onClick: () => void
}) {
  return (
    <Button look="quiet" icon={<ArrowLeft size={14} />} className="self-center" onClick={onClick}>
      {children}
    </Button>
  )
}
