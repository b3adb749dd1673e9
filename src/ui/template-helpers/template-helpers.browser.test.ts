/*
 * Compiles small templates and compares what they render, so helpers run as they do in the app,
 * with Handlebars' own options and escaping. Before each test the app and its stubs are set up
 * again, which lets a test change the configuration, features or metadata without affecting the
 * next one. draw returns the markup for exact comparisons, and drawElement parses it for tests of
 * classes, styles and options. The last test compares the registered names with the list that the
 * build uses.
 */
import Handlebars from 'handlebars/runtime';
import { beforeEach, expect, test } from 'vitest';
import { templateHelpers } from '../../../build/template-helpers';
import { ui } from '../../app/config/ui';
import { activityHelpers } from '../../dashlets/stream/activity-helpers';
import { app } from '../../framework/app';
import { render } from '../../framework/components/template-registry';
import { compile } from '../../framework/components/test-app';
import { configurableListFields } from '../../views/list/configurable-list-fields';
import { badgeHelpers } from '../../views/list-settings/badge-helpers';
import { transactionHelpers } from '../../views/offline/transaction-helpers';
import { registerTemplates } from '../template-inventory';
import { setUpApp } from '../test-app';

const HOSTILE = '<img src=x onerror="a()">';
/**
 * The result of escapeHtml. Handlebars also escapes "=", so rows whose output it escapes itself
 * replace "=" with its entity.
 */
const ESCAPED = '&lt;img src=x onerror=&quot;a()&quot;&gt;';

/**
 * The empty label of "l" tests the fallbacks: prop returns the key instead, and multienumStr
 * leaves the entry out.
 */
const LISTS: Record<string, Record<string, string>> = {
  sizes: { s: 'Small', m: 'R&D', l: '', x: HOSTILE },
  moduleIconList: { Accounts: 'Ac' },
};

/**
 * Values shared by the templates below. A name that isn't here, such as "missing", reaches a
 * helper as undefined. With three rows, letters leaves room for one more in "panel_main", while
 * the four of fullPanel fill it.
 */
const data = {
  zero: 0,
  yes: true,
  no: false,
  date: new Date(),
  blank: ' ',
  hostile: HOSTILE,
  lines: 'one\ntwo\nthree',
  fullPanel: [[], [], [], []],
  letters: ['a', '<', 'c'],
  mixed: ['a', { name: 'Bo' }],
  labels: { s: 'S', l: 'L' },
  record: { module: 'Accounts', id: 'a1', get: (name: string) => name === 'my_favorite' || undefined },
  mails: { context: { link: 'archived_emails' } },
};

beforeEach(() => {
  // This must come first, since the lines below replace parts of the app that it sets up.
  setUpApp();
  registerTemplates(app.template);
  // The scheme "store" isn't one of the test schemes, so debugAttributes renders nothing unless a
  // test changes it.
  Object.assign(app.config, { scheme: 'store', ui });
  app.acl.hasAccessToModel = (_action, _record, field) => field !== 'locked';
  Object.assign(app, {
    listLayouts: configurableListFields,
    supportedFeatures: { enumViaActionSheet: false },
  });
  Object.assign(app.lang, {
    // Returns the module, the key and the values as text, so that expected markup shows which
    // label was requested and with what: hours 2 and minutes 5 add "2 5" after the key.
    get: (key: string, module?: string, values = {}) =>
      [module, key, ...Object.values(values)].join(' ').trim(),
    getAppString: () => undefined,
    getAppListStrings: (name: string) => LISTS[name] ?? {},
    // Puts a space before each capital: "RevenueLineItems" becomes "Revenue Line Items", and its
    // initials are "RL".
    getModuleName: (module: string) => module.replace(/(?=[A-Z])/g, ' ').trim(),
  });
});

function draw(template: string, values: object = data): string {
  return render(compile(template), values);
}

