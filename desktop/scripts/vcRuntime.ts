import { copyFileSync, existsSync } from "node:fs"
import { join } from "node:path"

/** Microsoft's libraries that the database server's Windows programs need beside them. */
export const VC_RUNTIME_DLLS = ["vcruntime140.dll", "vcruntime140_1.dll", "msvcp140.dll"]

export function missingVcRuntime(
  binDir: string,
  names: readonly string[] = VC_RUNTIME_DLLS,
): readonly string[] {
  return names.filter(name => !existsSync(join(binDir, name)))
}

/** Copies what is missing from the first folder that has it. For builds that bring PostgreSQL; our own backend needs none. */
export function bundleVcRuntime(
  binDir: string,
  sourceBinDirs: readonly string[],
  names: readonly string[] = VC_RUNTIME_DLLS,
) {
  const outcome = { copied: [] as string[], present: [] as string[], missing: [] as string[] }
  for (const name of names) {
    const source = sourceBinDirs.map(folder => join(folder, name)).find(path => existsSync(path))
    if (existsSync(join(binDir, name))) outcome.present.push(name)
    else if (source) {
      copyFileSync(source, join(binDir, name))
      outcome.copied.push(name)
    } else outcome.missing.push(name)
  }
  return outcome
}
