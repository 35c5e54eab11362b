/** A dialog on its way to the window that draws it, or to the test that answers it. */
export type DialogQuestion =
  | {
      readonly type: "message"
      readonly title: string
      readonly message: string
      readonly detail: string
      readonly buttons: readonly string[]
      readonly defaultButton: number
      readonly cancelButton: number
    }
  | {
      readonly type: "open" | "save" | "folder"
      readonly title: string
      /** The path that the dialog proposes. */
      readonly proposal: string
      /** The endings of the first filter; empty for all files. */
      readonly extensions: readonly string[]
    }

/** The number of the pressed button, or the chosen path; null when the dialog was dismissed. */
export type DialogAnswer = number | string | null

/** What a path dialog shows of a folder: its folders, and the files that may be chosen. */
export interface FolderContent {
  /** Ends with the system's separator. */
  readonly folder: string
  readonly parent: string
  readonly folders: readonly string[]
  readonly files: readonly string[]
}