// Many rows put neighboring inputs side by side to pin down a limit. html2text shortens the seven
// letters of "Harbour" at a maximum of 7 but not of 8, and isEmpty accepts booleans and dates but
// neither 0 nor a blank. For join, end=0 means no end, so all three letters appear.
test.each<[template: string, markup: string]>([
  // Conditions
  ['{{#isEmpty yes}}+{{/isEmpty}}{{#isEmpty no}}+{{/isEmpty}}{{#isEmpty date}}+{{/isEmpty}}', '+++'],
  ['{{#isEmpty zero}}+{{else}}-{{/isEmpty}}{{#isEmpty blank}}+{{else}}-{{/isEmpty}}', '--'],
  ['{{#isNotEmpty zero}}+{{/isNotEmpty}}{{#isNotEmpty missing}}+{{/isNotEmpty}}', '+'],
  ['{{#ifHasValue record "my_favorite"}}+{{/ifHasValue}}{{#ifHasValue record "x"}}+{{/ifHasValue}}', '+'],
  ['{{#isFavoriteable record}}{{isFavorite}}{{/isFavoriteable}}', 'true'],
  ['{{#if (isFavoriteable record)}}+{{/if}}{{#strictEquals zero "0"}}+{{else}}-{{/strictEquals}}', '+-'],
  [
    '{{#if (ifHasAccessToModel "edit" record)}}+{{/if}}{{#ifHasAccessToModel "edit" record field="locked"}}+{{else}}-{{/ifHasAccessToModel}}',
    '+-',
  ],
  // Values
  ['{{nl2 lines}} {{nl2 lines str="$&"}}', 'one two\nthree one$&amp;two\nthree'],
  ['{{html2text "<b>Harbour</b>" 7}} {{html2text "<b>Harbour</b>" 8}}', 'Harbour... Harbour'],
  ['{{html2text hostile}}{{html2text missing}}', ''],
  [
    '{{prop "sizes" "s"}} {{prop "sizes" "l"}} {{prop "sizes" "l" defaultValue="none"}}{{prop "sizes" ""}}',
    'Small l none',
  ],
  ['{{optionLabel "sizes" "x"}}{{optionLabel labels "s"}}', `${ESCAPED.replaceAll('=', '&#x3D;')}S`],
  ['{{humanFileSize 2048}} {{humanFileSize -1}}', '2.0 KB LBL_NOT_AVAILABLE'],
  ['{{#if (strictEquals zero "0")}}+{{/if}}{{ternary yes "a" "b"}}{{concat "a" 1 "b"}}', 'aa1b'],
  [
    '{{datesRange startDate="1 May" endDate="3 May"}} {{datesRange startDate=1 endDate=1}}',
    '1 May - 3 May 1',
  ],
  [
    '{{humanDuration 2 5}}, {{humanDuration 2 0}}, {{humanDuration 0 45}}',
    'LBL_MOBILE_CALENDAR_DURATION_HR_MIN 2 5, LBL_MOBILE_CALENDAR_DURATION_HR 2 0, LBL_MOBILE_CALENDAR_DURATION_MIN 0 45',
  ],
  ['{{buildCreateRelatedUrl mails record}}', 'Accounts/a1/link/emails/create'],
  // Lists
  [
    '{{join letters}} {{join letters delimiter="-" start=1 end=2}} {{join letters end=0}}',
    'a,&lt;,c &lt; a,&lt;,c',
  ],
  ['{{#join mixed delimiter=" & "}}{{name}}{{/join}}{{join missing}}', 'a &amp; Bo'],
  ['{{multienumStr "sizes" "^s^,^l^,^m^"}} {{multienumStr labels missing}}', 'Small, R&amp;D '],
  ['{{#multienumStr "sizes" "x"}}{{id}}{{name}}{{/multienumStr}}', `x${ESCAPED.replaceAll('=', '&#x3D;')}`],
  ['{{#for 1 3}}{{@index}}{{@counter}} {{/for}}{{#for 3 1}}+{{/for}}', '12 23 '],
  [
    '{{moduleIconLabel "Accounts"}}{{moduleIconLabel "RevenueLineItems"}}{{moduleIconLabel "Notes"}}',
    'AcRLNo',
  ],
  ['{{#panelExtraLine "panel_main" letters}}{{@extraIndex}}{{/panelExtraLine}}', '3'],
  ['{{#panelExtraLine "panel_main" fullPanel}}+{{/panelExtraLine}}', ''],
  ['{{hasMaxFieldsInRow "panel_main" mixed 0}} {{hasMaxFieldsInRow "panel_main" mixed 1}}', 'true false'],
  ['{{debugAttributes "field-name" "phone"}}', ''],
])('%s', (template, markup) => {
  // The comparison is exact, so a change in spaces or escaping fails too.
  expect(draw(template)).toBe(markup);
});

