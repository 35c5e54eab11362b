/*
 * Shows one form for a bug report or a feature request, sends it and puts the outcome above the
 * fields. A table keyed by kind supplies the wording, and the component's state holds what is
 * typed. While a report is under way its abort controller sits in state, which locks the fields,
 * and unmounting aborts it. A signed-in user with a reachable address is not asked for one;
 * anybody else must give a valid address, which the desktop saves to the local profile after a
 * success. A complete success also starts a timer that leads back to the application.
 */
import { ArrowLeft, Bug, Lightbulb } from "lucide-react"
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from "react"
import type { FeedbackContext, FeedbackKind } from "../../../protocol/pageEvents.ts"
import type { LocalProfile } from "../../../protocol/requestChannels.ts"
import { useAuth } from "../../core/AuthContext.tsx"
import { isDesktopApp, subscribeOnlineStatus } from "../../core/hostEnvironment.ts"
import { validateEmail } from "../../core/inputValidation.ts"
import { readText } from "../../core/readField.ts"
import { isReachable } from "../../core/session/AuthUser.ts"
import { Badge, type Tone } from "../../ui/Badge.tsx"
import { Button } from "../../ui/Button.tsx"
import { Field } from "../../ui/Field.tsx"
import { Notice } from "../../ui/Notice.tsx"
import { Select } from "../../ui/Select.tsx"
import { Tabs } from "../../ui/Tabs.tsx"
import { TextArea } from "../../ui/TextArea.tsx"
import { TextInput } from "../../ui/TextInput.tsx"
import { AttachmentPicker } from "./AttachmentPicker.tsx"
import {
  canReportsArrive,
  type IssueReportResult,
  priorityOptions,
  submitIssueReport,
} from "./issueReports.ts"

/**
 * The fields of the context arrive side by side with the form's own props. Whatever is left after
 * those three are taken out is sent along with the report, so a further prop must be taken out too
 * or it ends up in there.
 */
interface FeedbackFormProps extends FeedbackContext {
  readonly kind: FeedbackKind
  readonly onBack: () => void
  readonly onSwitchKind: () => void
}

/**
 * Applied twice: as the input's `maxLength` and again by a slice in its change handler.
 */
const mostLetters = 200
/**
 * The counter turns to the warning colour above this length, so 180/200 is still plain and 181/200
 * is not.
 */
const manyLetters = 180
/**
 * In milliseconds: how long the success message stays before the form leaves by itself.
 */
const returnDelay = 3000

/**
 * The form takes the entry for its kind apart without checks, so both entries need the same keys.
 * `chip` is the short name on the badge of the result banner.
 */
const words = {
  bug: {
    name: "Report a Bug",
    submit: "Submit Bug Report",
    chip: "Bug",
    Icon: Bug,
    titleHint: "Brief summary of the issue",
    description: "Description",
    descriptionHint: "Describe the issue in detail. Include what you expected vs. what actually happened...",
    tips: [
      "Say what you expected and what happened",
      "List the steps so we can repeat it",
      "Attach a screenshot or the log file if you can",
    ],
  },
  feature: {
    name: "Request a Feature",
    submit: "Submit Feature Request",
    chip: "Feature Request",
    Icon: Lightbulb,
    titleHint: "Brief summary of the feature",
    description: "What problem would this solve?",
    descriptionHint:
      "Describe what you are trying to do, what is hard today, and how you would like it to work...",
    tips: [
      "Describe the problem you are trying to solve",
      "Say who needs it and how often",
      "Mention anything you do today instead",
    ],
  },
} as const

/**
 * A priority without an entry, such as Lowest, gets the neutral tone in the banner.
 */
const priorityChipStyles: Readonly<Record<string, Tone>> = {
  Highest: "error",
  High: "warning",
  Medium: "warning",
  Low: "info",
}

