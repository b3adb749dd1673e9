/**
 * A parameter takes a whole segment of the address. The look-ahead says so: without it, a long hostile address would
 * be tried in every way of sharing its letters out among optional parameters.
 */
const SEGMENT = '([^/?]+)(?![^/?])';

/** Stands for a missing value while an address is built. No value contains it. */
const GAP = '\0';

/**
 * Compiles the pattern of an address: ":module" stands for any segment, a part in parentheses can be missing, and
 * everything else stands for itself, "?" included.
 */
export function compilePattern(pattern: string): RegExp {
  const source = pattern.replace(/:\w+|[^\w/]/g, (token) => {
    if (token === '(') return '(?:';
    if (token === ')') return ')?';
    return token.length > 1 ? SEGMENT : `\\${token}`;
  });
  return new RegExp(`^${source}$`);
}

/** Continues an address by the pattern of a further step. */
export function joinPatterns(patterns: string[]): string {
  return patterns.reduce((whole, part) => whole + (part.startsWith('(') ? '' : '/') + part);
}

export function getParameterNames(pattern: string): string[] {
  return Array.from(pattern.matchAll(/:(\w+)/g), ([, name = '']) => name);
}

/** Builds an address with all parts of the pattern, up to the first parameter that has no value. */
export function fillPattern(pattern: string, values: object): string {
  const known = new Map<string, unknown>(Object.entries(values));
  const [address = ''] = pattern
    .replace(/[()]/g, '')
    .replace(/:(\w+)/g, (_match, name) => String(known.get(name) ?? GAP))
    .split(GAP);
  return address.replace(/^\/+|\/+$/g, '');
}

/** Decodes a part of an address; one that isn't properly encoded stays as it is. */
export function decodeSegment(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
