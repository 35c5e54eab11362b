import { register } from "tsx/esm/api"

// A thread does not inherit the ability to run TypeScript.
register()
await import("./runOntologyTask.ts")
