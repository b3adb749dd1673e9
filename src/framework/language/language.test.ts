/*
 * Tests label lookup, option lists, module names and the change of language against a small set of
 * labels. `app` gets stubs for metadata, date and cache, but its events stay real, so a listener
 * shows whether the screens would be told.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../app';
import type { LabelFile } from '../metadata/metadata-types';
import { Language } from './language';

/**
 * The lists come in three shapes: an object by key, pairs of key and text, and plain texts whose
 * keys are their positions.
 */
const labels: Required<LabelFile> = {
  app_strings: {
    LBL_HELLO: 'Hello {name}, {{name}} and {{{name}}}',
    LBL_COUNT: '{0} of {1}',
    LBL_NEW: 'New {{this}}',
    LBL_ODD: '{{name} {other} {{gone}}.',
  },
  mod_strings: {
    Accounts: { LBL_HELLO: 'Welcome', LBL_MODULE_NAME_SINGULAR: 'Account' },
  },
  app_list_strings: {
    moduleList: { Accounts: 'Accounts', Calls: 'Phone calls' },
    moduleListSingular: { Calls: 'Phone call' },
    reminders: [
      ['900', '15 minutes'],
      ['60', '1 minute'],
    ],
    weekdays: ['Sunday', 'Monday'],
  },
};

let lang: Language;

beforeEach(() => {
  lang = new Language();
  Object.assign(app, {
    lang,
    metadata: { getStrings: (kind: keyof LabelFile) => labels[kind] },
    date: { locale: vi.fn() },
    cache: { set: vi.fn() },
  });
});

// The row type follows the parameters of `get`, so a change to its signature shows up here.
// Without a context the placeholders stay as they are. In LBL_ODD, "{{name}" has unequal braces
// and stays, "{other}" has single braces and no value and stays, and "{{gone}}" becomes empty. The
// last row makes sure that members inherited from `Object.prototype` aren't taken for labels.
test.each<[...Parameters<Language['get']>, text: string]>([
  ['LBL_HELLO', 'Accounts', undefined, 'Welcome'],
  ['LBL_HELLO', 'Calls', { name: '<b>Ann</b>' }, 'Hello <b>Ann</b>, <b>Ann</b> and <b>Ann</b>'],
  ['LBL_HELLO', undefined, undefined, 'Hello {name}, {{name}} and {{{name}}}'],
  ['LBL_COUNT', undefined, [3, 10], '3 of 10'],
  ['LBL_NEW', undefined, 'Account', 'New Account'],
  ['LBL_ODD', undefined, { name: 'Ann' }, '{{name} {other} .'],
  ['LBL_MISSING', 'Accounts', { name: 'Ann' }, 'LBL_MISSING'],
  ['constructor', '__proto__', undefined, 'constructor'],
])('%s of %s with %o', (key, module, context, text) => {
  expect(lang.get(key, module, context)).toBe(text);
});

test('returns lists as texts by key and as ordered keys', () => {
  // JavaScript objects put whole-number keys in ascending order, so 60 would come before 900. Only
  // the separate list of keys keeps the display order.
  expect(lang.getAppListStrings('reminders')).toEqual({ 60: '1 minute', 900: '15 minutes' });
  expect(lang.getAppListKeys('reminders')).toEqual(['900', '60']);
  expect(lang.getAppListStrings('weekdays')).toEqual({ 0: 'Sunday', 1: 'Monday' });
  expect(lang.getAppListStrings('toString')).toEqual({});
});

test('takes module names from the lists first, then from the labels of the module', () => {
  expect(lang.getModuleName('Calls')).toBe('Phone call');
  expect(lang.getModuleName('Calls', { plural: true })).toBe('Phone calls');
  // Accounts has no entry in `moduleListSingular`, so the module's own singular label is used
  // before the plural "Accounts".
  expect(lang.getModuleName('Accounts')).toBe('Account');
  // An empty default is kept, because only undefined is replaced by the module's key.
  expect(lang.getModuleName('Unknown', { defaultValue: '' })).toBe('');
  expect(lang.getModuleName('Unknown')).toBe('Unknown');
});

test('tells the screens to update their labels when those of a new language have loaded', () => {
  const onChange = vi.fn();
  const callback = vi.fn();
  // The replacement calls back at once, first with an error: the caller hears of it, but no change
  // is announced.
  const sync = vi.spyOn(app, 'sync').mockImplementation((options) => options?.callback?.('failed'));
  app.on('app:locale:change', onChange);
  lang.setLanguage('de_DE', callback);
  expect(callback).toHaveBeenCalledWith('failed');
  expect(onChange).not.toHaveBeenCalled();
  sync.mockImplementation((options) => options?.callback?.());
  lang.setLanguage('de_DE', callback);
  expect(sync).toHaveBeenCalledWith(expect.objectContaining({ language: 'de_DE', forceRefresh: true }));
  expect(onChange).toHaveBeenCalledOnce();
  // `app` is shared, so the spy must be removed again.
  sync.mockRestore();
});
