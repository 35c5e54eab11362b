/*
 * Brings the screen up to date after a merge and tells the user where the result went. A new file
 * only needs the file and project lists read again; a merge into an existing ontology is announced
 * as a change, and the notice depends on whether that ontology is open and is a draft.
 */
import type { AppliedChange } from "../../../../protocol/changes.ts"
import { announceAnswer } from "../../../core/committedChanges.ts"
import { notificationService } from "../../../core/notificationService.ts"
import type { OntologyCopy } from "../../../core/ontologyCopy.ts"
import type { ScreenGroup } from "../screenGroup.ts"

interface MergeGroup {
  readonly operations: {
    /** What the merge wizard has done: lists and editors follow it as they follow any edit. */
    onMergeComplete(target: OntologyCopy, isNewFile: boolean, change?: AppliedChange): Promise<void>
  }
}

export const mergeGroup: ScreenGroup<MergeGroup> = {
  operations: (_set, get) => ({
    async onMergeComplete({ projectId, isDraft }, isNewFile, change) {
      const complete = (text: string) => notificationService.success("Merge Complete", text)
      const { currentProjectId, parentProjectId, fetchProjectFiles, fetchProjects, updateDraftCount } = get()
      if (isNewFile) {
        // Both lists are read before the notice; if either fails, the call rejects and no success
        // is shown.
        await Promise.all([fetchProjectFiles(parentProjectId), fetchProjects()])
        return complete("Merged ontology saved as a new file in your project!")
      }
      // Without a change the key is left out altogether, not passed as undefined.
      announceAnswer(projectId, { ...(change && { change }) }, [{ type: "ontologyMerge" }], isDraft)
      if (projectId !== currentProjectId)
        complete("Ontology merged into the selected file. Open that file to view the changes.")
      else if (isDraft) {
        await updateDraftCount()
        complete("The file was merged into your private draft.")
      } else complete("Your ontology has been updated with the merged data!")
      if (!isDraft) await fetchProjects()
    },
  }),
}
