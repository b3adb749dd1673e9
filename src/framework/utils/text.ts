import { escape as escapeMarkup } from 'lodash-es';

/** The text with its first letter in upper case; the rest stays. */
export function capitalize(text = ''): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** "record-list" as "RecordList". */
export function capitalizeHyphenated(text = ''): string {
  return text.split('-').map(capitalize).join('');
}

/** A code as a class-name word: "invalid_grant" as "InvalidGrant". */
export function classify(code = ''): string {
  return code.split(/[-_]/).map(capitalize).join('');
}

/** Fills {0}, {1} ... with the values; a placeholder without a value stays. */
export function formatString(text: string, values: readonly unknown[]): string {
  return text.replace(/\{(\d+)\}/g, (placeholder, index) => String(values[Number(index)] ?? placeholder));
}

/** Text made safe to stand in markup, between tags and in quoted attributes. */
export function escapeHtml(text: unknown): string {
  return escapeMarkup(String(text ?? ''));
}

/** The text as markup, with a part of it between tags. */
export function markPart(text: string, start: number, end: number, tag: 'b' | 'strong'): string {
  const [before, marked, after] = [text.slice(0, start), text.slice(start, end), text.slice(end)].map(
    escapeHtml,
  );
  return `${before}<${tag}>${marked}</${tag}>${after}`;
}

/** Whether the text is one complete e-mail address. */
export function isValidEmailAddress(text: string): boolean {
  return /^[\w.!#$%&'*+/=?^`{|}~-]+@[a-z\d](?:[a-z\d-]*[a-z\d])?(?:\.[a-z\d](?:[a-z\d-]*[a-z\d])?)+$/i.test(
    text,
  );
}
