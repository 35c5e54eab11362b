import type { JavaService } from "./JavaServices.ts"

export class StartupCache {
  async prepareCds({ jar }: JavaService): Promise<{ jar: string; cacheSwitches: readonly string[] }> {
    return { jar, cacheSwitches: [] }
  }

  async cancel(): Promise<void> {}
}
