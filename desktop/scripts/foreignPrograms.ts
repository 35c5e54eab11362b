import { closeSync, openSync, readdirSync, readSync } from "node:fs"
import { join } from "node:path"
import { findArchMismatches, peMachine } from "./peArch.ts"

/** How programs and libraries begin; those of Windows have a head of their own. */
const beginnings: readonly (readonly [start: string, platform: NodeJS.Platform])[] = [
  ["7f454c46", "linux"],
  ["cffaedfe", "darwin"],
  ["cefaedfe", "darwin"],
  ["cafebabe", "darwin"],
]

/** The application for a system starts what lies in its folders: a program of another one would fail there. */
export function refuseForeignPrograms(folder: string, platform: NodeJS.Platform): void {
  const foreign = [
    ...programsIn(folder).flatMap(([file, system]) => (system === platform ? [] : [`${file} (${system})`])),
    ...(platform === "win32" ? findArchMismatches([folder], "x64") : []).map(
      ({ file, arch }) => `${file} (${arch})`,
    ),
  ]
  if (foreign.length > 0)
    throw new Error(
      [`${folder} holds programs that do not run on ${platform}:`, ...foreign.map(file => `  ${file}`)].join(
        "\n",
      ),
    )
}

function programsIn(folder: string): readonly (readonly [file: string, platform: NodeJS.Platform])[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true }).flatMap(entry => {
    if (!entry.isFile()) return []
    const file = join(entry.parentPath, entry.name)
    const start = startOf(file)
    const platform = peMachine(file) ? "win32" : beginnings.find(([beginning]) => beginning === start)?.[1]
    return platform ? [[file, platform] as const] : []
  })
}

function startOf(file: string): string {
  const handle = openSync(file, "r")
  try {
    const bytes = Buffer.alloc(4)
    return bytes.toString("hex", 0, readSync(handle, bytes))
  } finally {
    closeSync(handle)
  }
}
