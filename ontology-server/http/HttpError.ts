/** A refusal: `text` is shown to the user, `extra` joins it in the answer (`code`, `viewOnly` …). */
export class HttpError extends Error {
  readonly status: number
  readonly extra: Readonly<Record<string, unknown>>

  constructor(status: number, text: string, extra: Readonly<Record<string, unknown>> = {}) {
    super(text)
    this.status = status
    this.extra = extra
  }
}
