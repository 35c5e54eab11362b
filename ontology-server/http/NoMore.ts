import type { JsonText } from "../JsonText.ts"

/**
 * Fails the type check where something is sent that the answer in `protocol/routes/` does not name. By itself the
 * compiler only sees what is missing.
 */
export type NoMore<Sent, Answer> = [Unnamed<Sent, Answer>] extends [never]
  ? unknown
  : { readonly "not in protocol/routes": Unnamed<Sent, Answer> }

/** The names of such fields, at any depth. */
type Unnamed<Sent, Answer> =
  IsSame<Sent, Answer> extends true
    ? never
    : Sent extends JsonText<unknown>
      ? never
      : Sent extends readonly (infer Entry)[]
        ? Unnamed<Entry, EntryOf<Answer>>
        : Sent extends object
          ? {
              [Name in keyof Sent]-?: Name extends KeyOf<Answer>
                ? Unnamed<Sent[Name], FieldOf<Answer, Name>>
                : Name
            }[keyof Sent]
          : never

/** Also ends the search in records that hold others of their kind. */
type IsSame<One, Other> =
  (<T>() => T extends One ? 1 : 2) extends <T>() => T extends Other ? 1 : 2 ? true : false

// What an answer that can take several forms has in any of them.
type EntryOf<Answer> = Answer extends readonly (infer Entry)[] ? Entry : never
type KeyOf<Answer> = Answer extends unknown ? keyof Answer : never
type FieldOf<Answer, Name> = Answer extends unknown
  ? Name extends keyof Answer
    ? Answer[Name]
    : never
  : never
