import { execFileSync } from "node:child_process"
import { cpSync, existsSync, mkdirSync, readdirSync, realpathSync, writeFileSync } from "node:fs"
import { basename, dirname, join } from "node:path"
import { shippedPackages } from "../../scripts/shippedPackages.ts"

/** Whoever passes programs on passes on their terms: one folder with those of everything that lies in the package. */
export function copyLicences(folder: string, programs: readonly string[]): void {
  for (const { name, version, license, homepage, folder: source } of shippedPackages()) {
    const own = join(folder, "packages", name)
    mkdirSync(own, { recursive: true })
    const texts = readdirSync(source).filter(file => /^(licen[cs]e|copying|notice)/i.test(file))
    for (const text of texts) cpSync(join(source, text), join(own, text))
    // Some only name their terms.
    if (texts.length === 0)
      writeFileSync(join(own, "LICENSE"), `${name} ${version}: ${license}\n${homepage ?? ""}\n`)
  }
  mkdirSync(join(folder, "programs"), { recursive: true })
  for (const program of programs) {
    const text = copyrightOf(program)
    if (text) cpSync(text, join(folder, "programs", `${basename(dirname(text))}.txt`), { dereference: true })
  }
}

/** Debian keeps the terms of each of its packages at one place; Node's own package has them beside itself. */
function copyrightOf(program: string): string | undefined {
  const path = realpathSync(program)
  const besideNode = join(dirname(dirname(path)), "LICENSE")
  if (existsSync(besideNode)) return besideNode
  try {
    const [owner = ""] = execFileSync("dpkg", ["-S", path], { encoding: "utf8", stdio: "pipe" }).split(":")
    const documents = join("/usr/share/doc", owner)
    return ["copyright", "LICENSE"].map(name => join(documents, name)).find(existsSync)
  } catch {
    // Not from a package of this system.
    return undefined
  }
}
