/*
 * Runs small, handwritten metadata through preparation and reduction and compares what is left.
 * The helpers build the input and return the same object after it has been changed in place, so
 * tests that reduce their data twice copy it first. The shared `app` object gets a mock logger and
 * test surroundings before each test. Most expectations cover several rules at once, with entries
 * to keep next to entries to drop.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../app';
import type { FieldDefinition, Metadata, ModuleMetadata } from '../metadata-types';
import { prepareMetadata } from './prepare-metadata';
import { reduceMetadata } from './reduce-metadata';
import type { Reduction } from './reduction';
import { createTestReduction, surroundings } from './test-reduction';

/**
 * Prepares first, as the reduction must be created from metadata that is already normalized.
 * `differences` describes how the surroundings of a test deviate from the defaults. The final
 * `true` marks the metadata as coming from the server.
 */
function reduce(metadata: Metadata, differences?: Partial<Reduction>): Metadata {
  prepareMetadata(metadata);
  reduceMetadata(createTestReduction(metadata, differences), true);
  return metadata;
}

/** Reduces the metadata of a single module. */
function reduceModule(
  name: string,
  module: ModuleMetadata,
  differences?: Partial<Reduction>,
): ModuleMetadata {
  // Reads the module back from the result, since the reduction may replace or drop it.
  return reduce({ modules: { [name]: module } }, differences).modules?.[name] ?? {};
}

/**
 * The label follows from the name: "total" gets LBL_TOTAL. Members in `more` win over these
 * defaults.
 */
function field(name: string, more: Partial<FieldDefinition> = {}): FieldDefinition {
  return { name, type: 'varchar', vname: `LBL_${name.toUpperCase()}`, ...more };
}

/**
 * One logger serves all tests, so its recorded calls have to be cleared between them.
 */
const logger = { warn: vi.fn(), error: vi.fn() };

beforeEach(() => {
  vi.clearAllMocks();
  // Changes the existing `app` object instead of replacing it, because the tested modules have
  // imported the same object.
  Object.assign(app, { logger, ...surroundings });
});

// Emails are switched off here, so their module, module info and texts must all go. Home leaves
// the modules too, but its texts stay.
test('keeps the data outside of the modules if the app supports it', () => {
  const metadata = reduce(
    {
      config: { offlineEnabled: true, ui: { rtl: true }, defaultDecimalSeparator: ',' },
      currencies: { eur: { iso4217: 'EUR', rate: '0.9' } },
      views: {
        dashablelist: { meta: {}, templates: { dashablelist: '{{script}}' }, controller: 'alert(1)' },
        footer: { meta: {} },
        bubblechart: { meta: { filter_duration: [{ name: 'duration' }] } },
      },
      modules_info: { Home: { visible: true }, Emails: { visible: true }, Forecasts: { visible: true } },
      modules: { Home: {}, Emails: {}, Forecasts: {} },
      mod_strings: { Home: { LBL_A: 'a' }, Emails: { LBL_B: 'b' }, Calendar: { LBL_CALENDAR_MODULE: '' } },
      app_strings: { LBL_NONE: 'Keine' },
      app_list_strings: {
        available_language_dom: [
          ['', ''],
          ['de_DE', 'Deutsch'],
        ],
        reminder_time_options: { 900: '15 min', 60: '1 min', 300: '5 min' },
        unused_dom: { a: 'A' },
      },
    },
    { features: { emails: false, leadConversion: false, fileUpload: false } },
  );
  expect(metadata.config).toMatchObject({ offlineEnabled: true, defaultDecimalSeparator: ',' });
  expect(metadata.config).not.toHaveProperty('ui');
  // The reduction adds `conversion_rate` from `rate`, and keeps it a string.
  expect(metadata.currencies?.eur?.conversion_rate).toBe('0.9');
  // The footer goes, and so do the template and the controller of the list. The first field of the
  // chart's settings becomes a dropdown. The dashlet of the activity stream is there although the
  // input has none.
  expect(metadata.views).toEqual({
    dashablelist: { meta: {} },
    bubblechart: { meta: { filter_duration: [{ name: 'duration', type: 'enum', view: 'edit' }] } },
    'activitystream-dashlet': { meta: {} },
  });
  expect(metadata.modules_info).toEqual({ Forecasts: { visible: false } });
  expect(Object.keys(metadata.modules ?? {})).toEqual(['Forecasts']);
  expect(metadata.mod_strings).toEqual({ Home: { LBL_A: 'a' } });
  // The language list stays without any field that uses it, but loses its empty entry. No field
  // here uses the reminder times, so that list is dropped like `unused_dom`.
  expect(metadata.app_list_strings).toEqual({ available_language_dom: [['de_DE', 'Deutsch']] });
});

