/*
 * Makes sure that an icon of at least 512 by 512 pixels exists for the macOS installer. A present
 * one that is large enough is kept, otherwise the source icon is copied, or enlarged when it is
 * too small. Sizes are read straight from the PNG header, so sharp is loaded only when pixels have
 * to be computed.
 */
import { copyFileSync, existsSync, readFileSync } from "node:fs"
import { basename, join, relative } from "node:path"
import { pathToFileURL } from "node:url"
import { APP_DIR } from "./buildPlaces.ts"

const folder = join(APP_DIR, "build-assets")
const source = join(folder, "icon.png")
/** macOS takes no smaller one. */
export const ICON512 = join(folder, "icon-512.png")
const needed = 512

export async function ensure512(): Promise<void> {
  if (!existsSync(source)) throw new Error(`Missing ${source}`)
  const size = pngSize(source)
  const present = existsSync(ICON512) && pngSize(ICON512)
  // The present icon stays even when the source has changed since; delete it to have it made anew.
  if (present && isLarge(present)) {
    console.log(`  ✓  ${relative(process.cwd(), ICON512)} (${present.width}x${present.height})`)
    return
  }
  // Copied as it is, so a source of 1024x1024 gives an icon-512.png of 1024x1024.
  if (isLarge(size)) {
    copyFileSync(source, ICON512)
    console.log(`  ✓  Copied ${basename(source)} → icon-512.png`)
    return
  }
  console.log(`  →  Upscale icon.png (${size.width}x${size.height}) → icon-512.png`)
  const { default: sharp } = await import("sharp")
  // "fill" stretches to the square: a source of 400x300 loses its proportions.
  await sharp(source).resize(needed, needed, { fit: "fill" }).png().toFile(ICON512)
  const { width, height } = pngSize(ICON512)
  if (!isLarge({ width, height })) {
    throw new Error(`icon-512.png is ${width}x${height}; expected at least ${needed}x${needed}`)
  }
  console.log(`  ✓  icon-512.png (${width}x${height})`)
}

interface Size {
  readonly width: number
  readonly height: number
}

const isLarge = ({ width, height }: Size) => width >= needed && height >= needed

function pngSize(path: string): Size {
  const bytes = readFileSync(path)
  // Width and height are four bytes each, at 16 and 20, so 24 bytes are the least that can be
  // read.
  if (bytes.length < 24 || bytes.toString("latin1", 1, 4) !== "PNG") throw new Error(`Not a PNG: ${path}`)
  return { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) }
}

// Makes the icon when started as a script; an import by the installer build does nothing yet.
if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) await ensure512()
