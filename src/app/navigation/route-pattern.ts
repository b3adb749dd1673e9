/**
 * A parameter matches a whole segment of the address. The lookahead prevents catastrophic backtracking: without it, a
 * long malicious address could be split among optional parameters in countless ways.
 */
const SEGMENT = '([^/?]+)(?![^/?])';

/** Placeholder for a missing value while an address is built. No value contains it. */
const GAP = '\0';

/**
 * Compiles a route pattern. ":module" matches any segment, and a part in parentheses is optional. Everything else is
 * matched literally, including "?".
 */
export function compilePattern(pattern: string): RegExp {
  const source = pattern.replace(/:\w+|[^\w/]/g, (token) => {
    if (token === '(') return '(?:';
    if (token === ')') return ')?';
    return token.length > 1 ? SEGMENT : `\\${token}`;
  });
  return new RegExp(`^${source}$`);
}

/** Joins the patterns of several steps into one. */
export function joinPatterns(patterns: string[]): string {
  return patterns.reduce((whole, part) => whole + (part.startsWith('(') ? '' : '/') + part);
}

export function getParameterNames(pattern: string): string[] {
  return Array.from(pattern.matchAll(/:(\w+)/g), ([, name = '']) => name);
}

/** Builds an address from a pattern. Stops at the first parameter without a value. */
export function fillPattern(pattern: string, values: object): string {
  const known = new Map<string, unknown>(Object.entries(values));
  const [address = ''] = pattern
    .replace(/[()]/g, '')
    .replace(/:(\w+)/g, (_match, name) => String(known.get(name) ?? GAP))
    .split(GAP);
  return address.replace(/^\/+|\/+$/g, '');
}

/** Decodes a segment of an address. Returns it unchanged if it isn't encoded properly. */
export function decodeSegment(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
