import type { ReactNode } from "react"
import { AuthProvider, useAuth } from "../core/AuthContext.tsx"

/** Draws a screen for a test as the application does: once it is known who the user is. */
export function TestSession({ children }: { readonly children: ReactNode }) {
  return (
    <AuthProvider>
      <ForUser>{children}</ForUser>
    </AuthProvider>
  )
}

function ForUser({ children }: { readonly children: ReactNode }) {
  return useAuth().user && children
}