/** Reports a bug or asks for a feature. */
export function FeedbackForm({ kind, onBack, onSwitchKind, ...context }: FeedbackFormProps) {
  const { user } = useAuth()
  // Takes both a token and a reachable address. If either is missing this is undefined, and the
  // email field appears and becomes required.
  const signedInEmail = user?.token && isReachable(user) ? user.email : undefined
  const [title, setTitle] = useState("")
  const [description, setDescription] = useState("")
  const [stepsToReproduce, setSteps] = useState("")
  // Has to be one of the values in `priorityOptions`. A feature request carries it in state as
  // well, but the select is not shown and the value is left out of what is sent.
  const [priority, setPriority] = useState("Medium")
  const [attachments, setAttachments] = useState<readonly File[]>([])
  // Read once for the first render; the subscription below keeps it current from then on.
  const [isOnline, setIsOnline] = useState(() => navigator.onLine)
  const { email, setEmail, rememberEmail } = useReporterEmail()
  const [isEmailTouched, setIsEmailTouched] = useState(false)
  // Flag and handle in one: null when nothing is being sent, otherwise the controller that can
  // abort the request.
  const [sending, setSending] = useState<AbortController | null>(null)
  const [result, setResult] = useState<IssueReportResult | null>(null)
  // The pending return to the application, kept so that unmounting can cancel it.
  const returning = useRef<ReturnType<typeof setTimeout>>(undefined)
  // The cleanup with the empty dependency list would see the null of the first render. Through
  // this ref it finds the controller of the request that is under way now.
  const underWay = useRef(sending)
  underWay.current = sending
  // The timer fires long after the submission was rendered; this way it calls the `onBack` of the
  // latest render.
  const goBack = useEffectEvent(onBack)

  useEffect(() => subscribeOnlineStatus(setIsOnline), [])
  // Runs on unmount only. If the user leaves before the delay is over, the timer must not navigate
  // a second time. Clearing an undefined timer does nothing, so no check is needed.
  useEffect(
    () => () => {
      clearTimeout(returning.current)
      underWay.current?.abort()
    },
    [],
  )

  const { name, submit: submitLabel, Icon, ...texts } = words[kind]
  // An address from the account is not validated here, and the text of the hidden email field is
  // then ignored.
  const emailError = signedInEmail ? undefined : validateEmail(email).error
  // The first unmet condition wins, in the order connection, email, title, description. Online
  // with a valid address and a title of two spaces, this is "Enter a title", because both texts
  // are trimmed for the test. Undefined means that the form can be sent. The same string serves as
  // the footer text and the button's tooltip.
  const blockReason = !isOnline
    ? "Connect to the internet to submit a report"
    : (emailError ??
      (title.trim() === "" ? "Enter a title" : description.trim() === "" ? "Enter a description" : undefined))
  const submitting = sending !== null

  const submit = async () => {
    // The button is disabled under the same conditions; the check here holds for the function
    // itself, whoever calls it.
    if (blockReason || submitting) return
    const controller = new AbortController()
    // Takes away the banner of an earlier attempt, so that it is not read as the answer to this
    // one.
    setResult(null)
    setSending(controller)
    const report = { kind, title, description, stepsToReproduce, priority, attachments, ...context }
    // No try is needed, since failures come back as a result with `success` false. For a signed-in
    // user the email is null, which keeps the field out of the form data, and the token goes along
    // instead.
    const outcome = await submitIssueReport(
      { ...report, email: signedInEmail ? null : email.trim(), token: user?.token },
      controller.signal,
    )
    // The only abort comes from the unmount cleanup. It too comes back as a failed result, which
    // must not be put into the state of a form that is gone.
    if (controller.signal.aborted) return
    setSending(null)
    setResult(outcome)
    // After a failure the fields keep their content and are unlocked, so the user can simply
    // submit again.
    if (!outcome.success) return
    // Saved only once the report has been accepted, so an address from a failed attempt does not
    // reach the profile.
    if (!signedInEmail) rememberEmail()
    // When the report is stored but its copy to the tracker failed, the form stays open so that
    // the warning can be read.
    if (!outcome.trackerFailureReason) returning.current = setTimeout(() => goBack(), returnDelay)
  }

  return (
    <div className="flex min-h-full flex-col">
      <header className="sticky top-0 z-10 flex flex-wrap items-center gap-x-4 gap-y-1 border-b border-line bg-canvas px-4 py-2">
        <Button look="quiet" icon={<ArrowLeft size={14} />} onClick={onBack}>
          Back to app
        </Button>
        <div className="flex min-w-0 flex-1 items-center gap-2">
          <Icon size={18} aria-hidden className="shrink-0 text-accent" />
          <div className="min-w-0">
            <h1 className="text-lg font-semibold">{name}</h1>
            {context.projectName && (
              <div className="truncate text-sm text-muted">Project: {context.projectName}</div>
            )}
          </div>
        </div>
        <Tabs
          label="Kind of feedback"
          tabs={[
            { id: "bug", label: words.bug.name, disabled: submitting },
            { id: "feature", label: words.feature.name, disabled: submitting },
          ]}
          selected={kind}
          onSelect={chosen => {
            // Choosing the tab that is already selected must do nothing, because the callback
            // takes no kind and just flips to the other one.
            if (chosen !== kind && !submitting) onSwitchKind()
          }}
        />
      </header>

      <main className="mx-auto flex w-full max-w-[1040px] flex-1 flex-col gap-6 p-5 lg:flex-row">
        <div className="flex min-w-0 flex-1 flex-col gap-4">
          {!isOnline && (
            <Notice tone="warning">
              <strong>Offline.</strong> Reports are sent to our servers when you are online.{" "}
              {isDesktopApp() ? "Your ontology work continues locally." : "Reconnect, then submit."}
            </Notice>
          )}
          {!canReportsArrive() && (
            <Notice tone="warning">
              No address for reports is set in this installation, so this one cannot arrive. Ask whoever has
              installed the application.
            </Notice>
          )}
          {result && <FeedbackResultBanner result={result} kind={kind} priority={priority} />}
          <Field
            required
            label="Title"
            hint={
              <span className="flex justify-between gap-3">
                Provide a clear, concise summary
                <span className={title.length > manyLetters ? "font-semibold text-warning" : undefined}>
                  {title.length}/{mostLetters}
                </span>
              </span>
            }
          >
            {field => (
              <TextInput
                {...field}
                autoFocus
                disabled={submitting}
                maxLength={mostLetters}
                placeholder={texts.titleHint}
                value={title}
                onChange={event => setTitle(event.target.value.slice(0, mostLetters))}
              />
            )}
          </Field>
          <Field required label={texts.description}>
            {field => (
              <TextArea
                {...field}
                rows={8}
                disabled={submitting}
                placeholder={texts.descriptionHint}
                value={description}
                onChange={event => setDescription(event.target.value)}
              />
            )}
          </Field>
          {kind === "bug" && (
            <Field label="Steps to Reproduce (Optional)">
              {field => (
                <TextArea
                  {...field}
                  rows={6}
                  disabled={submitting}
                  placeholder={"1. Go to...\n2. Click on...\n3. See error..."}
                  value={stepsToReproduce}
                  onChange={event => setSteps(event.target.value)}
                />
              )}
            </Field>
          )}
          <AttachmentPicker attachments={attachments} onChange={setAttachments} disabled={submitting} />
        </div>

        <aside className="flex shrink-0 flex-col gap-4 lg:w-72">
          <Box>
            {kind === "bug" && (
              <Field required label="Priority">
                {field => (
                  <Select
                    {...field}
                    disabled={submitting}
                    value={priority}
                    onChange={event => setPriority(event.target.value)}
                  >
                    {priorityOptions.map(([value, label]) => (
                      <option key={value} value={value}>
                        {label}
                      </option>
                    ))}
                  </Select>
                )}
              </Field>
            )}
            {signedInEmail ? (
              <p className="text-muted">
                Reporting as <span className="text-ink">{signedInEmail}</span>
              </p>
            ) : (
              <Field
                required
                label="Your Email"
                error={isEmailTouched ? emailError : undefined}
                hint="Required. You are not signed in, so this is how we can reply to you."
              >
                {field => (
                  <TextInput
                    {...field}
                    type="email"
                    placeholder="you@example.org"
                    disabled={submitting}
                    value={email}
                    onChange={event => setEmail(event.target.value)}
                    onBlur={() => setIsEmailTouched(true)}
                  />
                )}
              </Field>
            )}
            {context.projectName && <Fact name="Project">{context.projectName}</Fact>}
            {context.ontologyFilePath && <Fact name="File">{context.ontologyFilePath}</Fact>}
          </Box>
          <Box>
            <h2 className="font-medium">A good report has</h2>
            <ul className="list-disc pl-4 text-muted">
              {texts.tips.map(tip => (
                <li key={tip}>{tip}</li>
              ))}
            </ul>
          </Box>
        </aside>
      </main>

      <footer className="sticky bottom-0 z-10 flex items-center gap-3 border-t border-line bg-canvas px-4 py-2">
        <span className="min-w-0 flex-1 truncate text-sm text-muted">
          <span className="text-error">*</span> Required fields{blockReason && ` · ${blockReason}`}
        </span>
        <Button onClick={onBack}>Cancel</Button>
        <Button
          look="primary"
          icon={<Icon size={14} />}
          busy={submitting}
          disabled={submitting || blockReason !== undefined}
          title={blockReason}
          onClick={() => void submit()}
        >
          {submitting ? "Submitting..." : submitLabel}
        </Button>
      </footer>
    </div>
  )
}

