import type { Step } from './test-history';
import { testRandomHistories } from './test-random-histories';

/** Steps in which the user and a colleague change the same records, and what can come between. */
const CONFLICTS: Step['do'][] = [
  ...(['edit', 'edit', 'theirEdit', 'theirEdit', 'delete', 'theirDelete', 'undo', 'favorite'] as const),
  ...([
    'answer',
    'answer',
    'resume',
    'tick',
    'tick',
    'network',
    'network',
    'fault',
    'hold',
    'death',
  ] as const),
];

/** The user changes records that the phone has only seen in a list. */
const LISTED: Step['do'][] = [
  ...(['theirCreate', 'theirCreate', 'theirCreate', 'edit', 'edit', 'edit', 'edit', 'tag', 'tag'] as const),
  ...([
    'undo',
    'answer',
    'theirEdit',
    'theirTag',
    'network',
    'network',
    'network',
    'fault',
    'death',
  ] as const),
];

/** The user opens records from each other, changes them and gives them away, while some links end. */
const LINKS: Step['do'][] = [
  ...(['editRelated', 'editRelated', 'editRelated', 'editRelated', 'editRelated', 'createRelated'] as const),
  ...(['link', 'link', 'unlink', 'move', 'again', 'undo', 'network', 'network', 'network', 'tick'] as const),
  ...(['theirMove', 'theirLink', 'theirDelete', 'theirRights', 'theirOwn'] as const),
];

testRandomHistories([
  ["a colleague's work is only replaced when the user says so", CONFLICTS],
  ['what the phone does not know is not taken for empty', LISTED],
  ['a record is there whatever link has led to it, and goes to its last owner', LINKS],
]);
