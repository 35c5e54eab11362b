import { type ComponentProps, useLayoutEffect, useRef } from "react"
import { TextInput } from "./TextInput.tsx"

/** A field for an IRI. One that is too long shows its end, where IRIs differ. */
export function IriInput(props: Omit<ComponentProps<typeof TextInput>, "ref" | "mono">) {
  const input = useRef<HTMLInputElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text has another end
  useLayoutEffect(() => {
    const field = input.current
    if (field && field !== document.activeElement) field.scrollLeft = field.scrollWidth
  }, [props.value])
  // Dots in the place of the end would hide it again.
  return <TextInput {...props} ref={input} mono style={{ textOverflow: "clip" }} />
}
