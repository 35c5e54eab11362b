import "react"

declare module "react" {
  /** Styles may set variables of their own, such as `--panel-width`. */
  interface CSSProperties {
    [variable: `--${string}`]: string | number
  }
}