test('sorts reminder times, with "none" first', () => {
  // The field has to refer to the list; otherwise the list would be dropped as unused and there
  // would be no order to check.
  const fields = { reminder_time: field('reminder_time', { options: 'reminder_time_options' }) };
  // Accepts both forms of a list, an object and pairs. The fields are cloned because each call
  // changes them.
  const order = (reminder_time_options: Record<string, string> | [string, string][]) =>
    reduce({
      modules: { Calls: { fields: structuredClone(fields) } },
      app_strings: { LBL_NONE: 'Keine' },
      app_list_strings: { reminder_time_options },
    }).app_list_strings?.reminder_time_options;
  // The result is a list of pairs for both inputs, since an object would put keys like "60" before
  // "-1".
  const ordered = [
    ['-1', 'Keine'],
    ['60', '1 min'],
    ['900', '15 min'],
  ];
  // This input has no key -1, so "none" is added with the text of LBL_NONE.
  expect(order({ 900: '15 min', 60: '1 min' })).toEqual(ordered);
  // Here "none" is there already and must not be added a second time.
  expect(
    order([
      ['-1', 'Keine'],
      ['60', '1 min'],
      ['900', '15 min'],
    ]),
  ).toEqual(ordered);
});

// The names of some relationships matter, as the reduction corrects these individually.
test('keeps relationships between existing modules, with their real type', () => {
  // All start as many-to-many, so a one-to-many in the result must come from the reduction.
  const between = (lhs_module: string, rhs_module: string, more = {}) => ({
    name: '',
    lhs_module,
    rhs_module,
    relationship_type: 'many-to-many',
    ...more,
  });
  const { relationships } = reduce({
    modules: { Accounts: {}, Tasks: {}, Notes: {}, Opportunities: {} },
    relationships: {
      account_tasks: between('Accounts', 'Tasks', {
        true_relationship_type: 'one-to-many',
        relationship_role_column: 'parent_type',
      }),
      tasks_notes: between('Tasks', 'Notes'),
      accounts_opportunities: between('Accounts', 'Opportunities'),
      account_bugs: between('Accounts', 'Bugs'),
      inherited: between('Accounts', 'constructor'),
      comments: between('Accounts', 'Notes'),
    },
  });
  // `account_tasks` states its real type itself and is recognized as a parent link by its role
  // column. `tasks_notes` and `accounts_opportunities` have no such members, so their type and
  // keys are filled in. `comments` moves from Accounts to Activities. Members that aren't listed
  // here aren't compared.
  expect(relationships).toMatchObject({
    account_tasks: { relationship_type: 'one-to-many', via_parent_id: true },
    tasks_notes: {
      relationship_type: 'one-to-many',
      relationship_role_column_value: 'Tasks',
      via_parent_id: true,
    },
    accounts_opportunities: { relationship_type: 'one-to-many', rhs_key: 'account_id' },
    comments: { lhs_module: 'Activities', rhs_key: 'parent_id' },
  });
  // Bugs isn't among the modules, so a relationship to it leads nowhere.
  expect(relationships).not.toHaveProperty('account_bugs');
  // Every plain object inherits a member called "constructor". A lookup that didn't check for own
  // members would take it for a module and keep this relationship.
  expect(relationships).not.toHaveProperty('inherited');
});

