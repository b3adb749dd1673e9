/*
 * Runs the helpers through small compiled templates, as a screen would, and compares the resulting
 * text. The setup joins the app's own strings into one table and gives the action codes, so a
 * sentence passes from log row to action name to label to filled placeholders. The rows are plain
 * objects that hold just what a case needs, and the setup is repeated before each test because
 * tests add module metadata to the app.
 */
import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { render } from '../../framework/components/template-registry';
import { compile } from '../../framework/components/test-app';
import { ErrorService } from '../../framework/errors/error-service';
import { fillPlaceholders } from '../../framework/language/fill-placeholders';
import { errors } from '../../strings/errors';
import { offline } from '../../strings/offline';
import { validation } from '../../strings/validation';
import { enterArea } from '../../ui/areas/area-loader';
import { setUpApp } from '../../ui/test-app';
import offlineScreens from '.';

beforeEach(() => {
  setUpApp();
  enterArea(offlineScreens);
  const labels = new Map(Object.entries({ ...errors, ...offline, ...validation }));
  Object.assign(app.lang, {
    // A key without a text comes back as itself, so a missing label shows up in the compared
    // sentence.
    get: (key: string, _module?: string, values = {}) => fillPlaceholders(labels.get(key) ?? key, values),
    getModuleName: (module: string, { plural = false } = {}) => (plural ? `${module}s` : module),
  });
  // Codes 8 and 9 are left out on purpose of this list: the tests use them as actions without a
  // name.
  Object.assign(app, {
    error: new ErrorService(),
    offline: { SyncActions: { CREATE: 1, UPDATE: 2, DELETE: 3, LINK: 4, UNLINK: 5, FAVORITE: 6, FOLLOW: 7 } },
  });
});

function draw(template: string, attributes: object): string {
  // The helpers read the row from `model.attributes`, so a plain object can take the place of a
  // record.
  return render(compile(template), { model: { attributes } });
}

const bean = { name: 'Ada' };
/**
 * The braces look like a placeholder. They must reach the sentence unchanged, so a filled-in value
 * may not be filled again.
 */
const related = { name: 'Harbour {{name}}' };

// Code 1 becomes CREATE_RELATED once `related` is set, and code 6 becomes UNFAVORITE when
// `my_favorite.after` is false. Without a `bean`, a deletion says that the record was deleted,
// while other actions say that it isn't on the device.
test.each<[sentence: string, transaction: object]>([
  ['Created Lead "Ada"', { _tx_action: 1, bean }],
  ['Created Lead "Ada" related to Account "Harbour {{name}}"', { _tx_action: 1, bean, related }],
  ['Updated Lead "Ada Byron"', { _tx_action: 2, bean: { first_name: 'Ada', last_name: 'Byron' } }],
  [
    'Created CommentLog "Call M & S" related to Account "Harbour {{name}}"',
    {
      _tx_action: 1,
      _tx_bean_module: 'CommentLog',
      bean: { entry: 'Call @[Accounts:1:M &amp; S]' },
      related,
    },
  ],
  [
    'Created ProductBundleNotes "Made of oak" related to Account "(no name)"',
    {
      _tx_action: 1,
      _tx_bean_module: 'ProductBundleNotes',
      bean: { name: '', description: 'Made of oak' },
      related: { name: '' },
    },
  ],
  ['Deleted Lead "(Record deleted)"', { _tx_action: 3 }],
  ['Linked Lead "Ada" to Account "(not on this device)"', { _tx_action: 4, bean }],
  ['Favorited Lead "Ada"', { _tx_action: 6, bean, _tx_updated_fields: { my_favorite: { after: true } } }],
  ['Unfavorited Lead "Ada"', { _tx_action: 6, bean, _tx_updated_fields: { my_favorite: { after: false } } }],
  ['Unfollowed Lead "Ada"', { _tx_action: 7, bean, _tx_updated_fields: { following: { after: false } } }],
  ['Unknown action', { _tx_action: 8, bean }],
])('explains a change: %s', (sentence, transaction) => {
  Object.assign(app.metadata.getModules(), { Lead: { nameFormat: { f: 'first_name', l: 'last_name' } } });
  // The case comes last in the spread, so its own `_tx_bean_module`, such as CommentLog, replaces
  // Lead.
  const attributes = { _tx_bean_module: 'Lead', _tx_related_module: 'Account', ...transaction };
  expect(draw('{{{getTxLogActionExplanation}}}', attributes)).toBe(sentence);
});