function Box({ children }: { readonly children: ReactNode }) {
  return (
    <section className="flex flex-col gap-3 rounded-lg border border-line bg-surface p-4">{children}</section>
  )
}

/**
 * The text may break at any point, so a long path without spaces stays inside the narrow column.
 */
function Fact({ name, children }: { readonly name: string; readonly children: string }) {
  return (
    <div className="min-w-0">
      <div className="text-sm text-faint">{name}</div>
      <div className="wrap-anywhere">{children}</div>
    </div>
  )
}

/**
 * Has three outcomes: an error when the report was not accepted, a warning when it was stored but
 * not copied to the tracker, and a success otherwise. The badges appear in the last two. The alert
 * role makes screen readers announce the banner when it appears.
 */
function FeedbackResultBanner({
  result: { success, message, trackerFailureReason },
  kind,
  priority,
}: {
  readonly result: IssueReportResult
  readonly kind: FeedbackKind
  readonly priority: string
}) {
  return (
    <div role="alert">
      <Notice tone={!success ? "error" : trackerFailureReason ? "warning" : "success"} title={message}>
        {trackerFailureReason && <p>OpenProject sync failed: {trackerFailureReason}</p>}
        {success && (
          <span className="flex gap-1 pt-1">
            <Badge>{words[kind].chip}</Badge>
            {kind === "bug" && <Badge tone={priorityChipStyles[priority] ?? "neutral"}>{priority}</Badge>}
          </span>
        )}
      </Notice>
    </div>
  )
}