// Each row reduces a module with a single field and compares the whole definition, so a leftover
// member makes it fail. `undefined` as the result means that the field is deleted.
test.each<[what: string, module: string, before: FieldDefinition, after: FieldDefinition | undefined]>([
  ['drops what only the server needs', 'Accounts', { name: 'a', dbType: 'x', len: 5 }, { name: 'a', len: 5 }],
  ['drops collections', 'Accounts', { name: 'users', type: 'collection', links: ['a'] }, undefined],
  [
    'keeps comment logs',
    'Accounts',
    { name: 'commentlog', type: 'collection' },
    { name: 'commentlog', type: 'collection' },
  ],
  [
    'keeps known collections',
    'Calls',
    { name: 'invitees', type: 'collection', links: ['users'] },
    { name: 'invitees', type: 'collection', links: [{ name: 'users' }] },
  ],
  ['drops fields without a name', 'Accounts', { name: '', type: 'varchar' }, undefined],
  [
    'drops the length of ids',
    'Accounts',
    { name: 'a', type: 'relate', len: 36 },
    { name: 'a', type: 'relate' },
  ],
  [
    'renames rich text',
    'Accounts',
    { name: 'a', type: 'htmleditable_tinymce' },
    { name: 'a', type: 'htmleditable' },
  ],
  [
    'shows teams',
    'Accounts',
    { name: 'team_name', type: 'relate', len: 36 },
    { name: 'team_name', type: 'teamset' },
  ],
  [
    'decodes the action of a button',
    'Accounts',
    { name: 'a', type: 'actionbutton', options: '{"text":["w7w="]}' },
    { name: 'a', type: 'actionbutton', options: { text: ['ü'] } },
  ],
])('%s', (_what, module, before, after) => {
  // The field is stored under its own name, so the row without a name uses the empty string as its
  // key.
  expect(reduceModule(module, { fields: { [before.name]: before } }).fields?.[before.name]).toEqual(after);
});