test('the template of a list leaves its items sorted', () => {
  // Sorting these as text would put 10 before 9, so the order shows that numbers are compared as
  // numbers.
  const items = [{ n: 9 }, { n: 10 }, { n: 1 }];
  const each = (order: string) => `{{#sortBy items "n" ${order}}}{{n}} {{/sortBy}}`;
  // Both blocks are in one template, so the second one sorts the list that the first has already
  // reordered.
  expect(draw(each('true') + each('false'), { items })).toBe('1 9 10 10 9 1 ');
  // sortBy replaces the contents of the caller's own array, which therefore keeps the descending
  // order of the last block.
  expect(items).toEqual([{ n: 10 }, { n: 9 }, { n: 1 }]);
});

test('test builds have attributes by which tests find elements', () => {
  Object.assign(app.config, { scheme: 'e2e' });
  // The helper writes the space before the attribute itself, so the template has none after "p".
  // Escaped quotes keep the value inside the attribute.
  expect(draw('<p{{debugAttributes "field-name" hostile}}>')).toBe(`<p field-name="${ESCAPED}">`);
  // The label is looked up first, giving "Notes LBL A", and then loses its spaces.
  expect(draw('{{debugAttributes "name" "LBL A" localize="Notes" removeSpaces=true}}')).toBe(
    ' name="NotesLBLA"',
  );
});

/** Returns the first element that a template renders. */
function drawElement(template: string, values?: object): Element | null {
  // Parsing into a separate document leaves the test page unchanged. Without any element in the
  // markup, the result is null.
  const { body } = new DOMParser().parseFromString(draw(template, values), 'text/html');
  return body.firstElementChild;
}

function getClasses(element: Element | null | undefined): string[] {
  // A missing element gives an empty list, so a test fails on the comparison and shows the
  // expected classes.
  return [...(element?.classList ?? [])];
}

// "icondefault" appears even for an unknown path, so it comes from the template and not from the
// configured icon. Additional classes come last.
test.each<[template: string, classes: string[]]>([
  ['{{icon "actions.edit" additionalClass="big"}}', ['icondefault', 'icon', 'icon-pencil', 'big']],
  ['{{icon "no.such"}}', ['icondefault']],
  ['{{clearButton}}', ['icondefault', 'icon', 'icon-remove', 'clear-button']],
])('%s', (template, classes) => {
  expect(getClasses(drawElement(template))).toEqual(classes);
});

test('shows the picture of a user', () => {
  Object.assign(app.api, {
    // The double quote in this URL would end the CSS string if userPicture didn't escape it.
    buildFileURL: ({ id, field }: Record<string, string>) => `/${id}/${field}?a="b`,
    getDownloadToken: () => '',
  });
  const element = drawElement('{{userPicture "u1"}}');
  expect(getClasses(element)).toEqual(['icondefault', 'icon', 'icon-user', 'user-icon', 'withPicture']);
  // Reads the style as the browser has parsed it, which proves that the whole URL survived both
  // the HTML and the CSS quoting.
  expect(element).toHaveProperty('style.backgroundImage', 'url("/u1/picture?a=\\"b")');
});

/**
 * A complete look from the server. Other rows leave parts out to reach the defaults: without an
 * icon and a color, the module gets "qicon-default-module-lg" on "gray80".
 */
