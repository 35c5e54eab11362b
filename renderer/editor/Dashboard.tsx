/*
 * Composes the editor screen from parts that read what they need from one shared screen model,
 * which the provider at the root makes available to them. Frame draws the menu, the tab bar and
 * the view of the active tab, while dialogs, notices, cursors and progress chips are mounted
 * beside it. The loading overlay is also a sibling of Frame, so Frame can be switched off as a
 * whole without switching off what covers it. Views and the collaboration panel sit under separate
 * Suspense boundaries, so waiting for one does not blank the other.
 */
import { Suspense } from "react"
import { RemoteCursorLayer } from "../collaboration/RemoteCursorLayer.tsx"
import { classNames } from "../ui/classNames.ts"
import { ErrorBoundary } from "../ui/ErrorBoundary.tsx"
import { Spinner } from "../ui/Spinner.tsx"
import { screenOnDemand } from "../ui/screenOnDemand.tsx"
import { useDelayedSpinner } from "../ui/useDelayedSpinner.ts"
import { DraftCopyProgress } from "./dialogs/DraftCopyProgress.tsx"
import { DuplicateFilePrompt } from "./dialogs/DuplicateFilePrompt.tsx"
import { ScreenDialogs } from "./dialogs/ScreenDialogs.tsx"
import { AccessNotice } from "./layout/AccessNotice.tsx"
import { ActionStrip } from "./layout/ActionStrip.tsx"
import { BackgroundLoadingBanner } from "./layout/BackgroundLoadingBanner.tsx"
import { CollaborationNotices } from "./layout/CollaborationNotices.tsx"
import { EditorTabBar } from "./layout/EditorTabBar.tsx"
import { EntityKindRow } from "./layout/EntityKindRow.tsx"
import { editorTabs } from "./layout/editorTabs.tsx"
import { isCovered, LoadingOverlay } from "./layout/LoadingOverlay.tsx"
import { LoadingSections } from "./layout/LoadingSectionsBanner.tsx"
import { ProgressChips } from "./layout/ProgressChips.tsx"
import { TopMenuBar } from "./menu/TopMenuBar.tsx"
import { useEditorScreen } from "./model/EditorScreenContext.ts"
import { type EditorScreenProps, EditorScreenProvider } from "./model/EditorScreenProvider.tsx"

/**
 * The dynamic import lets the panel's module load apart from this one, and the async function
 * picks the named export out of it.
 */
const CollaborationPanel = screenOnDemand(
  async () => (await import("../collaboration/panel/CollaborationPanel.tsx")).CollaborationPanel,
)

/** The editor screen of an open project. */
export function Dashboard(props: EditorScreenProps) {
  return (
    <EditorScreenProvider {...props}>
      <LoadingOverlay />
      <Frame />
      <ScreenDialogs />
      <DuplicateFilePrompt />
      <DraftCopyProgress />
      <AccessNotice />
      <Collaboration />
      <CollaborationNotices />
      <RemoteCursors />
      <ProgressChips />
    </EditorScreenProvider>
  )
}

function Collaboration() {
  const projectId = useEditorScreen(model => model.currentProjectId)
  const isOpen = useEditorScreen(model => model.collaborationPanelOpen)
  // Closing the panel unmounts it, so whatever must outlast a close has to live outside its
  // component state. Suspense has no fallback here, so nothing is drawn while the panel suspends.
  return (
    isOpen && (
      <Suspense>
        <CollaborationPanel projectId={projectId ?? undefined} />
      </Suspense>
    )
  )
}

function RemoteCursors() {
  return <RemoteCursorLayer cursors={useEditorScreen(model => model.cursors)} />
}

function Frame() {
  const activeTab = useEditorScreen(model => model.activeEditorTab)
  // A tab id without an entry in editorTabs leaves View undefined, and the frame then asks the
  // user to select a tab.
  const View = editorTabs[activeTab]?.View
  const isInert = useEditorScreen(isCovered)
  // The error boundary is keyed by the tab, so switching tabs mounts a fresh one and an error in
  // one view does not stay on screen over the next. It also lies outside Suspense, so a view that
  // fails to load is caught as well as one that fails to render.
  return (
    <div
      inert={isInert}
      className={classNames(
        "flex h-full flex-col overflow-hidden bg-canvas",
        // The card that lies over it tells what is being done.
        isInert && "[&_:is(.animate-spin,.animate-pulse,[role=status]:has(.animate-spin))]:invisible",
      )}
    >
      <BackgroundLoadingBanner />
      <header className="relative z-40 flex min-h-9 shrink-0 items-center gap-3 px-2 max-[50rem]:gap-x-1 max-md:flex-wrap max-md:gap-y-0.5 max-md:py-1.5">
        <TopMenuBar />
        <ActionStrip />
      </header>
      <EditorTabBar />
      {activeTab === "Entities" && <EntityKindRow />}
      <LoadingSections />
      <ErrorBoundary key={activeTab}>
        <main className="flex min-h-0 flex-1 flex-col overflow-y-auto bg-surface md:flex-row md:[@media(min-height:440px)]:overflow-y-visible">
          <Suspense fallback={<LoadingTab />}>
            {View ? <View /> : <p className="m-auto text-faint">Select a tab</p>}
          </Suspense>
        </main>
      </ErrorBoundary>
    </div>
  )
}

function LoadingTab() {
  // The argument is constantly true because this component is mounted only while a view is
  // suspended; unmounting is what ends the wait.
  return useDelayedSpinner(true) && <Spinner size={20} className="m-auto text-muted" />
}
