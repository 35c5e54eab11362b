import { readdir } from "node:fs/promises"

/** One figure, told as a ratio to a raw baseline that was measured in the same run. */
export interface Measurement {
  readonly name: string
  readonly value: number
  readonly unit: string
  readonly baseline?: { readonly name: string; readonly value: number }
  /** What the project aims at, in words. */
  readonly aim?: string
}

const folder = new URL("./bench/", import.meta.url)
const chosen = process.argv.slice(2)
/** These take long, and much of a machine. */
const onlyNamed = ["giant", "years"]
const files = (await readdir(folder))
  .filter(file => file.endsWith(".ts"))
  .filter(file =>
    chosen.length > 0 ? chosen.includes(file.slice(0, -3)) : !onlyNamed.includes(file.slice(0, -3)),
  )
  .sort()

for (const file of files) {
  const { measure }: { measure: () => Promise<readonly Measurement[]> | AsyncIterable<Measurement> } =
    await import(new URL(file, folder).href)
  console.log(`\n${file.slice(0, -3)}`)
  for await (const measurement of await measure()) console.log(`  ${describe(measurement)}`)
}
process.exit(0)

function describe({ name, value, unit, baseline, aim }: Measurement): string {
  const ratio = baseline
    ? `${(value / baseline.value).toFixed(2)} × ${baseline.name} (${round(baseline.value)} ${unit})`
    : ""
  return [`${name}: ${round(value)} ${unit}`, ratio, aim ? `aim: ${aim}` : ""].filter(Boolean).join(" · ")
}

function round(value: number): string {
  return value >= 100 ? value.toFixed(0) : value.toPrecision(3)
}
