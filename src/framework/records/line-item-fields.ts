/** A field with this ending only tells the server to set a value of a deal in its open line items, too. */
const ENDING = '_cascade';

export function isForLineItems(name: string): boolean {
  return name.endsWith(ENDING);
}

/** The field that has the value, in the deal and in its line items. */
export function getOriginalField(name: string): string {
  return name.slice(0, -ENDING.length);
}
