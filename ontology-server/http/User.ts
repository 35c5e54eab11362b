/** For code that still looks for these here. */
export * from "../store/User.ts"
