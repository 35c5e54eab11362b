/*
 * Plays through signing in, signing up and setting a new password as a user would, by placeholder
 * and button name. The forms run inside the real `AuthProvider`, while `testServer` answers in
 * place of the API and records what was asked. Each test sets its answers before it presses a
 * button, then checks the visible text, the requests sent or the callback.
 */
import { act, render, screen, waitFor } from "@testing-library/react"
import userEvent from "@testing-library/user-event"
import type { ReactNode } from "react"
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest"
import { AuthProvider } from "../../core/AuthContext.tsx"
import { refuse, type TestServer, testServer } from "../testServer.ts"
import { LoginForm } from "./LoginForm.tsx"
import { ResetPasswordPage } from "./ResetPasswordPage.tsx"
import { SignupForm } from "./SignupForm.tsx"

let server: TestServer

/**
 * Props shared by the sign-in and sign-up forms. `as const` keeps "cloud" a literal type instead
 * of a plain string.
 */
const form = { deploymentType: "cloud", onSwitchDeploymentType: vi.fn(), onToggleForm: vi.fn() } as const

beforeEach(() => {
  // Keeps expected failures out of the test output; `restoreAllMocks` brings the console back
  // after each test.
  for (const level of ["log", "warn", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
  // A new server for each test, so the counts of `sent` start at zero. The maintenance status is
  // in the table because a path without an entry is answered with a 404.
  server = testServer({ "GET /api/maintenance/status": {} })
})

afterEach(() => {
  // Needed after the last test, which switches to fake timers and doesn't switch back itself.
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const open = (page: ReactNode) => render(<AuthProvider>{page}</AuthProvider>)
const button = (name: string) => screen.getByRole("button", { name })
/**
 * Requests are recorded before an answer is looked up, so one without an answer counts too. A
 * count of 0 therefore means that the form sent nothing.
 */
const sent = (path: string) => server.requests.filter(request => request === `POST /api/auth/${path}`).length

async function fill(fields: Readonly<Record<string, string>>) {
  for (const [placeholder, text] of Object.entries(fields)) {
    const field = screen.getByPlaceholderText(placeholder)
    // Typing adds to what a field holds, so clearing first lets a later call replace an earlier
    // entry.
    await userEvent.clear(field)
    await userEvent.type(field, text)
  }
}

describe("signing in", () => {
  // The password doesn't matter, since the answer is fixed by the table. Waits for the alert and
  // gives its whole text, so the caller can compare it exactly.
  const signIn = async (name: string) => {
    await fill({ "Enter your username": name, "Enter your password": "wrong" })
    await userEvent.click(button("Sign In"))
    return (await screen.findByRole("alert")).textContent
  }

  test("a refusal tells its own reason and nothing else", async () => {
    server.answer({ "POST /api/auth/login": refuse(401, "Invalid username or password") })
    open(<LoginForm {...form} />)
    expect(await signIn("ann")).toBe("Login failed: Invalid username or password")
    expect(screen.queryByText(/Session expired/)).toBeNull()
    expect(screen.queryByText("Resend verification link")).toBeNull()
  })

  test("an address that waits to be confirmed gets another link", async () => {
    server.answer({
      "POST /api/auth/login": refuse(403, "Account Not Verified"),
      "POST /api/auth/resend-verification": { message: "On its way." },
    })
    open(<LoginForm {...form} />)
    // A name of two spaces still gets the 403 that brings up the resend button, but asking for a
    // link with it is refused before any request.
    await signIn("  ")
    await userEvent.click(button("Resend verification link"))
    await screen.findByText("Enter your email or username first.")
    expect(sent("resend-verification")).toBe(0)
    await fill({ "Enter your username": " ann " })
    await userEvent.click(button("Resend verification link"))
    await screen.findByText("On its way.")
    // The spaces around " ann " are gone, and the user name travels in the field `email`.
    expect(server.bodyOf("POST /api/auth/resend-verification")).toEqual({ email: "ann" })
  })
})

describe("signing up", () => {
  const person = { Username: "ann", "Email Address": "ann@lab.org" }

  test("nothing is sent before the passwords are right; the first reason is told", async () => {
    open(<SignupForm {...form} />)
    await fill({ ...person, Password: "abcdefgh", "Confirm Password": "other" })
    expect(button("Sign Up")).toHaveProperty("disabled", true)
    await userEvent.click(button("Terms and Conditions"))
    expect(screen.getAllByRole("heading", { level: 3 }).map(heading => heading.textContent)).toEqual(
      expect.arrayContaining(["1. Acceptance of Terms", "10. Contact"]),
    )
    // More than one button can bear the name "Close"; the first is taken.
    await userEvent.click(screen.getAllByRole("button", { name: "Close" })[0]!)
    const consent = screen.getByRole("checkbox")
    // Having opened the terms doesn't count as agreeing to them.
    expect(consent).toHaveProperty("checked", false)
    await userEvent.click(consent)

    await userEvent.click(button("Sign Up"))
    // Two things are wrong here, the missing capital in "abcdefgh" and the differing confirmation,
    // but only the first is told.
    expect(screen.getByRole("alert").textContent).toBe("Password must contain an uppercase letter")
    // The confirmation still holds "other", so the next press gets as far as the comparison.
    await fill({ Password: "Abcdefg1!" })
    await userEvent.click(button("Sign Up"))
    expect(screen.getByRole("alert").textContent).toBe("Passwords don't match.")
    expect(sent("signup")).toBe(0)
  })

  test("the new account waits for its address to be confirmed", async () => {
    // The answer itself has no `requiresVerification`; the form gets that flag by way of `signup`
    // in the auth context.
    server.answer({ "POST /api/auth/signup": { email: "ann@lab.org", message: "Look into your mail." } })
    const onVerificationRequired = vi.fn()
    open(<SignupForm {...form} onVerificationRequired={onVerificationRequired} />)
    await fill({ ...person, Password: "Abcdefg1!", "Confirm Password": "Abcdefg1!" })
    await userEvent.click(screen.getByRole("checkbox"))
    await userEvent.click(button("Sign Up"))
    await waitFor(() => expect(onVerificationRequired).toHaveBeenCalledExactlyOnceWith("ann@lab.org"))
  })
})

test("a new password leads back to the sign-in form after three seconds, once", async () => {
  server.answer({ "POST /api/auth/reset-password": { message: "Done." } })
  const onBackToLogin = vi.fn()
  open(<ResetPasswordPage initialToken="T0ken" onBackToLogin={onBackToLogin} />)
  await fill({ "Enter new password": "short", "Confirm new password": "Abcdefg1!" })
  await userEvent.click(button("Reset Password"))
  expect(screen.getByRole("alert").textContent).toBe("Password must be at least 8 characters")
  expect(sent("reset-password")).toBe(0)

  await fill({ "Enter new password": "Abcdefg1!" })
  // Faked only now, so that the countdown is under control. `shouldAdvanceTime` lets the fake
  // clock move along with real time, without which the waiting in `findByText` could hang.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  await userEvent.click(button("Reset Password"))
  await screen.findByText("Redirecting to sign in in 3s…")
  await act(() => vi.advanceTimersByTimeAsync(1000))
  screen.getByText("Redirecting to sign in in 2s…")
  // Goes four seconds further, well past the end of the countdown, to show that the callback isn't
  // called a second time.
  for (let second = 0; second < 4; second++) await act(() => vi.advanceTimersByTimeAsync(1000))
  expect(onBackToLogin).toHaveBeenCalledOnce()
})
