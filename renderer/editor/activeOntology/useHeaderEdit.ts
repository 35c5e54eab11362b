import { isViewOnly } from "../model/access.ts"
import { useEditorScreenStore } from "../model/EditorScreenContext.ts"
import type { EditorScreenModel } from "../model/types.ts"

/** For buttons that edit the ontology: who may only look is told so instead. */
export function useHeaderEdit() {
  const store = useEditorScreenStore()
  return (run: (model: EditorScreenModel) => unknown) => () => {
    const model = store.getState()
    if (isViewOnly(model)) model.showViewOnlyNotice()
    else run(model)
  }
}
