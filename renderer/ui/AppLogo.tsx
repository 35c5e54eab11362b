/*
 * Draws the bundled icon as a square of `size` pixels that can be neither dragged nor selected; a
 * caller's `className` joins the built-in classes.
 */
import { classNames } from "./classNames.ts"
import icon from "./icon.svg"

export function AppLogo({
  size = 32,
  rounded = true,
  className,
}: {
  /** In pixels. */
  readonly size?: number
  readonly rounded?: boolean
  readonly className?: string
}) {
  return (
    <img
      src={icon}
      alt="Kelvarin Studio"
      width={size}
      height={size}
      draggable={false}
      className={classNames("shrink-0 select-none", rounded && "rounded-[22%]", className)}
    />
  )
}
