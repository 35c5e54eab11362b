/*
 * Shows a dialog with a table of the open-source software in the application, one row for each
 * entry of the imported list. The parent owns the open state: the dialog draws nothing while
 * closed, and asks through a callback to be closed. Each row links its name if the entry has an
 * address and shows plain text otherwise.
 */
import { BookOpen } from "lucide-react"
import { DialogFrame } from "../../ui/DialogFrame.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { openSourceLibraries } from "./openSourceLibraries.ts"

interface OpenSourceLibrariesDialogProps {
  readonly isOpen: boolean
  /**
   * Handed on to the frame, which is told to ignore both the backdrop and Escape. The parent must
   * set isOpen to false in response, or the dialog stays.
   */
  readonly onClose: () => void
}

export function OpenSourceLibrariesDialog({ isOpen, onClose }: OpenSourceLibrariesDialogProps) {
  if (!isOpen) return null
  // Rows are keyed by library name, so two entries of the same name in the list would clash in
  // React.
  return (
    <DialogFrame
      width="large"
      title="Open Source Libraries"
      subtitle="Kelvarin Studio is built with the following open-source software"
      icon={<BookOpen size={18} />}
      closesOnBackdrop={false}
      closesOnEscape={false}
      onClose={onClose}
    >
      <Notice>
        The Kelvarin Studio extension for code editors is open-source software itself, under the MIT License.
        Its source code will be published later.
      </Notice>
      <table className="w-full text-left">
        <thead className="text-xs text-faint uppercase">
          <tr className="border-b border-line">
            <th className="py-1.5 pr-4 font-medium">Library</th>
            <th className="py-1.5 pr-4 font-medium">License</th>
            <th className="py-1.5 font-medium">Used in</th>
          </tr>
        </thead>
        <tbody>
          {openSourceLibraries.map(({ name, license, url, usedIn }) => (
            <tr key={name} className="border-b border-line">
              <td className="py-1.5 pr-4 font-medium">
                {url ? (
                  <a
                    href={url}
                    target="_blank"
                    rel="noopener noreferrer"
                    className="text-accent hover:underline"
                  >
                    {name}
                  </a>
                ) : (
                  name
                )}
              </td>
              <td className="py-1.5 pr-4 whitespace-nowrap text-muted">{license}</td>
              <td className="py-1.5 text-muted">{usedIn}</td>
            </tr>
          ))}
        </tbody>
      </table>
      <p className="text-sm text-faint">
        Fuller details of every dependency will follow as a document in the published source.
      </p>
    </DialogFrame>
  )
}
