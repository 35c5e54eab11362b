import { Upload } from "lucide-react"
import { useRef } from "react"
import { listExtensions, uploadExtensions } from "../../../protocol/ontologyFiles.ts"
import { Button, type ButtonProps } from "../../ui/Button.tsx"

interface UploadButtonProps extends Pick<ButtonProps, "look" | "size" | "className" | "children"> {
  readonly canUpload: boolean
  readonly isUploading: boolean
  readonly onFiles: (files: readonly File[]) => void
}

/** Lets the user choose a file for the project. */
export function UploadButton({ canUpload, isUploading, onFiles, ...button }: UploadButtonProps) {
  const input = useRef<HTMLInputElement>(null)
  return (
    // A disabled button takes no pointer, so the reason stands around it.
    <span className="inline-flex" title={canUpload ? undefined : "Viewers cannot upload files"}>
      <Button
        {...button}
        icon={<Upload size={15} className={isUploading ? "animate-bounce" : undefined} />}
        disabled={!canUpload}
        aria-disabled={isUploading}
        onClick={() => input.current?.click()}
      />
      {canUpload && (
        <input
          ref={input}
          type="file"
          hidden
          disabled={isUploading}
          accept={listExtensions(uploadExtensions)}
          onChange={event => {
            const files = [...(event.target.files ?? [])]
            // Otherwise the same file could not be chosen again.
            event.target.value = ""
            onFiles(files)
          }}
        />
      )}
    </span>
  )
}
