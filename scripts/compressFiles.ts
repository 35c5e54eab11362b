import { readdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { promisify } from "node:util"
import { type BrotliOptions, brotliCompress, constants, gzip } from "node:zlib"
import type { Plugin } from "vite"

/** Puts compressed copies beside the texts of a build, so that no server has to make them at its start. */
export function compressFiles(): Plugin {
  return {
    name: "compress-files",
    apply: "build",
    writeBundle: {
      order: "post",
      async handler({ dir = "" }) {
        const names = await readdir(dir, { recursive: true })
        // What a server puts into the page itself is not known yet.
        await Promise.all(
          names.filter(name => /\.(js|css|json|svg)$/.test(name)).map(name => compress(join(dir, name))),
        )
      },
    },
  }
}

async function compress(path: string): Promise<void> {
  const content = await readFile(path)
  const quality = { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } }
  await writeFile(
    `${path}.br`,
    await promisify<Buffer, BrotliOptions, Buffer>(brotliCompress)(content, quality),
  )
  await writeFile(`${path}.gz`, await promisify<Buffer, Buffer>(gzip)(content))
}
