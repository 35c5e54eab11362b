/** A session token with these claims, as a server would sign it. */
export function testToken(claims: Readonly<Record<string, unknown>>): string {
  const payload = Buffer.from(JSON.stringify(claims)).toString("base64url")
  return `e30.${payload}.signature`
}
