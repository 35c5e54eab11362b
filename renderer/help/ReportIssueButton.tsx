/*
 * Opens the feedback page for a bug from a button that stays in place while the page scrolls.
 */
import { MessageSquareWarning } from "lucide-react"
import { openFeedbackPage } from "../core/addresses/feedbackRoutes.ts"
import { Button } from "../ui/Button.tsx"
import { Tooltip } from "../ui/Tooltip.tsx"

/** For the screens before the editor, in their lower right corner. */
export function ReportIssueButton() {
  // Narrow screens show the short label. The aria-label keeps the name the same for screen readers
  // at both widths.
  return (
    <div className="fixed right-4 bottom-4">
      <Tooltip text="Report an issue">
        <Button
          look="quiet"
          aria-label="Report Issue"
          icon={<MessageSquareWarning size={14} />}
          onClick={() => openFeedbackPage("bug")}
        >
          <span className="max-sm:hidden">Report Issue</span>
          <span className="sm:hidden">Issue</span>
        </Button>
      </Tooltip>
    </div>
  )
}
