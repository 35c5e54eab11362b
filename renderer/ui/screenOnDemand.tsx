import { type ComponentType, lazy, useState } from "react"

const preloads: (() => Promise<unknown>)[] = []

/**
 * Loads every screen that nobody has opened yet. A page stays open for days: by then there may be no network, or the
 * server may have another version with other files.
 */
export async function preloadScreens(): Promise<void> {
  // A screen that comes may know of more. One that does not is asked for again when somebody opens it.
  for (const preload of preloads) await preload().catch(() => {})
}

/** The same for code that is no screen. */
export function alsoPreload<Code>(load: () => Promise<Code>): () => Promise<Code> {
  preloads.push(load)
  return load
}

/**
 * A screen whose code is loaded when it is first shown, or before by `preload`. A loaded one is drawn at once:
 * `lazy` alone would leave the window empty for a third of a second even then.
 */
export function screenOnDemand<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let loaded: ComponentType<Props> | undefined
  const preload = async () => {
    loaded ??= await load()
    return { default: loaded }
  }
  const loadToShow = () =>
    preload().catch(error => {
      // A lazy component fails for good. The next one must not come before React has shown the failure.
      setTimeout(() => (Late = lazy(loadToShow)), 1000)
      throw error
    })
  let Late = lazy(loadToShow)
  preloads.push(preload)

  // biome-ignore lint/correctness/noComponentHookFactories: called once for each screen, when the module loads
  function ScreenOnDemand(props: Props) {
    const [Screen] = useState(() => loaded ?? Late)
    return <Screen {...props} />
  }
  return Object.assign(ScreenOnDemand, { preload })
}
