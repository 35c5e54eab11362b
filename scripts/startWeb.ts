/*
 * Importing webServer.ts does the actual start: its top-level code spawns the server and waits for
 * its port, so these lines print only after that has succeeded.
 */
import { existsSync } from "node:fs"
import { join } from "node:path"
import { address, folder, passwordFile } from "./webServer.ts"

/** Starts the web application for a team. */

console.log(`Kelvarin Studio for teams: ${address}`)
if (existsSync(passwordFile))
  console.log(`The administrator is “admin”; the first password stands in ${passwordFile}.`)
if (!process.env.APP_EMAIL_SMTP && !process.argv.some(argument => argument.startsWith("--app.email.smtp=")))
  console.log(
    `Without a mail server (--app.email.smtp=…) all mails lie in ${join(folder, "mail")}: pass them on.`,
  )
