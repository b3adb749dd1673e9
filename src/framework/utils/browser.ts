/** Reloads the whole page. */
export function hardRefresh(): void {
  location.reload();
}

/** Sets a cookie. Without `days` it expires when the browser closes, and a negative number deletes it. */
export function setCookie(
  name: string,
  value: string,
  { days, path }: { days?: number; path?: string } = {},
): void {
  const parts = [`${encodeURIComponent(name)}=${encodeURIComponent(value)}`];
  if (days !== undefined) parts.push(`max-age=${days * 24 * 60 * 60}`);
  if (path) parts.push(`path=${path}`);
  // biome-ignore lint/suspicious/noDocumentCookie: web views on phones may lack the asynchronous cookie store
  document.cookie = parts.join('; ');
}

export function isTextInput(element?: unknown): element is HTMLInputElement | HTMLTextAreaElement {
  return element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;
}

/**
 * Whether a key belongs to a word that the keyboard composes. Enter may only accept that word. An iPhone ends the word
 * before it reports the key, so that only the key's code tells.
 */
export function isComposing(event?: KeyboardEvent): boolean {
  return event?.isComposing || event?.keyCode === 229;
}
