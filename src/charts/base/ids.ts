let last = 0;

/** Returns a number that is unique on the page, for ids inside a drawing. */
export function createId(): number {
  last += 1;
  return last;
}
