/*
 * Builds lists, searches them, and returns the keys or values of the server's dropdown lists.
 * Positions count from 0. Searches compare loosely, so the number 1 is found in a list of the
 * texts '1' and '2'.
 */
import type { FunctionTable } from '../function-call.ts';
import {
  ExpressionError,
  includesLoosely,
  isEqualLoosely,
  toBoolean,
  toList,
  type Value,
} from '../values.ts';

export const listFunctions: FunctionTable = {
  createList: { aliases: ['enum'], type: 'enum', takes: 'generic', compute: (values) => values },
  isInList: {
    aliases: ['isInEnum'],
    type: 'boolean',
    takes: ['generic', 'enum'],
    compute: ([value, list]) => toBoolean(includesLoosely(toList(list), value)),
  },
  indexOf: {
    type: 'number',
    takes: ['generic', 'enum'],
    // Yields -1 if no element matches. `valueAt` rejects that position with an error.
    compute: ([value, list]) => toList(list).findIndex((element) => isEqualLoosely(element, value)),
  },
  valueAt: {
    type: 'generic',
    takes: ['number', 'enum'],
    compute: ([position, list]) => getElement(toList(list), Number(position)),
  },
  getListWhere: {
    type: 'enum',
    takes: ['string', 'enum'],
    // `pairs` is a list of lists, each with a name and a value. The first match counts, and
    // without one the result is an empty list.
    compute: ([key, pairs]) => {
      const pair = toList(pairs)
        .map(toList)
        .find(([name]) => isEqualLoosely(name, key));
      return pair ? pair[1] : [];
    },
  },

  // The server's dropdown lists
  getDropdownKeySet: {
    aliases: ['getDD'],
    type: 'enum',
    takes: ['string'],
    compute: ([name], context) => [...context.getAppListStrings(String(name)).keys()],
  },
  getDropdownValueSet: {
    aliases: ['getTransDD'],
    type: 'enum',
    takes: ['string'],
    compute: ([name], context) => [...context.getAppListStrings(String(name)).values()],
  },
  getDropdownValue: {
    aliases: ['getDDValue'],
    type: 'string',
    count: 2,
    compute: ([name, key], context) => {
      const entries = [...context.getAppListStrings(String(name))];
      // Keys are compared one by one because `Map.get` would miss a key that is equal just
      // loosely, such as a number for a text.
      return entries.find(([candidate]) => isEqualLoosely(candidate, key))?.[1] ?? '';
    },
  },
};

function getElement(list: Value[], position: number): Value {
  if (position >= 0 && position < list.length) return list[position];
  throw new ExpressionError('value_at: Attempt to access an index out of bounds');
}
