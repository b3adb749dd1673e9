import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path/posix';

/**
 * The rooms are the folders of `src`. Each may import from the rooms above it. If you need code in the other direction,
 * move it up to a room that both can import, or make it a service on `app`. Tests and their setup files may import
 * anything.
 */
const ROOMS = [
  'strings',
  'styles',
  'framework',
  // These don't depend on screens.
  'expressions',
  'charts',
  'workers',
  'framework/components',
  'plugins',
  // Only builds statements for the phone's database, and uses nothing else of the app.
  'offline/sql',
  'app',
  // What the device has, the changes that wait, what follows from them, and how a change is made, stored or undone.
  'offline/storage/records',
  'offline/storage/log',
  'offline/storage/values',
  'offline/storage/changes',
  'offline',
  'ui',
  'caller-id',
  'fields',
  'shared views',
  'views',
  'dashlets',
  'login',
];

const IMPORT = /\b(?:import (type) [^']+|(?:from|import|import\() ?)'(\.[^']+)'/g;
const TEST = /\.test\.ts$|(^|\/)test-[^/]+$/;

/** These folders of `views` know each other, but none of the others: most screens use them. */
const SHARED =
  /^views\/(actions|appointments|detail|document-merges|drafts|edit|filters|lead-conversion|list|pickers|record)\//;

/** The rooms of the storage share their types. */
const STORAGE = 'offline/storage/';

/** The innermost room of a path. Files outside of the rooms have none: they put the app together. */
const findRoom = (path) => {
  const place = path.replace(SHARED, 'shared views/');
  return ROOMS.filter((room) => place.startsWith(`${room}/`)).sort((a, b) => b.length - a.length)[0];
};

function findBreaches(path) {
  const room = findRoom(path);
  if (!room) return path.includes('/') ? [`src/${path}: its folder has no place among the rooms yet`] : [];
  const known = ROOMS.slice(0, ROOMS.indexOf(room) + 1);
  return [...readFileSync(join('src', path), 'utf8').matchAll(IMPORT)]
    .map(([, type, target]) => ({ type, target: join(dirname(path), target) }))
    .filter(({ type, target }) => !(type && [path, target].every((each) => each.startsWith(STORAGE))))
    .filter(({ target }) => !known.includes(findRoom(target)))
    .map(
      ({ target }) => `src/${path} must not import src/${target}: "${room}" knows only the rooms above it`,
    );
}

const files = readdirSync('src', { recursive: true }).map((path) => path.replaceAll('\\', '/'));
const breaches = files.filter((path) => path.endsWith('.ts') && !TEST.test(path)).flatMap(findBreaches);
if (breaches.length) {
  console.error([...breaches, 'The rooms are listed in build/check-rooms.js.'].join('\n'));
  process.exitCode = 1;
}
