import { classNames } from "./classNames.ts"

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
      src="/icon.svg"
      alt="Kelvarin Studio"
      width={size}
      height={size}
      draggable={false}
      className={classNames("shrink-0 select-none", rounded && "rounded-[22%]", className)}
    />
  )
}
