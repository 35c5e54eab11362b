import { join } from "node:path"
import { app } from "electron"
import { createProcessGuard } from "./ProcessGuard.ts"

const userData = app.getPath("userData")

/** The desktop process's one registry. The command lines of its children all name a folder of the user's data. */
export const SharedGuard = createProcessGuard({
  registryFile: join(userData, "children.json"),
  marker: userData,
})
