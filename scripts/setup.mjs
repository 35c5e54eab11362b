// Installs what a fresh machine lacks: the packages, and the system's programs that are named as arguments.
// Plain JavaScript without packages of its own, since it runs before there are any. Node 12 must be able to read it, to say that it is
// too old.
import { spawnSync } from "node:child_process"
import { accessSync, constants, existsSync, readFileSync, statSync, utimesSync } from "node:fs"
import { delimiter, join } from "node:path"
import { fileURLToPath } from "node:url"

const programs = {
  chromium: {
    package: "chromium",
    what: "Chromium, which shows the application's window",
    found: () => process.env.CHROMIUM_PATH || findProgram(["chromium", "chromium-browser", "google-chrome"]),
  },
  postgresql: {
    package: "postgresql-15",
    what: "PostgreSQL 15, the application's private database",
    found: () => existsSync("/usr/lib/postgresql/15/bin/postgres") || findProgram(["postgres"]),
  },
  syncthing: {
    package: "syncthing",
    what: "Syncthing, which shares folders between computers",
    found: () => findProgram(["syncthing"]),
  },
  java: {
    package: "openjdk-17-jre-headless",
    what: "a Java runtime 17, to which the start-up switches are shown",
    found: () => findProgram(["java"]),
  },
  konclude: {
    package: "konclude",
    what: "Konclude, which reasons over all of OWL 2 DL; without it some conclusions are missing",
    found: () => findProgram(["Konclude", "konclude"]),
    isOptional: true,
  },
}

const root = fileURLToPath(new URL("..", import.meta.url))
checkNode()
installPackages()
const wanted = process.argv.slice(2).map(name => programs[name])
const missing = wanted.filter(program => !program.found())
if (missing.length > 0) installPrograms(missing)

function checkNode() {
  const { engines } = JSON.parse(readFileSync(join(root, "package.json"), "utf8"))
  const needed = engines.node.replace(">=", "")
  if (needed.localeCompare(process.versions.node, "en", { numeric: true }) <= 0) return
  console.error(
    `Kelvarin Studio needs Node ${needed} or newer, and this is ${process.versions.node}. Install a newer one (nodejs.org) and start again.`,
  )
  process.exit(1)
}

function installPackages() {
  const installed = join(root, "node_modules/.package-lock.json")
  const lock = join(root, "package-lock.json")
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync(lock).mtimeMs) return
  console.log("Installing the packages, which takes a minute or so…")
  // Without a network npm would try for more than two minutes.
  const patience = ["--fetch-retry-mintimeout=2000", "--fetch-retry-maxtimeout=10000"]
  if (!run("npm", ["ci", "--include=dev", "--no-audit", "--no-fund", "--loglevel=error", ...patience])) {
    console.error(
      "\nThe packages could not be installed. They need a connection to the internet and 600 MB on the disk, and this folder must be yours to write into. Then start again.",
    )
    process.exit(1)
  }
  // npm may leave the time of an older copy, and the packages would be installed at every start.
  utimesSync(installed, new Date(), new Date())
}

function installPrograms(missing) {
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" }
  const install = program => {
    console.log(`Installing ${program.package}…`)
    return run("apt-get", ["install", "-y", "-qq", "--no-install-recommends", program.package], env)
  }
  // One at a time: a package that this system does not have would keep the others out.
  const canInstall = isDebianAsRoot() && run("apt-get", ["update", "-qq"], env)
  const left = canInstall ? missing.filter(program => !install(program)) : missing
  if (left.length === 0) return
  console.error("This machine lacks:")
  for (const program of left) console.error(`  - ${program.what} (Debian's package ${program.package})`)
  console.error(`On Debian or Ubuntu: sudo apt-get install ${left.map(program => program.package).join(" ")}`)
  if (process.env.npm_lifecycle_event !== "test") console.error("The application starts without them, too.")
  else if (left.some(program => !program.isOptional)) process.exit(1)
}

function isDebianAsRoot() {
  return existsSync("/etc/debian_version") && process.getuid() === 0 && Boolean(findProgram(["apt-get"]))
}

function findProgram(names) {
  for (const folder of (process.env.PATH || "").split(delimiter)) {
    for (const name of names) {
      try {
        accessSync(join(folder, name), constants.X_OK)
        return join(folder, name)
      } catch {
        // Not in this folder.
      }
    }
  }
  return ""
}

function run(command, args, env = process.env) {
  const { status, error } = spawnSync(command, args, {
    cwd: root,
    env,
    stdio: ["ignore", "ignore", "inherit"],
    shell: process.platform === "win32",
  })
  if (status === 0) return true
  console.error(`${command} ${args.join(" ")} failed${error ? `: ${error.message}` : ""}`)
  return false
}
