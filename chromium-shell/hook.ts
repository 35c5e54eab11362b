import { register } from "node:module"

/** From here on `import … from "electron"` gives the shell's stand-in. */
const electron = new URL("./electron.ts", import.meta.url).href
const hooks = `export const resolve = (name, context, next) =>
  next(name === "electron" ? ${JSON.stringify(electron)} : name, context)`

register(`data:text/javascript,${encodeURIComponent(hooks)}`)
