/*
 * Tells the user that the source is cut short and offers ways to the rest. There are two cases: a
 * page out of a large text, with controls to move through it, and a preview of the first lines,
 * with the download alone. If both are given, the page decides the sentence. The loading and the
 * download are actions of the store, and the new page comes back through the props.
 */
import { type CodeFormat, inMebibytes, LARGE_TEXT_FORMATS } from "../../codeView/codeFormats.ts"
import { type CodeViewPage, type CodeViewPreview, pageLines } from "../../codeView/contentPages.ts"
import { Button } from "../../ui/Button.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import { useEditorScreen } from "../model/EditorScreenContext.ts"

const pageStep = 10_000
/**
 * Begins with a space and ends with the full stop, because it is set right behind "too large to
 * edit here".
 */
const reparse =
  " (OWL/XML, Manchester, and Functional Syntax always require a full reparse to save, so they stay capped regardless of file size)."
/**
 * Continues the sentence about exporting, hence the comma at its start.
 */
const smallerFormats = ", or switch to Turtle/RDF-XML/N-Triples/JSON-LD for a higher editable size limit."

/** Says that only a part of the text is shown, and leads to the rest. */
export function PartialSourceNotice({
  page,
  preview,
  format,
}: {
  readonly page: CodeViewPage | null
  readonly preview: CodeViewPreview | null
  readonly format: CodeFormat
}) {
  const { loadPage, isLoading, download, isDownloading } = useEditorScreen(model => ({
    loadPage: model.loadCodeViewPage,
    isLoading: model.codeViewLoading,
    download: model.downloadSource,
    isDownloading: model.isDownloadingSource,
  }))
  // For a format in this list both additions shrink to a full stop: the user is already in one
  // with the higher limit, so advice to switch would lead nowhere.
  const isLarge = LARGE_TEXT_FORMATS.includes(format)
  const end = isLarge ? "." : smallerFormats
  return (
    <Notice
      className="m-2 shrink-0"
      actions={
        <>
          {page && (
            <>
              <Button
                size="small"
                disabled={page.startLine <= 0}
                aria-disabled={isLoading}
                onClick={() => void loadPage(page.startLine - pageStep)}
              >
                ← Prev
              </Button>
              <Button
                size="small"
                disabled={page.startLine + page.lineCount >= page.totalLines}
                aria-disabled={isLoading}
                onClick={() => void loadPage(page.startLine + page.lineCount)}
              >
                Next →
              </Button>
              <TextInput
                type="number"
                aria-label="Go to line of the whole text"
                placeholder="Go to line…"
                min={1}
                max={page.totalLines}
                readOnly={isLoading}
                className="w-28"
                onKeyDown={event => {
                  // An empty field becomes 0 and is turned away by the lower bound, and 12.5 by
                  // the check for whole numbers. Key presses reach this handler during loading
                  // too, so isLoading is asked again.
                  const line = Number(event.currentTarget.value)
                  if (event.key === "Enter" && !isLoading && Number.isInteger(line) && line >= 1)
                    void loadPage(line - 1)
                }}
              />
            </>
          )}
          <Button size="small" disabled={isDownloading} onClick={() => void download()}>
            Download full file
          </Button>
        </>
      }
    >
      {page
        ? `${inMebibytes(page.totalBytes)} MB — read-only. Showing ${pageLines(page)}. Export the file to edit it${end}`
        : preview &&
          `This ontology is ${inMebibytes(preview.totalChars)} MB in this format — too large to edit here${isLarge ? "." : reparse} Showing a read-only preview of the first ${preview.previewLines.toLocaleString()} lines. Export the file to view or edit the full content${end}`}
    </Notice>
  )
}
