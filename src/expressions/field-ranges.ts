import type { ExpressionContext } from './expression-context.ts';
import { ExpressionError } from './values.ts';

/** Matches a quoted text, a range, or a "%" that doesn't start a range. */
const PARTS = /"(?:[^"\\]|\\.)*"?|%([^[\]]*)\[([^\],]*)(?:,([^\]]*))?\]|%/gs;

/**
 * Expands ranges of numbered fields, as far as the context has these fields: `%price_[1,3]` becomes
 * `$price_1,$price_2,$price_3`. A range without an end continues until a field is missing.
 */
export function writeOutRanges(text: string, context: ExpressionContext): string {
  return text.replace(PARTS, (part, prefix, from, to) => {
    if (part === '%') throw new ExpressionError('Invalid range syntax');
    if (prefix === undefined) return part;
    const names = listFields(prefix, readBound(from, context), to && readBound(to, context), context);
    return names.map((name) => `$${name}`).join(',');
  });
}

function readBound(bound: string, context: ExpressionContext): number {
  const [, field] = /^\s*\$(\w+)\s*$/.exec(bound) ?? [];
  return Number.parseInt(String(field ? context.getValue(field).evaluate() : bound), 10);
}

function listFields(
  prefix: string,
  from: number,
  to: number | undefined,
  context: ExpressionContext,
): string[] {
  const names: string[] = [];
  for (let number = from; to === undefined || number <= to; number++) {
    const name = prefix + number;
    if (context.hasField(name)) names.push(name);
    else if (to === undefined) break;
  }
  return names;
}
