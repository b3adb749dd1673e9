/**
 * A short hash of a value, to detect changes. It isn't secure, but gives the same result in Node.js and in a browser.
 */
export function hashOf(value: unknown): string {
  let [first, second] = [0xdeadbeef, 0x41c6ce57];
  for (const character of JSON.stringify(value)) {
    const code = character.charCodeAt(0);
    first = Math.imul(first ^ code, 2654435761);
    second = Math.imul(second ^ code, 1597334677);
  }
  return [first, second].map((half) => (half >>> 0).toString(16).padStart(8, '0')).join('');
}
