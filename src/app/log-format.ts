import { castArray, isObject } from 'lodash-es';
import { maskSecrets } from '../framework/mask-secrets';
import { membersOf } from '../framework/utils/members';

type Picker = (items: unknown[]) => unknown[];

/** Shortens log lines by their first item: names in place of whole objects. */
const PICKERS = new Map<unknown, Picker>([
  [
    'NAVIGATE',
    ([tag, request]) => [tag, membersOf(request).url, membersOf(membersOf(request).initiator).name],
  ],
  [
    'LOADSCREEN',
    ([tag, screen]) => [tag, ...castArray(membersOf(screen).layouts).slice(0, 2).map(getViewName)],
  ],
  ['APPEVENT', pickAppEvent],
  ['CMPEVENT', pickComponentEvent],
]);

/** What users search for, in addresses of requests, and the person in that of a call. */
const PRIVATE = /([?&](?:q|filter)(?:(?:\[|%5B)[^=&\s]*)?=|\bcreateCall\?)[^&#\s"]+/gi;

/** Makes items safe to print: short, without secrets and searches, and never the live objects. */
export function toPrintable(items: unknown[], isDetailed: boolean): unknown[] {
  const pick = PICKERS.get(items[0]);
  return (pick ? pick(items) : items).map((item) => {
    const printed = print(item, isDetailed);
    return typeof printed === 'string' ? printed.replace(PRIVATE, '$1***') : printed;
  });
}

function print(item: unknown, isDetailed: boolean): unknown {
  if (typeof item === 'function') return item.name || 'anonymous';
  if (!isObject(item)) return maskSecrets(item);
  // `JSON.stringify` returns an empty object for errors.
  if (item instanceof Error) return maskSecrets(isDetailed ? item.stack : item.message || item.name);
  if (!isDetailed) return maskSecrets(membersOf(item).message) ?? '[Object]';
  try {
    return maskSecrets(JSON.stringify(item, simplify));
  } catch {
    // Some objects refer to themselves, which JSON can't represent.
    return Object.prototype.toString.call(item);
  }
}

/** Names components, which refer to each other, and hides what users search for. */
function simplify(name: string, member: unknown): unknown {
  if (isObject(member) && 'cid' in member && 'el' in member) return String(member);
  return member && /^(q|query|filter\w*)$/.test(name) ? '***' : member;
}

/** Leaves out texts: users have written them, or search for them. */
function pickComponentEvent([tag, name, ...about]: unknown[]): unknown[] {
  if (name === 'container:view:create') return [tag, name, membersOf(about[0]).name];
  return [tag, name, ...about.filter((item) => typeof item !== 'string')];
}

function pickAppEvent(items: unknown[]): unknown[] {
  const [tag, name, event] = items;
  // The argument is the server's response, which contains the tokens.
  if (name === 'app:login:success') return [tag, name];
  if (name !== 'ajaxSuccess' && name !== 'ajaxError') return items;
  const { status, responseURL } = membersOf(membersOf(membersOf(event).detail).response);
  return [tag, name, status, dropTokens(String(responseURL ?? ''))];
}

/** Removes the tokens that let an image or file load without further sign-in. */
function dropTokens(url: string): string {
  const [path, query = ''] = url.split('?');
  const members = query.split('&').filter((member) => member && !/^(oauth|download)_token=/.test(member));
  return members.length ? `${path}?${members.join('&')}` : String(path);
}

/** Returns the name of a layout's first view, which is either a class or an object with options. */
function getViewName(layout: unknown): unknown {
  const [view] = castArray(membersOf(layout).views);
  return membersOf(view).name;
}
