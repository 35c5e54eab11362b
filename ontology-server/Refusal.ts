/** Why something is not done; `http/` knows which status a kind has. */
export type RefusalKind =
  | "invalid"
  | "signedOut"
  | "forbidden"
  | "missing"
  | "conflict"
  | "gone"
  | "tooLarge"
  | "unacceptable"
  | "locked"
  | "tooMany"
  | "failed"
  | "unsupported"
  | "unreachable"
  | "notReady"

/** Thrown by every room of the server: `text` is shown to the user, `extra` joins it in the answer (`code`, `viewOnly` …). */
export class Refusal extends Error {
  readonly kind: RefusalKind
  readonly extra: Readonly<Record<string, unknown>>

  constructor(kind: RefusalKind, text: string, extra: Readonly<Record<string, unknown>> = {}) {
    super(text)
    this.kind = kind
    this.extra = extra
  }
}
