import { createRoot } from "react-dom/client"
import { installBrowserBridge } from "../browserHost/BrowserBridge.ts"
import { CollaborationProvider } from "../collaboration/CollaborationContext.tsx"
// Signing out removes the key for the assistant, also when nobody has asked it anything.
import "../assistant/keyStore.ts"
import "../editing/textFields.ts"
import { AuthProvider } from "../core/AuthContext.tsx"
import { EntityPreferencesProvider } from "../core/entityPreferences.tsx"
import { ThemeProvider } from "../core/theme/ThemeProvider.tsx"
import { DesktopUpdateBanner } from "../help/DesktopUpdateBanner.tsx"
import { FeedbackOverlay } from "../help/feedback/FeedbackOverlay.tsx"
import { publishPluginGlobals } from "../plugins/pluginGlobals.ts"
import { ErrorBoundary } from "../ui/ErrorBoundary.tsx"
import { AppContent } from "./AppContent.tsx"
import { PageToasts } from "./PageToasts.tsx"

/** Starts the page. React's strict mode is off: its doubled effects would write the browser's history twice. */
export function startPage(root: Element): void {
  installBrowserBridge()
  createRoot(root).render(
    <ThemeProvider>
      <ErrorBoundary>
        <AuthProvider>
          <EntityPreferencesProvider>
            <CollaborationProvider>
              <FeedbackOverlay>
                <AppContent />
              </FeedbackOverlay>
              <DesktopUpdateBanner />
            </CollaborationProvider>
          </EntityPreferencesProvider>
        </AuthProvider>
      </ErrorBoundary>
      <PageToasts />
    </ThemeProvider>,
  )
  publishPluginGlobals()
}