/** In the desktop the address is kept in the local profile, so that the next report starts with it. */
function useReporterEmail() {
  const { user } = useAuth()
  const [email, setEmail] = useState("")
  // Kept whole, so that saving a new address writes the other fields back with it.
  const [profile, setProfile] = useState<LocalProfile | null>(null)
  // As an effect event it reads the current `user` without making the effect depend on it, so a
  // change of user does not cause a second read of the profile.
  const start = useEffectEvent((known: LocalProfile | null) => {
    setProfile(known)
    // The saved address comes first, then the account's if it is reachable, then an empty text.
    // The second case matters for a user who has an address but no token, as the form still asks
    // for one there.
    const own = readText(known, "email") ?? (user && isReachable(user) ? user.email : "")
    // Whoever types meanwhile is not interrupted.
    setEmail(typed => typed || own)
  })
  // Outside the desktop nothing is read, and the field starts empty.
  useEffect(() => {
    if (!isDesktopApp()) return
    let isShown = true
    // A missing bridge or method counts as an empty profile. `start` then still runs and can offer
    // the account's address.
    const read = window.desktopBridge?.getProfile?.() ?? Promise.resolve(null)
    // A failed read is treated like an empty profile. The flag keeps an answer that arrives after
    // the unmount from setting state.
    read.catch(() => null).then(known => isShown && start(known))
    return () => {
      isShown = false
    }
  }, [])
  // Spreading a null profile adds nothing, so the saved object then holds the address alone. The
  // caller does not wait, and a failed save leaves the sent report untouched.
  const rememberEmail = () => {
    if (isDesktopApp())
      window.desktopBridge?.saveProfile?.({ ...profile, email: email.trim() }).catch(() => {
        // It is asked for again.
      })
  }
  return { email, setEmail, rememberEmail }
}
