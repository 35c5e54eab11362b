import { writeFileSync } from "node:fs"
import { cp, mkdir } from "node:fs/promises"
import { createServer } from "node:http"
import { basename, delimiter, join } from "node:path"

/** Plays a Java runtime: whatever service a command line names, it answers that service's readiness check. */
const args = process.argv.slice(2)
const after = (name: string) => (args.includes(name) ? args[args.indexOf(name) + 1] : undefined)
const value = (name: string) => args.find(argument => argument.startsWith(`${name}=`))?.slice(name.length + 1)

// Processes are recognised by name and command line.
process.title = [process.env.STARTED_AS, ...args].join(" ")
if (process.platform === "linux") writeFileSync("/proc/self/comm", "java")

const jar = after("-jar") ?? after("-cp")?.split(delimiter)[0] ?? ""
if (args.includes("--version")) console.log("17.0.0")
else if (args.includes("-Djarmode=tools")) await extract(after("--destination") ?? "")
else if (!args.includes("-Xshare:dump")) serve()

async function extract(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true })
  await cp(jar, join(folder, basename(jar)))
}

function serve(): void {
  const isTripleStore = basename(jar) === "fuseki-server.jar"
  const health = isTripleStore ? "/$/ping" : "/actuator/health"
  const server = createServer((request, response) => {
    response.statusCode = request.url === health ? 200 : 404
    response.end("{}")
  })
  server.listen(Number(isTripleStore ? after("--port") : value("--server.port")), "127.0.0.1", () => {
    console.log(`Started ${basename(jar)}`)
    // A training run for a start-up cache ends as soon as the service is up.
    const archive = value("-XX:ArchiveClassesAtExit")
    if (!archive || !args.includes("-Dspring.context.exit=onRefresh")) return
    writeFileSync(archive, "")
    process.exit(0)
  })
  process.once("SIGTERM", () => process.exit(0)).once("SIGINT", () => process.exit(0))
}
