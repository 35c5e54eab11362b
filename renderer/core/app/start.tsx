/*
 * Mounts the whole React tree into the element it is given, with the providers nested around the
 * application's content.
 */
import { createRoot } from "react-dom/client"
import { installBrowserBridge } from "../../browserHost/BrowserBridge.ts"
import { CollaborationProvider } from "../../collaboration/CollaborationContext.tsx"
import "../../editing/textFields.ts"
import { ErrorBoundary } from "../../ui/ErrorBoundary.tsx"
import { AuthProvider } from "../AuthContext.tsx"
import { EntityPreferencesProvider } from "../entityPreferences.tsx"
import { ThemeProvider } from "../ThemeProvider.tsx"
import { AppContent } from "./AppContent.tsx"
import { publishPluginGlobals } from "./pluginGlobals.ts"
import { UnseenToasts } from "./UnseenToasts.tsx"

/** Starts the page. React's strict mode is off: its doubled effects would write the browser's history twice. */
export function startPage(root: Element): void {
  // Comes before the render, so that components find the bridge already installed.
  installBrowserBridge()
  // A provider can use the contexts of those around it, so their order matters. The notices stand
  // outside the error boundary and stay on screen when it catches a failure of the application.
  createRoot(root).render(
    <ThemeProvider>
      <ErrorBoundary>
        <AuthProvider>
          <EntityPreferencesProvider>
            <CollaborationProvider>
              <AppContent />
            </CollaborationProvider>
          </EntityPreferencesProvider>
        </AuthProvider>
      </ErrorBoundary>
      <UnseenToasts />
    </ThemeProvider>,
  )
  void publishPluginGlobals()
}
