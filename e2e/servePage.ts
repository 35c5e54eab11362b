import { fileURLToPath } from "node:url"
import { build, preview } from "vite"

const configFile = fileURLToPath(new URL("../renderer/vite.config.ts", import.meta.url))

/** Builds the page once and serves it to all journeys. */
export default async function servePage(): Promise<() => Promise<void>> {
  await build({ configFile, logLevel: "warn" })
  const server = await preview({ configFile, preview: { port: 0 }, logLevel: "warn" })
  const address = server.resolvedUrls?.local[0]
  if (!address) throw new Error("The page is not served")
  process.env.KELVARIN_PAGE = address.replace(/\/$/, "")
  return () => server.close()
}
