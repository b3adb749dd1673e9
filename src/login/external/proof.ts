/** Proves that the app that redeems a code is the one that requested it (PKCE). */
export interface Proof {
  /** Sent with the code, and only to the identity service. */
  verifier: string;
  /** Sent with the request for the code. */
  challenge: { code_challenge: string; code_challenge_method: 'S256' };
}

/** Returns nothing if the service doesn't support it or the web view can't create it. */
export async function createProof(methods: unknown): Promise<Proof | undefined> {
  if (!Array.isArray(methods) || !methods.includes('S256') || !crypto.subtle) return undefined;
  const verifier = toBase64Url(crypto.getRandomValues(new Uint8Array(32)));
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(verifier));
  const code_challenge = toBase64Url(new Uint8Array(hash));
  return { verifier, challenge: { code_challenge, code_challenge_method: 'S256' } };
}

function toBase64Url(bytes: Uint8Array): string {
  return btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '');
}
