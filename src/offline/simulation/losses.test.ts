import { type Step, stepNames } from './test-history';
import { testRandomHistories } from './test-random-histories';

/** Steps in which answers get lost, and what others do before the user's changes are sent again. */
const LOSSES: Step['do'][] = [
  ...(['lose', 'lose', 'lose', 'lose', 'create', 'createRelated', 'sell', 'edit', 'edit'] as const),
  ...(['link', 'favorite', 'delete', 'undo', 'undo', 'undo', 'network', 'tick', 'death', 'full'] as const),
  ...(['theirEdit', 'theirEdit', 'theirDelete', 'theirMove', 'theirRights', 'otherPhone'] as const),
];

/** The user empties fields and gives notes other files, while answers get lost and colleagues change the same records. */
const FILES: Step['do'][] = [
  ...([
    'create',
    'attach',
    'attach',
    'attach',
    'clear',
    'clear',
    'edit',
    'edit',
    'undo',
    'undo',
    'full',
  ] as const),
  ...([
    'network',
    'network',
    'fault',
    'lose',
    'death',
    'tick',
    'theirEdit',
    'answer',
    'again',
    'theirLock',
  ] as const),
];

/** Meetings and series are created, moved and deleted, and get guests, while answers get lost. */
const MEETINGS: Step['do'][] = [
  ...([
    'meet',
    'meet',
    'invite',
    'invite',
    'invite',
    'postpone',
    'postpone',
    'edit',
    'delete',
    'undo',
  ] as const),
  ...(['undo', 'network', 'network', 'fault', 'lose', 'lose', 'death', 'tick', 'full', 'again'] as const),
];

testRandomHistories([
  ['random histories lose no change and send none twice', stepNames],
  ['a note has its last file, and an emptied field stays empty', FILES],
  ['a series has each event once, with its guests', MEETINGS],
  ['what may have arrived is neither repeated nor undone unseen', LOSSES],
]);
