/*
 * Describes the messages between the bridge's world and the shell, told apart by `kind`. A
 * "folder" message goes both ways: the path to be listed travels to the shell, and its content
 * comes back under the same dialog id.
 */
import type { DialogAnswer, DialogQuestion, FolderContent } from "./dialogQuestions.ts"

/** What the bridge's world tells the shell. */
export type FromPage =
  | {
      readonly kind: "request"
      /**
       * Comes back in the "answer", where it finds the waiting promise; several requests can
       * therefore be open at once and be answered in any order.
       */
      readonly id: number
      readonly channel: string
      readonly args: readonly unknown[]
    }
  | { readonly kind: "message"; readonly channel: string; readonly args: readonly unknown[] }
  | { readonly kind: "otherProgram"; readonly url: string; readonly newWindow: boolean }
  | { readonly kind: "dialog"; readonly id: number; readonly answer: DialogAnswer }
  | { readonly kind: "folder"; readonly id: number; readonly path: string }
  /** The user has chosen files. */
  | { readonly kind: "files" }

/** What the shell tells the bridge's world. */
export type ToPage =
  | { readonly kind: "event"; readonly channel: string; readonly args: readonly unknown[] }
  | { readonly kind: "answer"; readonly id: number; readonly value?: unknown; readonly error?: string }
  | ({ readonly kind: "dialog"; readonly id: number } & { readonly question: DialogQuestion })
  | { readonly kind: "folder"; readonly id: number; readonly content: FolderContent }
  | { readonly kind: "dialogEnded"; readonly id: number }
  | { readonly kind: "notification"; readonly title: string; readonly body: string }
