import { RevertPullRequestDialog } from "../../editing/RevertPullRequestDialog.tsx"
import { useEditorScreen, useEditorScreenStore } from "../model/EditorScreenContext.ts"

const requests = { revert: "revertPrRequest", reapply: "reapplyPrRequest" } as const

function PullRequest({ mode }: { readonly mode: keyof typeof requests }) {
  const store = useEditorScreenStore()
  const { projectId, request } = useEditorScreen(model => ({
    projectId: model.currentProjectId,
    request: model[requests[mode]],
  }))
  const close = () => store.setState({ [requests[mode]]: null })
  if (!projectId || !request) return null
  return (
    <RevertPullRequestDialog
      mode={mode}
      projectId={projectId}
      prId={request.prId}
      title={request.title}
      onClose={close}
      onDone={close}
    />
  )
}

export const RevertPullRequest = () => <PullRequest mode="revert" />
export const ReapplyPullRequest = () => <PullRequest mode="reapply" />
