import { declaredEntities } from "../owl/documentType.ts"
import { attributeText } from "../owl/xmlText.ts"

const standard: Readonly<Record<string, string>> = { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'" }

/** What the entities of an XML text stand for. */
export class XmlEntities {
  readonly #declared: ReadonlyMap<string, string>

  /** `prolog` is what stands above the root element. */
  constructor(prolog: string) {
    this.#declared = declaredEntities(prolog)
  }

  get values(): readonly string[] {
    return [...this.#declared.values()].map(value => this.resolve(value))
  }

  resolve(text: string, depth = 0): string {
    if (!text.includes("&") || depth > 9) return text
    return text.replace(
      /&(?:#x([\da-fA-F]+)|#(\d+)|([^;&\s]+));/g,
      (whole, hex?: string, decimal?: string, name = "") => {
        const code = hex === undefined ? Number(decimal) : Number.parseInt(hex, 16)
        if (name === "") return String.fromCodePoint(code)
        const declared = this.#declared.get(name)
        return declared === undefined ? (standard[name] ?? whole) : this.resolve(declared, depth + 1)
      },
    )
  }

  /** An IRI with the entity that stands for its longest part; undefined when none does. */
  shorten(iri: string): string | undefined {
    const [best] = [...this.#declared]
      .map(([name]) => ({ name, start: this.resolve(`&${name};`) }))
      .filter(({ start }) => start !== "" && iri.startsWith(start))
      .sort((one, other) => other.start.length - one.start.length)
    return best && `&${best.name};${attributeText(iri.slice(best.start.length))}`
  }

  /** The value of an attribute of a tag. */
  attribute(tag: string, name: string): string | undefined {
    const found = new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`).exec(tag)
    const value = found?.[1] ?? found?.[2]
    return value === undefined ? undefined : this.resolve(value)
  }
}
