import type { Backend } from "../main/Backend.ts"

/** The local backend. A copy without one runs in development mode, against a server that was started elsewhere. */
export const backend: Backend | undefined = undefined
