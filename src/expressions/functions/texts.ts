/*
 * Joins, cuts, searches and formats texts. `FunctionCall` converts the arguments before `compute`
 * runs, so `concat("a", 1)` joins 'a' and '1'. Positions count from 0.
 */
import type { FunctionDefinition, FunctionTable } from '../function-call.ts';
import { toBoolean } from '../values.ts';

/**
 * Has the order of the arguments of `formatName`: the index of a letter is the index of its name
 * part.
 */
const NAME_PARTS = ['s', 'f', 'l', 't'];

// Every object has a member with this name. Inside the table, TypeScript would use the type of that member.
const writeText: FunctionDefinition = {
  aliases: ['string'],
  type: 'string',
  takes: ['generic'],
  compute: ([value], context) => context.toText(value),
};

export const textFunctions: FunctionTable = {
  concat: { type: 'string', compute: (texts) => texts.join('') },
  charAt: {
    type: 'string',
    takes: ['string', 'number'],
    compute: ([text, place]) => String(text).charAt(Number(place)),
  },
  subStr: {
    type: 'string',
    takes: ['string', 'number', 'number'],
    compute: ([text, start, length]) => cut(String(text), Number(start), Number(length)),
  },
  strToLower: { type: 'string', count: 1, compute: ([text]) => String(text).toLowerCase() },
  strToUpper: { type: 'string', count: 1, compute: ([text]) => String(text).toUpperCase() },
  strlen: { type: 'number', takes: ['string'], compute: ([text]) => String(text).length },
  contains: {
    type: 'boolean',
    takes: ['string', 'string'],
    compute: ([text, part]) => toBoolean(String(text).includes(String(part))),
  },
  formatName: {
    type: 'string',
    count: 4,
    // Replaces the letters in one pass, so letters inside an inserted name stay as they are. A
    // function as replacement also keeps `$&` in a name literal.
    compute: (parts, context) =>
      context.getNameFormat().replace(/[sflt]/g, (letter) => String(parts[NAME_PARTS.indexOf(letter)])),
  },
  toString: writeText,
  translateLabel: {
    aliases: ['translate'],
    type: 'string',
    count: 2,
    compute: ([label, module], context) => context.getLabel(String(label), String(module)),
  },
};

/** A negative start counts from the end. */
function cut(text: string, start: number, length: number): string {
  // `subStr("abcdef", -2, 5)` starts at 6 - 2 = 4 and yields 'ef'. A start before the beginning
  // becomes 0.
  const from = Math.trunc(start < 0 ? Math.max(text.length + start, 0) : start);
  return length > 0 ? text.slice(from, from + length) : '';
}