// The text "x" isn't JSON, so parsing throws. The field itself has to survive, with an empty
// object that the app can read like a decoded action.
test('leaves a button empty if its description is invalid, and logs that', () => {
  const { fields } = reduceModule('Accounts', {
    fields: { a: { name: 'a', type: 'actionbutton', options: 'x' } },
  });
  expect(fields?.a?.options).toEqual({});
  // Only the start of the message is compared, because the rest after the line break depends on
  // the error.
  expect(logger.error).toHaveBeenCalledWith(
    expect.stringMatching(/^Action button meta wasn't parsed"Accounts:a"\n/),
  );
});

// Each group mixes supported and unsupported entries: "record" isn't a supported view, "operators"
// isn't a supported filter, and calls can't be created during a lead conversion.
test('keeps the views, filters and layouts that the app shows, but no code of the server', () => {
  // Used twice in the same view, to show that only the first panel stays and that it loses its
  // label.
  const panel = { label: 'LBL_PANEL', fields: [] };
  const module = reduceModule('Leads', {
    config: {},
    fieldTemplates: {},
    views: {
      record: { meta: {} },
      list: { meta: { panels: [panel, panel], templateMeta: {} }, controller: 'alert(1)' },
      'dashlet-inbox': { meta: {} },
    },
    filters: { basic: { meta: { filters: [] } }, default: { meta: {} }, operators: { meta: {} } },
    layouts: {
      subpanels: { meta: { components: [{ context: { link: 'calls' } }] } },
      'convert-main': { meta: { modules: [{ module: 'Calls' }, { module: 'Contacts', required: true }] } },
    },
  });
  // Compares the whole module, so `config` and `fieldTemplates` must be gone as well. The filter
  // "basic" stays because it has a list of filters, even an empty one, and "default" because of
  // its name. The content of `basicFields` has its own tests below.
  expect(module).toEqual({
    views: { list: { meta: { panels: [{ fields: [] }] } }, 'dashlet-inbox': { meta: {} } },
    filters: { basic: { meta: { filters: [] } }, default: { meta: {} } },
    layouts: {
      subpanels: { meta: { components: [{ context: { link: 'calls' } }] } },
      'convert-main': { meta: { modules: [{ module: 'Contacts', required: true }] } },
    },
    basicFields: expect.any(Array),
    _patched: true,
  });
  // The controller is dropped with a warning that names the module and the view.
  expect(logger.warn).toHaveBeenCalledWith("Ignored the server's code for Leads.list");
});

test('does not offer a lead conversion that requires an activity', () => {
  // The meeting is required, so leaving it out as in the test above isn't enough: the whole layout
  // has to go, although contacts could still be created.
  const conversion = { meta: { modules: [{ module: 'Meetings', required: true }, { module: 'Contacts' }] } };
  expect(reduceModule('Leads', { layouts: { 'convert-main': conversion } }).layouts).toEqual({});
});

test('lists the articles of a case below it', () => {
  // The field names a relationship that the input doesn't define. The reduction has to add it
  // together with the subpanel.
  const fields = { kbcontents: field('kbcontents', { type: 'link', relationship: 'relcases_kbcontents' }) };
  const metadata = reduce({
    modules: { Cases: { fields, layouts: { subpanels: { meta: { components: [] } } } } },
  });
  const subpanel = { context: { link: 'kbcontents' }, label: 'LBL_KBCONTENTS_SUBPANEL_TITLE' };
  // The input has no subpanels. `toMatchObject` also compares the length of an array, so exactly
  // one must be added.
  expect(metadata.modules?.Cases?.layouts?.subpanels?.meta?.components).toMatchObject([subpanel]);
  expect(metadata.relationships).toHaveProperty('relcases_kbcontents.rhs_key', 'kbscase_id');
});

// Covers the ways in which old subpanels state their link, rights and order, and both collections,
// in a single module.
test('converts the subpanels of older servers', () => {
  // Derives the link from the module: "Contacts" gives "contacts".
  const part = (module: string) => ({ module, get_subpanel_data: module.toLowerCase() });
  // Only "known" is defined as a relationship below, so a link field with any other relationship
  // is invalid.
  const link = (name: string, relationship = 'known') => field(name, { type: 'link', relationship });
  const { modules, mod_strings } = reduce({
    relationships: { known: { name: 'known', lhs_module: 'Accounts', rhs_module: 'Contacts' } },
    modules: {
      Contacts: {},
      Accounts: {
        fields: { contacts: link('contacts'), leads: link('leads'), bugs: link('bugs', 'unknown') },
        subpanels: {
          subpanel_setup: {
            leads: { ...part('Leads'), title_key: 'LBL_LEADS', order: 20, canLink: false },
            contacts: {
              ...part('Contacts'),
              title_key: 'LBL_CONTACTS',
              get_subpanel_data: 'function:find',
              set_subpanel_data: 'contacts',
              panel_definition: {},
              order: -10,
              top_buttons: [{ widget_class: 'TopCreateButton' }],
            },
            bugs: { ...part('Contacts'), get_subpanel_data: 'bugs' },
            activities: {
              module: 'Activities',
              collection_list: { tasks: part('Tasks'), meetings: part('Meetings'), calls: part('Calls') },
            },
            history: {
              module: 'History',
              collection_list: { oldTasks: part('Tasks'), notes: part('Notes') },
            },
          },
        },
      },
    },
  });
  const subpanels = modules?.Accounts?.layouts?.subpanels?.meta?.components;
  // Reduces each subpanel to the values that the conversion computes, so the other members that it
  // passes on don't matter.
  const summary = subpanels?.map(({ context, label, creatable, linkable }) => [
    context,
    label,
    creatable,
    linkable,
  ]);
  // The parts of "activities" get -1000, -1001 and -1002 and so appear in reverse: calls,
  // meetings, tasks. Notes also get -1000, but come after tasks because the sort is stable. The
  // order -10 of contacts turns into 10, before leads with 20. `oldTasks` is missing because
  // "activities" has shown Tasks already. Contacts have just a create button, and `canLink` is off
  // for leads, so neither can be linked.
  expect(summary).toEqual([
    [{ link: 'calls' }, 'LBL_CALLS_SUBPANEL_TITLE', true, false],
    [{ link: 'meetings' }, 'LBL_MEETINGS_SUBPANEL_TITLE', true, false],
    [{ link: 'tasks' }, 'LBL_TASKS_SUBPANEL_TITLE', true, false],
    [{ link: 'notes' }, 'LBL_NOTES_SUBPANEL_TITLE', true, false],
    [{ link: 'contacts' }, 'LBL_CONTACTS', true, false],
    [{ link: 'leads' }, 'LBL_LEADS', true, false],
  ]);
  expect(modules?.Accounts).not.toHaveProperty('subpanels');
  // The input has no title for this subpanel, so the module's name is used.
  expect(mod_strings?.Accounts?.LBL_TASKS_SUBPANEL_TITLE).toBe('Tasks');
  // The link of "bugs" has no known relationship. That is logged because its module, Contacts,
  // exists.
  expect(logger.error).toHaveBeenCalledWith('Invalid Accounts.bugs subpanel');
});

// Each text that should stay is used in a different place: a field, a formula, a view, a filter or
// a field rule.
test('drops labels and lists that are not shown anywhere', () => {
  // The quotes differ on purpose, as formulas can use both kinds, even within one call.
  const formula = `concat(translateLabel("NTC_FORMULA", 'Accounts'), getDropdownValue('formula_dom', $a))`;
  const texts = { NTC_UNUSED: 'x', NTC_FIELD: 'x', NTC_FORMULA: 'x', NTC_FILTER: 'x', LBL_UNUSED: 'x' };
  const metadata = reduce({
    modules: {
      Accounts: {
        fields: { a: field('a', { vname: 'NTC_FIELD', options: 'field_dom', formula }) },
        views: { list: { meta: { panels: [{ fields: [{ name: 'a', label: 'TPL_PANEL' }] }] } } },
        filters: { basic: { meta: { filters: [{ name: 'NTC_FILTER' }] } } },
        dependencies: [{ actions: [{ params: { keys: 'getDD("keys_dom")', labels: '"rule_dom"' } }] }],
      },
    },
    mod_strings: { Accounts: texts, Bugs: texts },
    app_strings: { TPL_PANEL: 'x', TPL_RECORD_SHARE_SUBJECT: 'x', TPL_UNUSED: 'x', LBL_UNUSED: 'x' },
    app_list_strings: {
      field_dom: {},
      formula_dom: {},
      keys_dom: {},
      rule_dom: {},
      moduleList: {},
      unused_dom: {},
    },
  });
  // LBL_UNUSED stays although nothing uses it, while NTC_UNUSED goes. Unused labels are therefore
  // not dropped by usage alone.
  expect(Object.keys(metadata.mod_strings?.Accounts ?? {})).toEqual([
    'NTC_FIELD',
    'NTC_FORMULA',
    'NTC_FILTER',
    'LBL_UNUSED',
  ]);
  // Bugs has the same texts but isn't among the modules, so all of them go.
  expect(metadata.mod_strings).not.toHaveProperty('Bugs');
  // The label of the view's field isn't a text of the module, so the app's text of that name has
  // to stay.
  expect(Object.keys(metadata.app_strings ?? {})).toEqual([
    'TPL_PANEL',
    'TPL_RECORD_SHARE_SUBJECT',
    'LBL_UNUSED',
  ]);
  expect(metadata.app_list_strings).not.toHaveProperty('unused_dom');
  // Four lists are used by the field, its formula and the rule. `moduleList` stays without being
  // used, which makes five.
  expect(Object.keys(metadata.app_list_strings ?? {})).toHaveLength(5);
});

test('sets the fields that a list loads', () => {
  // `email` should load `email1`. The formula of `total` needs `price_1`, which has no definition
  // here, and `items`, which is a link and can't be loaded like a field.
  const fields = {
    email: field('email'),
    phone: field('phone', { unified_search: true }),
    total: field('total', { formula: 'add($price_1, count($items))' }),
    items: field('items', { type: 'link' }),
    parent_type: field('parent_type'),
  };
  const dropdownViews = { edit: { stage: { New: {} } } };
  const common = ['my_favorite', 'following', 'name'];
  // The order counts too. `is_escalated` is loaded because the module can be escalated, and
  // `stage` because a dropdown view depends on it.
  expect(reduceModule('Notes', { fields, isEscalatable: true, dropdownViews }).basicFields).toEqual([
    ...common,
    'attachment_list',
    'email1',
    'phone',
    'is_escalated',
    'stage',
    'total',
    'price_1',
  ]);
  const differences = { isOfflineAllowed: true, server: { fts: { enabled: true } } };
  // With offline mode and the server's full-text search, calls load `parent_type` but not `phone`,
  // which is only marked for the simple search. The copy leaves the shared set of fields intact.
  expect(reduceModule('Calls', { fields: { ...fields }, ftsEnabled: true }, differences).basicFields).toEqual(
    [...common, 'status', 'date_end', 'parent_type', 'email1', 'total', 'price_1'],
  );
  expect(reduceModule('Forecasts', { fields })).not.toHaveProperty('basicFields');
});

// Some of the needed fields follow from the module's own fields and rules, others from a field in
// another module that refers to it.
test('with offline mode, lists also load what amounts, addresses, rules and new records need of each record', () => {
  // The common group makes the lines one address, so they have to be loaded together.
  const line = (name: string) => field(name, { group: 'billing_address' });
  const Accounts = {
    fields: {
      revenue: field('revenue', { type: 'currency' }),
      currency_id: field('currency_id'),
      billing_address_street: line('billing_address_street'),
      billing_address_city: line('billing_address_city'),
      contacts: field('contacts', { type: 'link', populate_list: ['industry'] }),
      is_approved: field('is_approved'),
      level: field('level'),
    },
    dependencies: [
      {
        trigger: 'equal($is_approved, true)',
        actions: [{ action: 'SetOptions', params: { target: 'level', keys: 'enum("Basic")' } }],
      },
    ],
  };
  // Selecting an account for a contact copies values from the account. The keys of `populate_list`
  // are the account's fields, so `segment` has to be loaded and not `segment_c`.
  const account = field('account', {
    type: 'relate',
    module: 'Accounts',
    populate_list: { segment: 'segment_c' },
  });
  const modules = { Accounts, Contacts: { fields: { account } } };
  // Loads the same modules twice, so each run needs its own copy.
  const load = (isOfflineAllowed: boolean) =>
    reduce({ modules: structuredClone(modules) }, { isOfflineAllowed }).modules?.Accounts?.basicFields;
  const address = ['billing_address_street', 'billing_address_city'];
  // The amount needs `currency_id`. The rule needs `is_approved` for its trigger and `level` as
  // its target. `industry` and `segment` come from the two forms of `populate_list`, an array and
  // an object.
  const needed = ['currency_id', ...address, 'is_approved', 'level', 'industry', 'segment'];
  // `arrayContaining` ignores the order and further fields, so the common fields needn't be
  // repeated here.
  expect(load(true)).toEqual(expect.arrayContaining(needed));
  expect(load(false)).not.toEqual(expect.arrayContaining(['segment']));
});
