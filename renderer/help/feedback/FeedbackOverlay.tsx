import { useEffect, useState } from "react"
import { type FeedbackKind, type FeedbackRoute, onPageEvent } from "../../../protocol/pageEvents.ts"
import {
  closeFeedbackPage,
  feedbackRouteFromLocation,
  replaceFeedbackRoute,
} from "../../core/feedbackRoutes.ts"
import { screenOnDemand } from "../../ui/screenOnDemand.tsx"

const FeedbackForm = screenOnDemand(async () => (await import("./FeedbackForm.tsx")).FeedbackForm)

const titles: Readonly<Record<FeedbackKind, string>> = {
  bug: "Report a Bug",
  feature: "Request a Feature",
}

/** Lies over whatever the application shows, and leaves it as it is. */
export function FeedbackOverlay() {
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

  useEffect(() => {
    if (!kind) return
    const before = document.title
    document.title = titles[kind]
    return () => {
      document.title = before
    }
  }, [kind])

  if (!route) return null
  const { type, ...context } = route
  return (
    <div className="fixed inset-0 z-50 overflow-y-auto bg-canvas">
      <FeedbackForm
        key={type}
        {...context}
        kind={type}
        onBack={() => {
          closeFeedbackPage()
          setRoute(null)
        }}
        onSwitchKind={() => {
          const other = type === "bug" ? "feature" : "bug"
          replaceFeedbackRoute(other, context)
          setRoute({ ...context, type: other })
        }}
      />
    </div>
  )
}
