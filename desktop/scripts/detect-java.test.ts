/*
 * Runs the search for Java on made-up machines. A table from program path to printed version
 * serves both as the file system and as the answers of the programs, so Windows and macOS can be
 * tried on any system. The order in which programs were asked is recorded as well.
 */
import { expect, test } from "vitest"
import { check } from "./detect-java.ts"

/** Looks on a machine where these programs print these versions; an empty text stands for a failure. */
async function checkOn(versions: Record<string, string>, platform: NodeJS.Platform, environment = {}) {
  const asked: string[] = []
  const found = await check({
    backendFolder: "/app/backend",
    platform,
    environment,
    files: {
      existsSync: path => path in versions,
      readdirSync(folder) {
        // Folders exist only as beginnings of the paths in the table: with C:\Program
        // Files\Java\jdk-17\bin\java.exe in it, listing C:\Program Files\Java gives jdk-17.
        const inside = Object.keys(versions).filter(path =>
          path.startsWith(folder + (platform === "win32" ? "\\" : "/")),
        )
        if (inside.length === 0) throw new Error("no such folder")
        return [...new Set(inside.map(path => path.slice(folder.length + 1).split(/[\\/]/)[0] ?? ""))]
      },
    },
    async run(program) {
      asked.push(program)
      return versions[program]
    },
  })
  return { found, asked }
}

test.each([
  ["openjdk 21.0.2 2024-01-16\nOpenJDK Runtime Environment", "21.0.2"],
  ["java 17 2021-09-14 LTS", "17"],
  ["openjdk 11.0.22 2024-01-16", undefined],
  ["", undefined],
])("%j is version %s", async (output, version) => {
  const program = "/app/backend/jre/bin/java"
  const { found } = await checkOn({ [program]: output }, "linux")
  expect(found).toEqual(version ? { program, version } : false)
})

test("old runtimes are passed over; the one that is accepted is named", async () => {
  // The empty answer still makes /old/bin/java exist, so it is asked and passed over. The three
  // system paths are asked without being in the table, since the search doesn't check them
  // beforehand.
  const versions = { "/app/backend/jre/bin/java": "openjdk 11", "/old/bin/java": "", java: "openjdk 17.0.9" }
  expect(await checkOn(versions, "linux", { JAVA_HOME: "/old" })).toEqual({
    found: { program: "java", version: "17.0.9" },
    asked: [
      ...["/app/backend/jre/bin/java", "/old/bin/java"],
      ...["/usr/bin/java", "/usr/local/bin/java", "/opt/java/bin/java", "java"],
    ],
  })
})

test("on Windows and macOS the makers' folders are searched", async () => {
  const java = "C:\\Program Files\\Java"
  // The readme folder would win with version 99 if folder names weren't filtered for jdk or jre.
  const windows = {
    [`${java}\\jdk1.8.0_301\\bin\\java.exe`]: "",
    [`${java}\\readme\\bin\\java.exe`]: "openjdk 99",
    [`${java}\\jdk-17\\bin\\java.exe`]: "java 17.0.1",
  }
  const onWindows = { program: `${java}\\jdk-17\\bin\\java.exe`, version: "17.0.1" }
  expect(await checkOn(windows, "win32")).toMatchObject({ found: onWindows })
  const program = "/Library/Java/JavaVirtualMachines/temurin-21.jdk/Contents/Home/bin/java"
  const onMac = await checkOn({ [program]: "openjdk 21" }, "darwin")
  expect(onMac.found).toEqual({ program, version: "21" })
})
