/** Browsers offer digests only to pages served securely or from this computer: undefined elsewhere. */
export async function sha256Hex(bytes: BufferSource): Promise<string | undefined> {
  const digest = await crypto.subtle?.digest("SHA-256", bytes)
  return digest && Array.from(new Uint8Array(digest), byte => byte.toString(16).padStart(2, "0")).join("")
}
