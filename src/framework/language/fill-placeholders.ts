/** What a label's placeholders are filled from: named values, a list for numbered ones, or a single value. */
export type LabelContext = Record<string, unknown> | readonly unknown[] | string | number;

/** {name}, {{name}} and {{{name}}}: labels of the app, of its label files and of the server. */
const PLACEHOLDER = /(\{{1,3})\s*(\w+)\s*(\}{1,3})/g;

/**
 * Puts values into a label's placeholders, as text: the template that shows the label escapes it. A single
 * value fills {0} and {{this}}. Only braces that come in twos or threes are surely placeholders, so a name in
 * single braces stays when there is no value for it.
 */
export function fillPlaceholders(text: string, context: LabelContext): string {
  const values = new Map(
    Object.entries(typeof context === 'object' ? context : { 0: context, this: context }),
  );
  return text.replace(PLACEHOLDER, (placeholder, opening: string, name: string, closing: string) => {
    if (opening.length !== closing.length) return placeholder;
    const isMissing = !values.has(name);
    return isMissing && opening.length === 1 ? placeholder : String(values.get(name) ?? '');
  });
}
