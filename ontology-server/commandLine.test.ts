/*
 * Checks that mistakeIn quotes the first argument it does not know and accepts a list without one.
 */
import { expect, test } from "vitest"
import { mistakeIn } from "./commandLine.ts"

test.each([
  [["--app.base-url=https://studio.example.org", "--server.port=8081", "-Xmx4000m"], undefined],
  [["--app.base-ur=https://studio.example.org"], "“--app.base-ur=https://studio.example.org” is no switch"],
  [["--app.base-url", "https://studio.example.org"], "“--app.base-url” is no switch"],
  [["--server.port=8081", "port=8082"], "“port=8082” is no switch"],
])("%j", (args, mistake) => {
  // The message goes on to list the known switches, so only a part is compared.
  if (mistake) expect(mistakeIn(args)).toContain(mistake)
  else expect(mistakeIn(args)).toBeUndefined()
})
