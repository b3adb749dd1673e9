/** Splits a text at its commas, for long lists of names. */
export function splitWords(text: string): string[] {
  return text.split(',').map((word) => word.trim());
}