// A count of 0 gives no class, even before the status is looked at. A label for the status wins
// over the server's message, as with 413. Status 422 has no label here, so its message is shown,
// or the bare "422" when there is none.
test.each<[error: string, count: number, status: string, description: string, message?: string]>([
  ['', 0, '', ''],
  ['403', 1, 'error', 'Access not authorized.'],
  ['404', 1, 'error', 'The record that this belongs to has been deleted.'],
  ['409', 1, 'warning', 'Synchronization conflict'],
  ['410', 1, 'error', 'The server can no longer store this. If you still need it, copy it from here.'],
  ['412', 2, 'warning', 'Server configuration has changed.'],
  ['413', 1, 'error', 'The file is too large for the server.', 'Request too large'],
  ['422', 1, 'error', '422'],
  ['422', 1, 'error', 'The end is before the start', 'The end is before the start'],
  ['422', 1, 'error', 'Invalid email address: a@b', 'a@b is an invalid email address'],
  ['500', 1, 'error', 'Internal error (500). Please try again later.'],
  ['504', 1, 'warning', 'The server does not answer this change. It will be sent again.'],
])(
  'explains why a change failed with "%s", %i times',
  (_tx_error, _tx_error_count, status, text, message) => {
    // The class comes from the row, but the description gets status and message as arguments, so
    // the same values are passed both ways.
    const template =
      '{{getTxLogItemStatusClass}}|{{getErrorDescription model.attributes._tx_error model.attributes.message}}';
    expect(draw(template, { _tx_error, _tx_error_count, message })).toBe(`${status}|${text}`);
  },
);

test('explains a code that the app knows, whatever the status', () => {
  // Status 403 has a label of its own, yet `missing_parameter` must win: a known code stops the
  // lookup by status.
  const describe = (code: string) =>
    draw(`{{getErrorDescription "403" "Missing value for name" "Accounts" "${code}"}}`, {});
  expect(describe('missing_parameter')).toContain('This field is required.');
  expect(describe('not_authorized')).toBe('Access not authorized.');
});

test('names the file that the server refuses, and not those that it has', () => {
  Object.assign(app.metadata.getModules(), {
    Notes: { fields: { attachment_list: { type: 'collection' } } },
  });
  // The plan is in both lists and the film only in `after`, so the film is the one file being
  // sent.
  const [film, plan] = ['film.mov', 'plan.pdf'].map((name) => ({ id: name, name }));
  const text = draw('{{getErrorDescription "422" "Wrong type"}}', {
    _tx_bean_module: 'Notes',
    _tx_updated_fields: { attachment_list: { before: [plan], after: [film, plan] } },
    _tx_error: '422',
    _tx_error_count: 1,
  });
  expect(text).toBe('film.mov: Wrong type');
});

test('a blocked change names the change that it waits for', () => {
  // This explanation is itself filled into the "Waits for" text, so the braces in the name have to
  // survive two rounds.
  const needed = { _tx_action: 1, _tx_bean_module: 'Account', bean: related };
  const texts = [needed, undefined].map((each) => draw('{{{getTxLogNeededChange}}}', { needed: each }));
  expect(texts).toEqual(['Waits for: Created Account "Harbour {{name}}"', '']);
});

test('a change shows its action and its module', () => {
  // Code 9 adds nothing to the output, which leaves "UNLINK", the space and the plural module
  // name.
  const template = '{{getTxLogActionName 5}}{{getTxLogActionName 9}} {{getTxLogModuleName}}';
  expect(draw(template, { _tx_bean_module: 'Lead' })).toBe('UNLINK Leads');
});
