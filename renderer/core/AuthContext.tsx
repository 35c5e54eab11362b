import { createContext, type ReactNode, useContext, useEffect, useState } from "react"
import { useStore } from "zustand"
import { type AuthContextValue, createSession, type Session } from "./session.ts"

export const AuthContext = createContext<Session | null>(null)

export function AuthProvider({ children }: { readonly children: ReactNode }) {
  const [session] = useState(createSession)
  useEffect(() => session.start(), [session])
  return <AuthContext value={session}>{children}</AuthContext>
}

/** Who is signed in, and the operations that change it. */
export function useAuth(): AuthContextValue {
  return useStore(useSession())
}

/** The session itself, for handlers that must know who is signed in when they run. */
export function useSession(): Session {
  const session = useContext(AuthContext)
  if (!session) throw new Error("useAuth must be used within an AuthProvider")
  return session
}
