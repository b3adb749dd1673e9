/** A parameter takes a whole segment of the address. The look-ahead keeps hostile addresses from being tried in every split. */
const SEGMENT = '([^/?]+)(?![^/?])';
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

export function getParameterNames(pattern: string): string[] {
  return Array.from(pattern.matchAll(/:(\w+)/g), ([, name = '']) => name);
}

/** Builds an address with all parts of the pattern, up to the first parameter that has no value. */
export function fillPattern(pattern: string, values: object): string {
  const known = new Map(Object.entries(values));
  const [address = ''] = pattern
    .replace(/[()]/g, '')
    .replace(/:(\w+)/g, (_match, name) => String(known.get(name) ?? GAP))
    .split(GAP);
  return address.replace(/^\/+|\/+$/g, '');
}
