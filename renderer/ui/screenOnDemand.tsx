import { type ComponentType, lazy, useState } from "react"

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
  const Late = lazy(preload)

  // biome-ignore lint/correctness/noComponentHookFactories: called once for each screen, when the module loads
  function ScreenOnDemand(props: Props) {
    const [Screen] = useState(() => loaded ?? Late)
    return <Screen {...props} />
  }
  return Object.assign(ScreenOnDemand, { preload })
}
