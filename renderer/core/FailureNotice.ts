import { type NotificationRequest, notificationService } from "./notificationService.ts"

const shownFor = 8000

/** Tells why something failed until it is tried again: its success must not stand beside that. */
export class FailureNotice {
  #end = () => {}

  tell(title: string, message: string): void {
    this.show({ type: "error", title, message, duration: shownFor })
  }

  /** The same for another outcome that the next try overtakes. */
  show({ duration, ...notice }: NotificationRequest & { readonly duration: number }): void {
    this.end()
    const during = new Promise<void>(resolve => {
      this.#end = resolve
      setTimeout(resolve, duration)
    })
    notificationService.notify({ ...notice, during })
  }

  end(): void {
    this.#end()
  }
}
