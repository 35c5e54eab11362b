import { Suspense } from "react"
import { Spinner } from "../ui/Spinner.tsx"
import { ScreenDialogs } from "./dialogs/ScreenDialogs.tsx"
import { AccessNotice } from "./layout/AccessNotice.tsx"
import { ActionStrip } from "./layout/ActionStrip.tsx"
import { BackgroundLoadingBanner } from "./layout/BackgroundLoadingBanner.tsx"
import { CollaborationNotices } from "./layout/CollaborationNotices.tsx"
import { EditorTabBar } from "./layout/EditorTabBar.tsx"
import { EntitiesTab } from "./layout/EntitiesTab.tsx"
import { EntityKindRow } from "./layout/EntityKindRow.tsx"
import { editorTabLabels } from "./layout/editorTabs.ts"
import { isCovered, LoadingOverlay } from "./layout/LoadingOverlay.tsx"
import { LoadingSections } from "./layout/LoadingSectionsBanner.tsx"
import { ProgressChips } from "./layout/ProgressChips.tsx"
import { TopMenuBar } from "./menu/TopMenuBar.tsx"
import { useEditorScreen } from "./model/EditorScreenContext.ts"
import { type EditorScreenProps, EditorScreenProvider } from "./model/EditorScreenProvider.tsx"

/** The editor screen of an open project. */
export function Dashboard(props: EditorScreenProps) {
  return (
    <EditorScreenProvider {...props}>
      <LoadingOverlay />
      <Frame />
      <ScreenDialogs />
      <AccessNotice />
      <CollaborationNotices />
      <ProgressChips />
    </EditorScreenProvider>
  )
}

function Frame() {
  const tab = useEditorScreen(model => model.activeEditorTab)
  const showsEntities = tab === "Entities"
  const View = editorTabLabels[tab]?.View
  const isInert = useEditorScreen(isCovered)
  return (
    <div inert={isInert} className="flex h-full flex-col overflow-hidden bg-canvas">
      <BackgroundLoadingBanner />
      <TopMenuBar />
      <div className="flex h-9 shrink-0 items-stretch border-b border-line bg-surface">
        <EditorTabBar />
        <ActionStrip />
      </div>
      {showsEntities && <EntityKindRow />}
      <LoadingSections />
      <main className="flex min-h-0 flex-1 flex-col md:flex-row">
        {showsEntities && <EntitiesTab />}
        {View && (
          <Suspense fallback={<Spinner label="Loading" className="m-auto" />}>
            <View />
          </Suspense>
        )}
      </main>
    </div>
  )
}
