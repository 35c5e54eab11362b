import { Refusal, type RefusalKind } from "../Refusal.ts"
import { statuses } from "./answer.ts"

/** For code that still refuses by status; write `Refusal` instead. */
export class HttpError extends Refusal {
  constructor(status: number, text: string, extra?: Readonly<Record<string, unknown>>) {
    const kinds = Object.keys(statuses) as RefusalKind[]
    super(kinds.find(kind => statuses[kind] === status) ?? "failed", text, extra)
  }
}
