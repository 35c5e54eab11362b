import type { EditorScreenStore } from "./createEditorScreenStore.ts"
import type { EditorScreenModel } from "./types.ts"

/** Something that the screen does by itself whenever certain fields change. */
export interface ScreenEffect {
  reads(model: EditorScreenModel): readonly unknown[]
  /** Runs at the start and after each change of what `reads` gives; may return a clean-up for the next change. */
  run(model: EditorScreenModel, store: EditorScreenStore): undefined | (() => void)
}

/**
 * Starts the effects and returns what ends them. They run after the handler that changed the fields has
 * finished its synchronous work, so that a handler may write in several steps.
 */
export function startEffects(store: EditorScreenStore, effects: readonly ScreenEffect[]): () => void {
  const states = effects.map(effect => ({
    effect,
    seen: null as readonly unknown[] | null,
    cleanUp: undefined as undefined | (() => void),
  }))
  let isChecking = false
  let hasEnded = false

  /** An effect that fails must not keep the others from running. */
  function attempt<Result>(step: () => Result): Result | undefined {
    try {
      return step()
    } catch (error) {
      console.error("[Dashboard] An effect of the screen failed:", error)
    }
  }

  function check(): void {
    isChecking = false
    for (const state of states) {
      if (hasEnded) return
      const values = attempt(() => state.effect.reads(store.getState()))
      if (!values || state.seen?.every((value, index) => Object.is(value, values[index]))) continue
      state.seen = values
      attempt(() => state.cleanUp?.())
      state.cleanUp = attempt(() => state.effect.run(store.getState(), store))
    }
  }

  const unsubscribe = store.subscribe(() => {
    if (isChecking) return
    isChecking = true
    queueMicrotask(check)
  })
  check()

  return () => {
    hasEnded = true
    unsubscribe()
    for (const state of states) attempt(() => state.cleanUp?.())
  }
}
