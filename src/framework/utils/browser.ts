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
