/*
 * Checks texts that a user types into forms and answers with a result instead of throwing. Names
 * and descriptions go through `sanitizeInput`, which looks for refused patterns, and then through
 * their own length and character rules; emails and roles have separate checks. The first rule that
 * fails gives the only message.
 */
import { workspaceRoles } from "../../protocol/roles.ts"
import { normalizeWorkspaceRole } from "./roles.ts"

/**
 * `sanitized` comes from `sanitizeInput` and the name checks that pass its result on; other
 * results leave it out, even valid ones.
 */
export interface ValidationResult {
  readonly isValid: boolean
  /** Why the text is refused. */
  readonly error?: string
  /** The text as it should be stored. */
  readonly sanitized?: string
}

/**
 * Texts that no name or description needs. This only tells the user early: the server checks its own input, and
 * the page draws whatever it gets as text.
 */
const refusals: readonly {
  readonly error: string
  /**
   * None may carry the `g` flag: `test` would then remember its position, and the same text could
   * pass on the next call.
   */
  readonly patterns: readonly RegExp[]
  readonly clean?: (text: string) => string
}[] = [
  {
    error: "Invalid characters detected. HTML tags and scripts are not allowed.",
    patterns: [/[<>]/, /javascript:/i, /on\w+=/i],
    // Removes the brackets only, so "<b>" becomes "b", and the result may still match the other
    // patterns.
    clean: text => text.replace(/[<>]/g, ""),
  },
  { error: "Invalid path characters detected.", patterns: [/\.\.[/\\]/, /%2e%2e|%252e/i] },
  { error: "Invalid null byte detected.", patterns: [/%00|\\x00|\\0/i] },
]

/**
 * A text of spaces is not empty here and passes with "" as `sanitized`; callers that need content
 * must check for it first. With several matches, the order of `refusals` decides the message.
 */
export function sanitizeInput(text: string | null | undefined): ValidationResult {
  if (!text) return { isValid: false, error: "Input is required", sanitized: "" }
  const refusal = refusals.find(({ patterns }) => patterns.some(pattern => pattern.test(text)))
  if (!refusal) return { isValid: true, sanitized: text.trim() }
  return { isValid: false, error: refusal.error, sanitized: refusal.clean?.(text) ?? text }
}

/**
 * The minimum counts the trimmed text and the maximum the text as typed. With `min` 0 an empty
 * text is valid.
 */
export function validateLength(
  text: string,
  min: number,
  max: number,
  fieldName = "Field",
): ValidationResult {
  const trimmed = text.trim()
  if (trimmed === "" && min > 0) return refused(`${fieldName} cannot be empty`)
  if (trimmed.length < min) return refused(`${fieldName} must be at least ${min} characters`)
  if (text.length > max) return refused(`${fieldName} cannot exceed ${max} characters`)
  return { isValid: true }
}

export function validateEmail(text: string): ValidationResult {
  if (!text) return refused("Email is required")
  // Spaces around the address are refused, not trimmed. The domain needs a dot with something on
  // both sides, so "a@b" and "a@.c" fail.
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text) ? { isValid: true } : refused("Invalid email format")
}

export function validateWorkspaceName(text: string): ValidationResult {
  return validateName(text, "Workspace name")
}

export function validateProjectName(text: string): ValidationResult {
  const result = validateName(text, "Project name")
  // "<" and ">" never get this far, since `validateName` has already refused them as markup. "Q3:
  // goals" does, and fails on the colon.
  if (!result.isValid || !/[<>:"/\\|?*]/.test(text)) return result
  return refused('Project name cannot contain: < > : " / \\ | ? *')
}

/**
 * A description is optional, so an empty one is valid. One of spaces alone is valid too.
 */
export function validateDescription(text: string): ValidationResult {
  if (!text) return { isValid: true }
  const content = sanitizeInput(text)
  if (!content.isValid) return content
  return text.length > 1000 ? refused("Description cannot exceed 1000 characters") : { isValid: true }
}

export function validateRole(text: string): ValidationResult {
  if (!text) return refused("Role is required")
  if (normalizeWorkspaceRole(text)) return { isValid: true }
  return refused(`Invalid role. Allowed values: ${workspaceRoles.join(", ")}`)
}

/**
 * On success this returns the result of `sanitizeInput`, not that of the length check, so that the
 * caller gets the trimmed name.
 */
function validateName(text: string, fieldName: string): ValidationResult {
  if (!text?.trim()) return refused(`${fieldName} is required`)
  const content = sanitizeInput(text)
  if (!content.isValid) return content
  const length = validateLength(text, 1, 255, fieldName)
  return length.isValid ? content : length
}

function refused(error: string): ValidationResult {
  return { isValid: false, error }
}
