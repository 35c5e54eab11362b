import { Button, type ButtonProps } from "../ui/Button.tsx"

/** The confirm button of the dialogs that create entities. */
export function CreateButton({ children = "Create", ...rest }: Omit<ButtonProps, "look">) {
  return (
    <Button {...rest} look="primary">
      {children}
    </Button>
  )
}
