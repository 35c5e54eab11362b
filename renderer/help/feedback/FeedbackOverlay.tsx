/*
 * Puts the feedback form over the application when the address or a page event asks for it. The
 * route in state decides everything: null shows only the children, anything else adds the dialog
 * and makes the children inert. It is read from the location at the start and on each history or
 * hash change, while the form's own buttons update both the address and the state.
 */
import { type ReactNode, useEffect, useState } from "react"
import { type FeedbackKind, type FeedbackRoute, onPageEvent } from "../../../protocol/pageEvents.ts"
import {
  closeFeedbackPage,
  feedbackRouteFromLocation,
  replaceFeedbackRoute,
} from "../../core/addresses/feedbackRoutes.ts"
import { screenOnDemand } from "../../ui/screenOnDemand.tsx"

const FeedbackForm = screenOnDemand(async () => (await import("./FeedbackForm.tsx")).FeedbackForm)

const titles: Readonly<Record<FeedbackKind, string>> = {
  bug: "Report a Bug",
  feature: "Request a Feature",
}

/** Lies over whatever the application shows, and leaves it as it is: no key reaches what is covered. */
export function FeedbackOverlay({ children }: { readonly children?: ReactNode }) {
  const [route, setRoute] = useState<FeedbackRoute | null>(feedbackRouteFromLocation)
  const kind = route?.type

  useEffect(() => {
    const follow = () => setRoute(feedbackRouteFromLocation())
    const unsubscribe = onPageEvent("navigate-feedback", setRoute)
    window.addEventListener("popstate", follow)
    window.addEventListener("hashchange", follow)
    return () => {
      unsubscribe()
      window.removeEventListener("popstate", follow)
      window.removeEventListener("hashchange", follow)
    }
  }, [])

  // Switching from bug to feature runs the old cleanup first, so the application's own title is
  // back before it is read again and is never mistaken for a feedback title.
  useEffect(() => {
    if (!kind) return
    const before = document.title
    document.title = titles[kind]
    return () => {
      document.title = before
    }
  }, [kind])

  return (
    <>
      <div inert={route !== null} className="contents">
        {children}
      </div>
      {route && <FeedbackPage route={route} onRouteChange={setRoute} />}
    </>
  )
}

function FeedbackPage({
  route: { type, ...context },
  onRouteChange,
}: {
  readonly route: FeedbackRoute
  readonly onRouteChange: (route: FeedbackRoute | null) => void
}) {
  // Read during the first render, before the covered part turns inert and the form's title field
  // takes the focus. Later it would no longer be the element to return to.
  const [focusBefore] = useState(() => document.activeElement)
  useEffect(
    () => () => {
      if (focusBefore instanceof HTMLElement) focusBefore.focus()
    },
    [focusBefore],
  )
  return (
    <div
      role="dialog"
      aria-modal
      aria-label={titles[type]}
      className="fixed inset-0 top-(--top-bar) z-[950] overflow-y-auto bg-canvas"
    >
      <FeedbackForm
        key={type}
        {...context}
        kind={type}
        onBack={() => {
          closeFeedbackPage()
          onRouteChange(null)
        }}
        onSwitchKind={() => {
          // The type is also the form's key, so the switch mounts a fresh form and what was typed
          // is dropped. The context stays.
          const other = type === "bug" ? "feature" : "bug"
          replaceFeedbackRoute(other, context)
          onRouteChange({ ...context, type: other })
        }}
      />
    </div>
  )
}
