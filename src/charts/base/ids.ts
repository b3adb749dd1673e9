let last = 0;

/** A number that no other drawing on the page has, for the ids inside it. */
export function createId(): number {
  last += 1;
  return last;
}
