import { writeFileSync } from "node:fs"
import { fileURLToPath } from "node:url"
import { shippedPackages } from "./shippedPackages.ts"

/** Writes what the notice about open-source software says of packages; to be run when one comes or goes. */
const rows = shippedPackages().map(({ name, license, homepage: url, neededBy }) => ({
  name,
  license,
  url,
  neededBy,
}))
const file = fileURLToPath(new URL("../renderer/help/notice/shippedPackages.json", import.meta.url))
writeFileSync(file, `${JSON.stringify(rows, null, 2)}\n`)
