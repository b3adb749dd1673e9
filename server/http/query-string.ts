/*
 * Turns the text of a query into nested lists and objects. Each parameter name is split into a
 * path, which grows a tree of maps. The tree is converted only after the last parameter, because
 * all keys of a branch decide whether it is a list.
 */
import { ApiError } from './api-error.ts';

/** A value of the query. All texts stay texts. */
export type QueryValue = string | QueryValue[] | { [name: string]: QueryValue };
export type Query = Record<string, QueryValue>;

type Branch = Map<string, Branch | string>;

const DEEPEST_NESTING = 32;

/** Parses a query that writes lists and objects with brackets: `filter[0][name][$in][]=a`. */
export function parseQuery(text: string): Query {
  const root: Branch = new Map();
  for (const [name, value] of new URLSearchParams(text)) {
    const path = splitName(name);
    if (path.length > DEEPEST_NESTING)
      throw new ApiError('invalid_parameter', 'The query is nested too deeply');
    const last = path.pop() ?? name;
    const branch = path.reduce(growBranch, root);
    // Empty brackets take the branch's size as key, so `a[]=x&a[]=y` fills the keys 0 and 1.
    branch.set(last === '' ? String(branch.size) : last, value);
  }
  return toObject(root);
}

function splitName(name: string): string[] {
  const bracket = name.indexOf('[');
  if (bracket < 1 || !name.endsWith(']')) return [name];
  return [name.slice(0, bracket), ...name.slice(bracket + 1, -1).split('][')];
}

function growBranch(parent: Branch, name: string): Branch {
  const key = name === '' ? String(parent.size) : name;
  const known = parent.get(key);
  // A text that is already in this place is replaced by a branch, as in `a=1&a[b]=2`.
  if (known instanceof Map) return known;
  const branch: Branch = new Map();
  parent.set(key, branch);
  return branch;
}

function toValue(branch: Branch | string): QueryValue {
  if (typeof branch === 'string') return branch;
  // Only digits as keys make a list. Its order is that of arrival: `a[1]=x&a[0]=y` gives x, then
  // y.
  const isList = [...branch.keys()].every((key) => /^\d+$/.test(key));
  return isList ? [...branch.values()].map(toValue) : toObject(branch);
}

/** `fromEntries` only creates own members, so a member called `__proto__` is harmless. */
function toObject(branch: Branch): Query {
  return Object.fromEntries([...branch].map(([name, value]) => [name, toValue(value)]));
}
