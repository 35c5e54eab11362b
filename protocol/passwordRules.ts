const rules: readonly (readonly [isBroken: (password: string) => boolean, text: string])[] = [
  [password => password.length < 8, "Password must be at least 8 characters"],
  [password => !/[A-Z]/.test(password), "Password must contain an uppercase letter"],
  [password => !/[a-z]/.test(password), "Password must contain a lowercase letter"],
  [password => !/[0-9]/.test(password), "Password must contain a number"],
  [password => !/[@#$%^&+=!]/.test(password), "Password must contain a special character (@#$%^&+=!)"],
  [password => /\s/.test(password), "Password cannot contain whitespace"],
]

/** The first rule that a new password breaks, in words for its user. The page and the server ask alike. */
export function checkPasswordRules(password: string): string | undefined {
  return rules.find(([isBroken]) => isBroken(password))?.[1]
}
