import type { HostChannel } from "../../protocol/hostMessages.ts"
import icon from "../ui/icon.svg"
import type { NoticeTone } from "../ui/Notice.tsx"
import { wordsOf } from "./readField.ts"

export interface NotificationRequest {
  readonly title: string
  readonly message: string
  readonly type: NoticeTone
  /** In milliseconds. */
  readonly duration?: number
  /** It tells of this work, and stays until that has ended. */
  readonly during?: Promise<unknown>
  readonly actions?: readonly NotificationAction[]
}

/** A host is only told the label. */
export interface NotificationAction {
  readonly label: string
  readonly run: () => void
}

/** `isTold` when the page's host has been given the notice too. */
export type ToastSubscriber = (notice: NotificationRequest, isTold: boolean) => void

/** Shows notices where the user sees them: through the page's host, the browser, or as toasts in the page. */
export class NotificationService {
  static #instance: NotificationService | undefined

  static getInstance(): NotificationService {
    NotificationService.#instance ??= new NotificationService()
    return NotificationService.#instance
  }

  /** The host that was there before the page; the page's own host in a plain browser comes later and shows none. */
  readonly #host: HostChannel | undefined = window.vscode
  readonly #subscribers = new Set<ToastSubscriber>()

  /** For callers that would word a notice otherwise there; none does so far. */
  get isVSCode(): boolean {
    return this.#host !== undefined
  }

  /** Hands over every toast until the returned function is called. */
  onToast(subscriber: ToastSubscriber): () => void {
    const own: ToastSubscriber = (...toast) => subscriber(...toast)
    this.#subscribers.add(own)
    return () => {
      this.#subscribers.delete(own)
    }
  }

  notify(request: NotificationRequest): void {
    const notice = { ...request, title: wordsOf(request.title), message: wordsOf(request.message) }
    if (this.#host) {
      const { type, title, message, actions = [] } = notice
      this.#host.postMessage({
        type: "showNotification",
        notification: { type, title, message, actions: actions.map(action => action.label) },
      })
      this.showInPage(notice, true)
    } else if (this.isWebNotificationAvailable()) {
      showBrowserNotification(notice)
    } else {
      this.showInPage(notice, false)
    }
  }

  success(title: string, message: string): void {
    this.notify({ title, message, type: "success", duration: 5000 })
  }

  info(title: string, message: string): void {
    this.notify({ title, message, type: "info", duration: 5000 })
  }

  warning(title: string, message: string): void {
    this.notify({ title, message, type: "warning", duration: 6000 })
  }

  error(title: string, message: string): void {
    this.notify({ title, message, type: "error", duration: 8000 })
  }

  /** For a setting that may come: nothing asks the user so far. */
  async requestPermission(): Promise<NotificationPermission> {
    if (this.#host || !("Notification" in window)) return "denied"
    return Notification.requestPermission()
  }

  isWebNotificationAvailable(): boolean {
    return !this.#host && "Notification" in window && Notification.permission === "granted"
  }

  showInPage(notice: NotificationRequest, isTold: boolean): void {
    for (const subscriber of [...this.#subscribers]) subscriber(notice, isTold)
  }
}

function showBrowserNotification({
  title,
  message,
  duration,
  during,
  actions = [],
}: NotificationRequest): void {
  const notification = new Notification(title, {
    body: message,
    icon,
    tag: `kelvarin-${Date.now()}`,
    requireInteraction: during !== undefined,
  })
  notification.onclick = () => {
    window.focus()
    notification.close()
    // It has room for one.
    actions[0]?.run()
  }
  const close = () => notification.close()
  if (during) during.then(close, close)
  else if (duration) setTimeout(close, duration)
}

export const notificationService = NotificationService.getInstance()
