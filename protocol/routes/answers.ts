/** The answer where "done" is all there is to say; a handler then returns nothing. */
export interface Done {
  readonly success: true
}
