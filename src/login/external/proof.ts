/** Shows that whoever redeems a code is the one who has asked for it (PKCE). */
export interface Proof {
  /** Goes to the identity service with the code, and nowhere else. */
  verifier: string;
  /** Goes along with the question for the code. */
  challenge: { code_challenge: string; code_challenge_method: 'S256' };
}

/** Gives none for services that don't ask for it, and in web views that can't make one. */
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