const ICON = { display_type: 'icon', icon: 'qicon-star', color: 'red' };

// The rows with an undefined look follow the fallbacks for "Maps": version 12.3 is just enough for
// the built-in look, whereas 12.2 leads to the configured icons. There the initials "Ma" appear,
// unless iconKey names an icon.
test.each<[look: object | undefined, version: string, template: string, classes: string, content: string]>([
  [ICON, '12', '{{moduleIcon "Maps"}}', 'label-module-color-red circled has-icon-inside', 'qicon-star'],
  [
    { display_type: 'icon' },
    '12',
    '{{moduleIcon "Maps"}}',
    'gray80 circled has-icon-inside',
    'qicon-default-module-lg',
  ],
  [
    ICON,
    '12',
    '{{moduleIcon "Maps" transparentBack=true}}',
    'label-module--bg-transparent has-icon-inside',
    'qicon-star',
  ],
  [
    undefined,
    '12.3',
    '{{moduleIcon "Maps"}}',
    'label-module-color-ocean circled has-icon-inside',
    'qicon-map-pin',
  ],
  [undefined, '12.2', '{{moduleIcon "Maps"}}', '', 'Ma'],
  [undefined, '12.2', '{{moduleIcon "Maps" iconKey="actions.map"}}', 'has-icon-inside', 'icon-map-marker'],
  [
    { display_type: 'abbreviation', color: 'teal' },
    '12',
    '{{moduleIcon "Accounts"}}',
    'label-module-color-teal label-module--abbreviation circled',
    'Ac',
  ],
])('a module that looks like %o, on a server %s: %s', (look, version, template, classes, content) => {
  Object.assign(app.metadata, { getModule: () => look, getServerInfo: () => ({ version }) });
  const element = drawElement(template);
  // Skips the first two classes, which the rows don't list. The order of the remaining ones
  // matters, as they are compared as one string.
  const [, , ...others] = getClasses(element);
  expect(others.join(' ')).toBe(classes);
  // Initials are text, but an icon has none, so for an icon the last class of the inner element is
  // compared instead.
  expect(element?.textContent || getClasses(element?.firstElementChild).at(-1)).toBe(content);
});

test('lets the user choose a currency from a list, or in an action sheet', () => {
  const currencies = {
    '-99': { symbol: '$', iso4217: 'USD', disabled: true },
    e1: { symbol: '€', iso4217: 'EUR', selected: 'selected' },
  };
  // enumViaActionSheet is still false here, as set before each test, so the helper renders the
  // full dropdown.
  const select = drawElement('{{currencySelect currencies}}', { currencies });
  const options = [...(select?.querySelectorAll('option') ?? [])];
  // The keys of the object become the option values, in their order of insertion, because "-99"
  // isn't an array index that would be moved to the front.
  expect(options.map(({ value, label, disabled, selected }) => [value, label, disabled, selected])).toEqual([
    ['-99', '$(USD)', true, false],
    ['e1', '€(EUR)', false, true],
  ]);
  // The helper reads this feature at each rendering, so the same template now gives a button.
  Object.assign(app.supportedFeatures, { enumViaActionSheet: true });
  // The euro is second in the list, so its symbol shows that the selected currency wins over the
  // first one.
  expect(drawElement('{{currencySelect currencies}}', { currencies })?.textContent).toBe('€');
});

test('the build knows every helper', () => {
  // Handlebars calls these two itself when a name or a block has no helper. Its other built-in
  // helpers, such as "if", stay in the comparison.
  const { helperMissing, blockHelperMissing, ...startUpHelpers } = Handlebars.helpers;
  // Only the names matter here, and a name that occurs in several of these objects counts once.
  const helpers = { ...startUpHelpers, ...activityHelpers, ...badgeHelpers, ...transactionHelpers };
  // Order counts when arrays are compared, so the build's list must be sorted the same way. A
  // helper that is registered but absent from that list fails here, and so does a listed name
  // without a helper.
  expect(templateHelpers).toEqual(Object.keys(helpers).sort());
});
