/*
 * Keeps account records as JSON files named after their ids, in one folder per kind. Reading a
 * kind also creates its folder, which neither writing nor removing does here.
 */
import { mkdir, readdir, rm } from "node:fs/promises"
import { join } from "node:path"
import { readRecord } from "../disk/readRecord.ts"
import { replaceFile, syncFolder } from "../disk/replaceFile.ts"
import { severalAtOnce } from "../severalAtOnce.ts"
import type { AccountStore } from "./AccountStore.ts"

/** A folder for each kind, a file for each record. */
export function openAccountFiles(dataFolder: string): AccountStore {
  const folderOf = (kind: string) => join(dataFolder, "accounts", kind)
  return {
    async readAll(kind) {
      const folder = folderOf(kind)
      await mkdir(folder, { recursive: true, mode: 0o700 })
      const names = await readdir(folder)
      // Results must stand in the order of `names`, because unreadable files are found by index
      // below and reported by id: “a1.json” as “a1”.
      const records = await severalAtOnce(names, name => readRecord<never>(join(folder, name)))
      return {
        records: records.filter(record => record !== undefined),
        unreadable: names.filter((_, index) => !records[index]).map(name => name.replace(/\.json$/, "")),
      }
    },
    write: (kind, record) => replaceFile(join(folderOf(kind), `${record.id}.json`), JSON.stringify(record)),
    async remove(kind, id) {
      // With `force`, removing a record that has no file is no error.
      await rm(join(folderOf(kind), `${id}.json`), { force: true })
      await syncFolder(folderOf(kind))
    },
  }
}
