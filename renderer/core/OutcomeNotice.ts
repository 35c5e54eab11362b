import { type NotificationRequest, notificationService } from "./notificationService.ts"

const shownFor = 8000

/** Tells how something has ended, until it is tried again: two outcomes must not stand beside each other. */
export class OutcomeNotice {
  #end = () => {}

  /** Why it has failed. */
  tell(title: string, message: string): void {
    this.show({ type: "error", title, message, duration: shownFor })
  }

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
