import { escape as escapeMarkup } from 'lodash-es';

/** Converts the first letter to upper case and leaves the rest unchanged. */
export function capitalize(text = ''): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** Converts "record-list" to "RecordList". */
export function capitalizeHyphenated(text = ''): string {
  return text.split('-').map(capitalize).join('');
}

/** Converts a code to a part of a class name: "invalid_grant" to "InvalidGrant". */
export function classify(code = ''): string {
  return code.split(/[-_]/).map(capitalize).join('');
}

/** Replaces {0}, {1} ... with the values. Placeholders without a value stay. */
export function formatString(text: string, values: readonly unknown[]): string {
  return text.replace(/\{(\d+)\}/g, (placeholder, index) => String(values[Number(index)] ?? placeholder));
}

/** Escapes text for use in markup, between tags and in quoted attributes. */
export function escapeHtml(text: unknown): string {
  return escapeMarkup(String(text ?? ''));
}

/**
 * Removes the invisible marks that set the text direction. Phones copy them along with a number or an address, and
 * nobody can see why it doesn't work with them.
 */
export function dropDirectionMarks(text: string): string {
  return text.replace(/[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g, '');
}

/** Converts text to markup that shows its line breaks. */
export function toHtml(text: unknown): string {
  return text ? `<p style="white-space: pre-wrap">${escapeHtml(text)}</p>` : '';
}

/** Escapes the text and puts a part of it between tags. */
export function markPart(text: string, start: number, end: number, tag: 'b' | 'strong'): string {
  const [before, marked, after] = [text.slice(0, start), text.slice(start, end), text.slice(end)].map(
    escapeHtml,
  );
  return `${before}<${tag}>${marked}</${tag}>${after}`;
}

/** Whether the text is a valid e-mail address. */
export function isValidEmailAddress(text: string): boolean {
  return /^[\w.!#$%&'*+/=?^`{|}~-]+@[a-z\d](?:[a-z\d-]*[a-z\d])?(?:\.[a-z\d](?:[a-z\d-]*[a-z\d])?)+$/i.test(
    text,
  );
}
