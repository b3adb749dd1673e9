/** The values for a label's placeholders: an object for named ones, a list for numbered ones, or a single value. */
export type LabelContext = Record<string, unknown> | readonly unknown[] | string | number;

/** {name}, {{name}} and {{{name}}}: the app, its label files and the server each use a different form. */
const PLACEHOLDER = /(\{{1,3})\s*(\w+)\s*(\}{1,3})/g;

/**
 * Fills a label's placeholders with text. The template that shows the label escapes it. A single value fills {0} and
 * {{this}}. A name in single braces may not be a placeholder, so it stays if there is no value for it.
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
