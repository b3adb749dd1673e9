/*
 * Runs the server's field rules on records of a started test app, with a fake network and plain
 * objects as views. Typically a test creates a record, lets `follow` attach rules to it, changes a
 * field, and then reads the record's attributes, the view's field states or the requests that were
 * sent. A request stays open until the test answers or fails it, so a test can change the record
 * in between and check what a late response may still do. The tests towards the end use the
 * context and the action base class directly, as extensions do.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { ExpressionParser } from '../../expressions/index';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { Emitter } from '../../framework/emitter';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { startApp } from '../../test-app';
import { forms } from './added-actions';
import { DorvaneExpressionContext } from './dorvane-expression-context';
import type { RuledView } from './rule-runner';
import { ServerAnswers } from './server-answers';

/**
 * Replaced before each test, so `network.sent` and `network.last` only know the requests of the
 * running test.
 */
let network: FakeNetwork;
const log = vi.spyOn(console, 'error');

beforeEach(() => {
  network = startApp();
  Object.assign(app, { network: { type: 'wifi' } });
  Object.assign(app.alert, { get: () => undefined });
  // The spy is shared by the whole file. Without the reset, errors logged in one test would count
  // in the next one's expectations.
  log.mockReset();
});

/**
 * A rule whose condition holds at any time and that also runs on load. Tests spread it first, so
 * that a `trigger` given after it replaces the condition.
 */
const always = { trigger: 'true', onload: true };
/**
 * `value` is the text of a formula, not a finished value, so a constant text needs its own quotes
 * inside the string. `more` adds parameters such as `keys` and `labels` for SetOptions.
 */
const action = (name: string, target: string, value: string, more = {}) => ({
  action: name,
  params: { target, value, ...more },
});
/**
 * Without an `errorValue` the parameter is undefined, which the action treats as having no
 * fallback when the formula fails.
 */
const setValue = (target: string, value: string, errorValue?: string) =>
  action('SetValue', target, value, { errorValue });

/** Opens a record in a view that applies the given rules. */
function follow(record: TarvoBean, rules: unknown[], name = 'edit'): RuledView {
  // The name decides what rules may do: `isEditing` accepts only "edit" and "create". `initialize`
  // adds `fieldStates` to this object, which is why `follow` returns the view and not the context.
  const view: RuledView = { name, disposed: false, onFieldStatesChange: vi.fn(), isTyping: () => false };
  new DorvaneExpressionContext(view, record).initialize(rules);
  return view;
}

/**
 * A record without an id counts as new, and rules may set values on it as soon as they start.
 * Tests that need a saved record pass an id.
 */
function createItem(values?: Attributes): TarvoBean {
  return app.data.createBean('RevenueLineItems', values);
}

test('calculates a value from other fields and stores it in the format of its field', () => {
  const item = createItem({ name: 'Oven', renewable: true });
  follow(item, [
    {
      ...always,
      triggerFields: ['quantity'],
      actions: [setValue('likely_case', 'multiply($quantity, 2.5)')],
    },
    {
      ...always,
      triggerFields: { 1: 'quantity' },
      actions: [setValue('probability', 'multiply($quantity, 2.5)')],
    },
    { ...always, triggerFields: ['quantity'], actions: [setValue('service', 'greaterThan($quantity, 2)')] },
    { ...always, triggerFields: ['quantity'], actions: [setValue('renewable', '""')] },
    { ...always, triggerFields: ['quantity'], actions: [setValue('date_closed', 'date("01/31/2027")')] },
    { ...always, triggerFields: 'quantity', actions: [setValue('next_step', '$name')] },
    {
      ...always,
      triggerFields: ['quantity'],
      actions: [setValue('description', 'valueAt(0, getDD("reminder_time_options"))')],
    },
    { ...always, triggerFields: ['quantity'], actions: [setValue('best_case', 'number("none")', '0')] },
    { ...always, triggerFields: ['quantity'], actions: [setValue('worst_case', 'number("none")')] },
  ]);
  // The rules above name their trigger as a list, as an object with a gap and as a single string,
  // and this one change has to start all of them. 3 × 2.5 gives 7.5, which the amount keeps and
  // the whole-number field `probability` rounds to 8.
  item.set('quantity', 3);
  expect(item.attributes).toMatchObject({
    likely_case: '7.5',
    probability: '8',
    service: true,
    renewable: false,
    date_closed: '2027-01-31',
    next_step: 'Oven',
    description: '-1',
    best_case: '0',
  });
  // Both `best_case` and `worst_case` use a formula that fails. Only the first has an
  // `errorValue`, "0", so the second has to stay unset.
  expect(item.has('worst_case')).toBe(false);
  // The new name alone starts nothing, because the rule for `next_step` is triggered by
  // `quantity`. The second `set` makes it copy the 300 characters, of which the field takes 100.
  item.set('name', 'x'.repeat(300)).set('quantity', 4);
  expect(item.get('next_step')).toHaveLength(100);
});

test("keeps an amount whose formula needs a price that can't be read", () => {
  const item = createItem({ id: '1', quantity: 2, likely_case: 900 });
  const triggerFields = ['discount_price'];
  follow(item, [
    { ...always, triggerFields, actions: [setValue('likely_case', 'multiply($quantity, $discount_price)')] },
  ]);
  // The comma makes the price unreadable as a number, so the formula fails and the amount stays.
  // With the readable price that follows, 2 × 1234.56 gives 2469.12.
  item.set('discount_price', '1234,56');
  expect(item.get('likely_case')).toBe(900);
  item.set('discount_price', '1234.56');
  expect(item.get('likely_case')).toBe('2469.12');
});

/** What the server's dependencies do to fields while the device only knows a part of the record. */
test.each<[what: string, values: Attributes, rest: object, isSet: boolean, isHidden: boolean]>([
  ['a value is not known', { _is_whole: 0, description: null }, {}, false, false],
  ['a value is empty', { _is_whole: 0, description: '' }, {}, true, true],
  ['the server has left a value out', { _is_whole: 1, description: null }, {}, true, true],
  [
    'the user may not see a value',
    { _is_whole: 0, description: null, _acl: { fields: { description: { read: 'no' } } } },
    {},
    false,
    true,
  ],
  [
    'the condition needs a value that is not known',
    { _is_whole: 0, description: null },
    { trigger: 'equal($description, "")' },
    false,
    false,
  ],
])('a rule sets and hides fields only by what it may know: %s', (_what, values, rest, isSet, isHidden) => {
  // `next_step` starts as "Call", so any other text at the end shows that the rule has set it. The
  // spread values differ in whether the record is known as a whole and in what is known of
  // `description`.
  const item = createItem({ id: '1', date_modified: 'monday', next_step: 'Call', probability: 5, ...values });
  // With a condition of its own, the rule sets a constant that could be calculated at any time.
  // Then only the unknown condition can be what holds the rule back.
  const value = 'trigger' in rest ? '"Ask"' : 'concat($description, " item")';
  const actions = [
    setValue('next_step', value),
    action('SetVisibility', 'probability', 'not(equal($description, ""))'),
  ];
  const view = follow(item, [{ ...always, triggerFields: ['name'], actions, ...rest }]);
  item.set('name', 'Oven');
  const state = view.fieldStates?.get(item, 'probability');
  // An unreadable description gives different results for the two actions: no value is built from
  // it, but for the visibility it counts as empty, so `probability` gets hidden.
  expect([item.get('next_step') !== 'Call', state?.isHidden ?? false]).toEqual([isSet, isHidden]);
  // Waiting for a value that the device doesn't know is a normal state and must not show up as a
  // broken rule.
  expect(log).not.toHaveBeenCalled();
});

test.each([
  ['a saved record that is opened', { id: '1' }, 'edit', false, false],
  ['a saved record that is changed', { id: '1' }, 'edit', true, true],
  ['a new record', {}, 'edit', false, true],
  ['a record that is only viewed', { id: '1' }, 'record-summary', true, false],
])('%s: does a rule set values?', (_case, values, view, isChanged, isSet) => {
  // An undefined id, as in the case of the new record, makes the record new. `next_step` starts
  // empty, so its truth value tells whether the rule ran.
  const item = createItem({ ...values, next_step: '', sales_stage: 'Proposal' });
  const actions = [
    setValue('next_step', '$sales_stage'),
    action('SetOptions', 'product_group', '', {
      keys: 'enum("No longer sold", "Ovens", "Energy")',
      labels: '"product_group_dom"',
    }),
  ];
  follow(item, [{ ...always, triggerFields: ['sales_stage'], actions }], view);
  // The event imitates a record that has just been read from the server. On a saved record that
  // may update field states but must not overwrite stored values.
  if (isChanged) item.set('sales_stage', 'Negotiation');
  else item.trigger('sync', item, {}, { method: 'read' });
  // SetOptions also sets a value: when the present one isn't offered, it takes the first choice
  // left. "No longer sold" isn't in the server's list and is dropped, so "Ovens" comes first.
  expect([Boolean(item.get('next_step')), item.get('product_group') === 'Ovens']).toEqual([isSet, isSet]);
  expect(network.sent).toEqual([]);
});

test('rules control the fields of a restored draft, but do not replace what the user had entered', () => {
  const item = createItem();
  const actions = [
    setValue('probability', '90'),
    action('ReadOnly', 'next_step', 'equal($sales_stage, "Proposal")'),
  ];
  const view = follow(item, [{ ...always, triggerFields: ['sales_stage'], actions }]);
  // `isDraft` marks values that come back from a draft. The rule sees the new sales stage and
  // locks `next_step`, but the 7 has to survive although the rule would set 90.
  item.set({ sales_stage: 'Proposal', probability: 7 }, { isDraft: true });
  expect(item.get('probability')).toBe(7);
  expect(view.fieldStates?.get(item, 'next_step')).toMatchObject({ isLocked: true });
  // An ordinary change ends this protection, and the rule sets its value again.
  item.set('sales_stage', 'Negotiation');
  expect(item.get('probability')).toBe('90');
});

test('keeps the states of a field separate by kind and by record', () => {
  // The second record has no rules of its own. It is there to show that states and choices noted
  // for the first don't reach other records of the module.
  const [item, other] = [createItem({ id: '1', service: 0 }), createItem({ id: '2' })];
  // While `service` is off, the formula gives an empty list. A field without any choice is
  // expected to be hidden, and to come back once "Ovens" is offered.
  const keys = 'ifElse($service, enum("Ovens"), enum())';
  const view = follow(item, [
    {
      ...always,
      triggerFields: ['service'],
      actions: [
        action('SetVisibility', 'service_end_date', 'not(not($service))'),
        action('ReadOnly', 'service_end_date', 'true'),
        action('SetRequired', 'next_step', '$service'),
        action('SetOptions', 'product_group', '', { keys, labels: 'enum("Our ovens")' }),
        action('SetPanelVisibility', 'panel', 'false'),
        action('Style', 'name', ''),
        action('constructor', 'name', ''),
      ],
    },
  ]);
  // Three actions of the rule may leave no trace here: the app has no panels to hide, ignores
  // styles, and finds no action called "constructor", although every object has a member of that
  // name.
  const read = (name: string) => view.fieldStates?.get(item, name);
  expect(read('service_end_date')).toMatchObject({ isHidden: true, isLocked: true });
  expect(read('product_group')).toMatchObject({ isHidden: true });
  item.set('service', true);
  // Visibility and lock are noted by separate actions on the same field. A new visibility must not
  // erase the lock.
  expect(read('service_end_date')).toMatchObject({ isHidden: false, isLocked: true });
  expect(read('next_step')).toMatchObject({ isRequired: true });
  expect(read('product_group')).toMatchObject({ isHidden: false, options: [['Ovens', 'Our ovens']] });
  expect(view.fieldStates?.get(other, 'product_group')).toEqual({});
  // The narrowed choices live in the field states. The definition still names the server's list,
  // so the rule hasn't changed what the module's records share.
  expect(other.getFieldDefinition('product_group')?.options).toBe('product_group_dom');
});

test('stops rules that trigger each other, and logs a broken rule once', () => {
  const item = createItem();
  const broken = { triggerFields: ['quantity'], trigger: 'equal($quantity', actions: [] };
  // The action wraps this formula in `cond(…, "", "none")`, which is why the logged text is longer
  // than the formula given here.
  const unknown = action('SetVisibility', 'next_step', 'guess($quantity)');
  follow(item, [
    { triggerFields: ['quantity'], actions: [setValue('discount_price', 'add($quantity, 1)')] },
    { triggerFields: ['discount_price'], actions: [setValue('quantity', 'add($discount_price, 1)')] },
    { triggerFields: ['quantity'], actions: [setValue('__proto__', '$constructor'), unknown] },
    broken,
  ]);
  item.set('quantity', 1);
  item.set('quantity', 5);
  // The 5 makes the price 6, and the price makes the quantity 7. There the chain has to end: a
  // further round would make the price 8, and so on without end.
  expect([item.get('quantity'), item.get('discount_price')]).toEqual(['7', '6']);
  // The rules ran for both changes, yet each broken formula appears once. Field names like
  // `__proto__` and `constructor`, which plain objects also know, add no line of their own.
  expect(log.mock.calls.map(([line]) => line)).toEqual([
    'ERROR: guess: No such function defined; in Condition: cond(guess($quantity), "", "none")',
    "ERROR: Syntax Error (Expression Format Incorrect 'equal($quantity' ); in Condition: equal($quantity",
  ]);
});

/**
 * The assignee before any rule runs. Finding Sally afterwards means that a failed, empty or late
 * response has changed nothing.
 */
const sally = { assigned_user_id: 'sally', assigned_user_name: 'Sally Brandt' };
/**
 * There is no `onload`, so these rules wait for a change. The user name gets quotes because the
 * action evaluates it as a formula.
 */
const assign = (trigger: string, userName: string) => ({
  trigger,
  actions: [action('AssignTo', '', `"${userName}"`)],
});
const urgent = assign('equal($priority, "P1")', 'kwame');

test('assigns a record to the user that a rule names, once that user is found', async () => {
  const ticket = app.data.createBean('Cases', { id: '1', ...sally });
  follow(ticket, [urgent]);
  ticket.set('priority', 'P1');
  await network.last('user_name').answer({}, 500);
  expect(app.alert.show).toHaveBeenCalledWith('server-error', expect.anything());
  expect(ticket.get('assigned_user_id')).toBe('sally');
  // The detour over "P2" is needed because setting "P1" again would be no change and wouldn't
  // trigger the rule. After a failed or empty response the user must be asked for again, not
  // remembered as missing.
  ticket.set('priority', 'P2').set('priority', 'P1');
  await network.last('user_name').answer({ records: [] });
  expect(ticket.get('assigned_user_id')).toBe('sally');
  ticket.set('priority', 'P2').set('priority', 'P1');
  await network.last('user_name').answer({ records: [{ id: 'kwame', full_name: 'Kwame Mensah' }] });
  expect(ticket.get('assigned_user_name')).toBe('Kwame Mensah');
});

test.each<[what: string, change: Attributes, assignee: string]>([
  ['a newer rule assigns another user', { type: 'Invoice' }, 'ina'],
  ['the user has chosen another user', { assigned_user_id: 'max', assigned_user_name: 'Max Ober' }, 'max'],
  ['the rule no longer applies', { priority: 'P2' }, 'sally'],
])('ignores a late response when %s', async (_what, change, assignee) => {
  const ticket = app.data.createBean('Cases', { id: '1', ...sally });
  follow(ticket, [urgent, assign('equal($type, "Invoice")', 'ina')]);
  // "P1" sends the request for kwame, and the change follows while that request is still open.
  ticket.set('priority', 'P1').set(change);
  // Kwame's response is answered last on purpose, so that it could overwrite the newer assignee if
  // it weren't ignored.
  for (const name of ['ina', 'kwame']) {
    // Only the first case asks for ina. In the others nothing is found under that name, and the
    // optional call skips it.
    const request = network.sent.find(({ url }) => url.includes(name));
    await request?.answer({ records: [{ id: name, full_name: name }] });
  }
  expect(ticket.get('assigned_user_id')).toBe(assignee);
});

/** Sets a field whenever the user chooses another account. */
const onAccount = (target: string, value: string) => ({
  ...always,
  triggerFields: ['accounts'],
  actions: [setValue(target, value)],
});

test('updates values from the related record, and keeps them when that record fails to load', async () => {
  // The contact has a service level of its own, "Basic". If a formula read it from the contact
  // instead of the account, the expected texts would differ.
  const contact = app.data.createBean('Contacts', { id: '1', account_id: 'a', service_level: 'Basic' });
  // The same value is read by path and by function, so a working rule shows it twice: "Plus"
  // becomes "PlusPlus".
  const value = 'concat($accounts.service_level, related($accounts, "service_level"))';
  follow(contact, [onAccount('description', value), onAccount('department', '$accounts.industry')]);
  const choose = (id: string) => contact.set({ account_id: id, accounts: { id } });
  choose('b');
  await network.last('Accounts/b').answer({}, 500);
  expect(contact.has('description')).toBe(false);
  choose('c');
  // Two rules need different fields of the account. They must share one request that names both.
  expect(network.last('Accounts/c').url).toContain('fields=service_level%2Cindustry');
  await network.last('Accounts/c').answer({ id: 'c', service_level: 'Plus', industry: 'Health' });
  expect(contact.attributes).toMatchObject({ description: 'PlusPlus', department: 'Health' });
  // The extra member makes this a change of the link, though the account is the same. The rules
  // run again with the answer already received, so there is still only one request for it.
  contact.set('accounts', { id: 'c', again: true });
  expect(contact.attributes).toMatchObject({ description: 'PlusPlus', department: 'Health' });
  expect(network.sent.filter(({ url }) => url.includes('Accounts/c'))).toHaveLength(1);
  choose('d');
  // This answer lacks the service level. The rule that needs it keeps the old text, while the
  // other rule goes ahead with "Food".
  await network.last('Accounts/d').answer({ id: 'd', industry: 'Food' });
  expect(contact.attributes).toMatchObject({ description: 'PlusPlus', department: 'Food' });
  choose('');
  expect(contact.get('description')).toBe('');
  // Changing the id alone also counts as choosing an account. No answer arrives between this line
  // and the check, so the values for "c" must have been kept from before.
  contact.set('account_id', 'c');
  expect(contact.get('description')).toBe('PlusPlus');
});

test.each<[answer: string, fail: (request: ReturnType<FakeNetwork['last']>) => Promise<void>]>([
  ['lacks a value', (request) => request.answer({ id: 'b', service_level: 'Plus' })],
  ['fails', (request) => request.fail('error')],
])('asks for a related record again when the answer %s', async (_what, fail) => {
  const contact = app.data.createBean('Contacts', { id: '1', account_id: 'a', department: 'Old' });
  const rule = onAccount('department', '$accounts.industry');
  // The title is a second trigger, so the test can run this rule again without choosing another
  // account.
  const byTitle = { ...rule, triggerFields: ['accounts', 'title'] };
  follow(contact, [byTitle, onAccount('description', '$accounts.industry')]);
  contact.set({ account_id: 'b', accounts: { id: 'b' } });
  await fail(network.last('Accounts/b'));
  // A failed or incomplete answer ends the waiting. Otherwise a save that waits for the record's
  // answers would be held up.
  expect(ServerAnswers.isAwaited([contact])).toBe(false);
  contact.set('title', 'Buyer');
  expect(network.sent).toHaveLength(2);
  await fail(network.last('Accounts/b'));
  expect(contact.get('department')).toBe('Old');

  // The text is entered while the rule for this field still lacks its value. When the network
  // changes, the account is asked for a third time, and the answer may then fill only
  // `department`, which nobody has touched.
  contact.set('description', 'Typed');
  app.events.trigger('network:changed');
  expect(network.sent).toHaveLength(3);
  await network.last('Accounts/b').answer({ id: 'b', industry: 'Health' });
  expect(contact.attributes).toMatchObject({ department: 'Health', description: 'Typed' });
});

test('lets a save wait for all rules, including those triggered by another rule', async () => {
  const contact = app.data.createBean('Contacts', { id: '1', account_id: 'a', ...sally });
  const byTitle = assign('equal($title, "Health")', 'kwame');
  follow(contact, [onAccount('title', '$accounts.industry'), byTitle]);
  // Nothing has been asked yet, so this has to resolve by itself. If it didn't, the test would
  // hang here.
  await ServerAnswers.whenComplete([contact]);

  const onComplete = vi.fn();
  contact.set({ account_id: 'b', accounts: { id: 'b' } });
  const complete = ServerAnswers.whenComplete([contact]).then(onComplete);
  // The answer sets the title to "Health", which triggers the second rule and with it a request
  // for kwame. The save must wait for that one too, so `onComplete` may not have run yet.
  await network.last('Accounts/b').answer({ id: 'b', industry: 'Health' });
  expect(onComplete).not.toHaveBeenCalled();
  // A timeout also counts as the end of a question: the promise resolves and the assignee stays.
  await network.last('user_name').fail('timeout');
  await complete;
  expect(contact.attributes).toMatchObject({ title: 'Health', ...sally });
});

/**
 * One rule for each total, all started by `next_step`, so that a test can choose the moment. Tests
 * with new records replace the trigger with the link itself.
 */
const rollups = [
  setValue('amount', 'rollupCurrencySum($revenuelineitems, "likely_case")'),
  setValue('total_revenue_line_items', 'count($revenuelineitems)'),
  setValue('closed_revenue_line_items', 'countConditional($revenuelineitems, "sales_stage", enum("Won"))'),
].map((each) => ({ ...always, triggerFields: ['next_step'], actions: [each] }));

test.each([
  ['13.1.0', 'POST', ''],
  ['9.3', 'GET', 'module=Opportunities&fields='],
])(
  'asks a server of version %s for totals when they are needed, once per load of the record',
  async (version, method, query) => {
    app.metadata.getServerInfo().version = version;
    const deal = app.data.createBean('Opportunities', { id: '1', amount: '20.00', currency_id: '-99' });
    follow(deal, rollups);
    // The rules also run on load, but opening the record may not cost a request. Totals are asked
    // for only once a change needs them.
    expect(network.sent).toEqual([]);
    deal.set('next_step', 'Call');
    expect(network.sent).toHaveLength(1);
    const request = network.last('ExpressionEngine/1/related');
    expect(request.method).toBe(method);
    expect(request.url).toContain(query);
    // A POST lists the wanted totals in its body. A GET has no body, so `asked` is undefined and
    // the list of three empty objects takes its place in the check.
    const asked = JSON.parse(request.body ? String(request.body) : '{}').fields;
    expect(asked ?? [{}, {}, {}]).toHaveLength(3);
    expect(deal.get('amount')).toBe('20.00');
    // The conditional count is filed under the field that the rule sets, not under the field it
    // tests. That is why the target has to be known along with each formula.
    await request.answer({
      revenuelineitems: {
        rollupSum: { likely_case: '150.000000', likely_case_values: [] },
        count: 3,
        countConditional: { closed_revenue_line_items: 1 },
      },
    });
    expect(deal.attributes).toMatchObject({
      amount: '150',
      total_revenue_line_items: '3',
      closed_revenue_line_items: '1',
    });
    deal.set('next_step', 'Visit');
    expect(network.sent).toHaveLength(1);
    // Reading the record again makes the known totals outdated. The next change therefore sends a
    // second request, whereas "Visit" was served from the first answer.
    deal.trigger('sync', deal, {}, { method: 'read' });
    deal.set('next_step', 'Offer');
    expect(network.sent).toHaveLength(2);
  },
);

test('continues with the other actions when one fails or gets no value', async () => {
  const deal = app.data.createBean('Opportunities', { id: '1', amount: '20.00', next_step: '' });
  const actions = [
    action('SetVisibility', 'description', 'guess()'),
    setValue('amount', 'rollupSum($revenuelineitems, "likely_case")'),
    setValue('best_case', 'rollupMax($revenuelineitems, "likely_case")'),
    setValue('description', '$next_step'),
  ];
  follow(deal, [{ triggerFields: ['next_step'], actions }]);
  deal.set('next_step', 'Call');
  // The action before it is broken and two others wait for the server, yet the last action of the
  // same rule has already run.
  expect(deal.get('description')).toBe('Call');
  deal.set('best_case', '7');
  // The answer has a maximum but no sum. `amount` stays for lack of a value, and `best_case` stays
  // because it was changed to 7 while the request was open.
  await network.last('related').answer({ revenuelineitems: { rollupMax: { likely_case: 9 } } });
  expect(deal.attributes).toMatchObject({ amount: '20.00', best_case: '7' });
});

test('calculates with the local time of the form, and leaves a field empty without a result', () => {
  // In New York, 01:30 UTC on December 30 is 20:30 on December 29. One day later is the 30th, and
  // the hour is 20, so a calculation in UTC would give a different text.
  vi.stubEnv('TZ', 'America/New_York');
  const dates = { date_due: '2026-12-30T01:30:00+00:00', date_entered: '0000-00-00 00:00:00' };
  const task = app.data.createBean('Tasks', dates);
  // The logarithm of zero, a missing date and a date of zeros have no result. Each must add an
  // empty text and neither fail nor print something like "NaN".
  const none = 'ln(0), monthofyear($date_start), monthofyear($date_entered)';
  const formula = `concat(addDays($date_due, 1), " ", hourOfDay($date_due), ${none})`;
  follow(task, [{ triggerFields: ['name'], actions: [setValue('description', formula)] }]);
  task.set('name', 'Call');
  expect(task.get('description')).toBe('2026-12-30 20');
  vi.unstubAllEnvs();
});

test('calculates the totals of a new record from the records added to it', () => {
  const deal = app.data.createBean('Opportunities', { currency_id: 'usd' });
  follow(
    deal,
    rollups.map((rule) => ({ ...rule, triggerFields: ['revenuelineitems'] })),
  );
  const items = deal.getRelatedCollection('revenuelineitems');
  items.add({ likely_case: '10', currency_id: '-99', sales_stage: 'Won' });
  const last = items.add({ likely_case: '5.4', currency_id: 'usd' });
  // The total is in dollars at 1.08 for one unit of the base currency: 10 × 1.08 + 5.4 = 16.2.
  expect(deal.attributes).toMatchObject({ amount: '16.2', total_revenue_line_items: '2' });
  items.remove(last);
  expect(deal.attributes).toMatchObject({ amount: '10.8', closed_revenue_line_items: '1' });
  // The field now holds its total in the base currency. Adding the record again recalculates it:
  // 10 + 5.4 / 1.08 = 15.
  Object.assign(deal.fields.amount ?? {}, { is_base_currency: true });
  items.add(last);
  expect(deal.get('amount')).toBe('15');
  expect(network.sent).toEqual([]);
});

test('adds up records with the rates at which they were saved, and others with those of today', () => {
  const deal = app.data.createBean('Opportunities', { currency_id: '-99' });
  follow(
    deal,
    rollups.map((rule) => ({ ...rule, triggerFields: ['revenuelineitems'] })),
  );
  const item = { likely_case: '10', currency_id: 'usd', base_rate: '0.5' };
  const items = deal.getRelatedCollection('revenuelineitems');
  // This record hasn't been saved, so its own rate of 0.5 is ignored in favour of today's: 10 /
  // 1.08 = 9.259259.
  const added = items.add(item);
  expect(deal.get('amount')).toBe('9.259259');
  items.remove(added);
  // With an id and a date of change the record counts as saved, and its stored rate applies: 10 /
  // 0.5 = 20.
  const old = items.add({ ...item, id: 'r1', date_modified: '2026-12-31' });
  expect(deal.get('amount')).toBe('20');
  // Pounds have no stored rate here, so today's applies and 8.6 becomes 10. Going back to dollars,
  // the currency it was saved in, brings back the stored rate: 8.6 / 0.5 = 17.2.
  const amounts = ['gbp', 'usd'].map((currency) => {
    old.changeCurrencyId(currency);
    old.set('likely_case', '8.6');
    return deal.get('amount');
  });
  expect(amounts).toEqual(['10', '17.2']);
});

test.each(['"1"', '1', 'true', 'createList("1")'])(
  'counts the records with a flag that equals %s',
  (flag) => {
    const deal = app.data.createBean('Opportunities');
    // `flag` is inserted as formula text, so the cases compare with a text, a number, a boolean
    // and a list. Each must match the three ways in which the records below store a set flag.
    const formula = `countConditional($revenuelineitems, "service", ${flag})`;
    follow(deal, [{ triggerFields: ['name'], actions: [setValue('closed_revenue_line_items', formula)] }]);
    deal
      .getRelatedCollection('revenuelineitems')
      .add([true, '1', 1, false, '0', 0].map((service) => ({ service })));
    deal.set('name', 'Ovens');
    expect(deal.get('closed_revenue_line_items')).toBe('3');
  },
);

test('leaves a total to the server if the device lacks one of its parts', () => {
  const group = app.data.createBean('ProductBundles', { id: 'g1', subtotal: 8 });
  // The group keeps its items in one mixed list. These two members tell which module and which
  // link an item belongs to, so that `$products` can find it.
  const product = { _module: 'Products', _link: 'products' };
  const add = (subtotal: unknown) =>
    group.set({
      product_bundle_items: [
        { ...product, id: 'oven', subtotal: 5 },
        { ...product, id: 'table', subtotal },
      ],
    });
  follow(group, [
    {
      ...always,
      triggerFields: ['name'],
      actions: [setValue('subtotal', 'rollupSum($products, "subtotal")')],
    },
  ]);
  add(null);
  // The sum of the known parts would be 5 and look like a real total. NaN marks the number as
  // unknown instead, until the missing part is there and 5 + 3 gives 8.
  expect(group.set('name', 'Kitchen').get('subtotal')).toBeNaN();
  add(3);
  expect(group.set('name', 'Garden').get('subtotal')).toBe('8');
});

test.each([
  ['currency', '10.4'],
  ['double', '10.4'],
  ['integer', '10'],
])(
  'leaves a total (%s) to the server if its price is missing, or from when the user could still see it',
  (type, total) => {
    const oven = app.data.createBean('Products', {
      id: 'oven',
      quantity: 1,
      discount_price: 5.2,
      subtotal: 5,
    });
    // The fields are copied before the type is changed, so the definition that other products use
    // stays as it is.
    oven.fields = {
      ...oven.fields,
      subtotal: { ...oven.getFieldDefinition('subtotal'), name: 'subtotal', type },
    };
    const actions = [setValue('subtotal', 'multiply($quantity, $discount_price)')];
    follow(oven, [{ ...always, triggerFields: ['quantity'], actions }]);
    expect(oven.set('quantity', 2).get('subtotal')).toBe(total);
    // The total from before, 10.4, belonged to another price and quantity. It must not stay beside
    // an empty price, so it becomes unknown.
    expect(oven.set({ discount_price: '', quantity: 4 }).get('subtotal')).toBeNaN();
    expect(oven.set({ discount_price: 5.2, quantity: 2 }).get('subtotal')).toBe(total);
    // From here on the user may not read the price, although the record still holds 5.2. The next
    // total must not be calculated from it.
    app.user.set({ acl: { Products: { fields: { discount_price: { read: 'no' } } } } });
    expect(oven.set('quantity', 3).get('subtotal')).toBeNaN();
  },
);

test('calculates a quote from its groups, and the groups from their line items', () => {
  const quote = app.data.createBean('Quotes', {
    id: 'q',
    currency_id: '-99',
    shipping: '5',
    taxrate_value: '10',
  });
  // The rules come from the metadata of the test app, so this test covers them as well. A module
  // without rules gives an empty list.
  const rulesOf = (module: string) => [app.metadata.getModule(module, 'dependencies') ?? []].flat();
  follow(quote, rulesOf('Quotes'));
  const [group] = [quote.getRelatedCollection('product_bundles').add({ currency_id: '-99' })];
  follow(group, rulesOf('ProductBundles'));
  const [oven, lamps] = [{ quantity: 2 }, { quantity: 10 }].map((values) =>
    group
      .getRelatedCollection('products')
      .add({ ...values, currency_id: '-99', discount_select: true, discount_amount: 0 }),
  );
  // All three levels have their rules before any price is set. A price then changes the line item,
  // which changes the group, which changes the quote.
  for (const item of [oven, lamps]) if (item) follow(item, rulesOf('Products'));
  oven?.set('discount_price', '100');
  lamps?.set('discount_price', '2.5');
  // 2 × 100 + 10 × 2.5 = 225. The quote adds 10 % tax, 22.5, and 5 for shipping, which makes
  // 252.5.
  expect([group.get('subtotal'), quote.get('subtotal'), quote.get('total')]).toEqual(['225', '225', '252.5']);
  oven?.set('discount_amount', '50');
  // The discount takes 100 off the oven's 200 and leaves 125. With 12.5 tax and 5 for shipping the
  // total is 142.5.
  expect([group.get('deal_tot'), quote.get('total')]).toEqual(['100', '142.5']);
});

test('extensions read and change fields like the rules', () => {
  const item = createItem({ name: 'Oven', quantity: 2 });
  const view: RuledView = {
    name: 'edit',
    disposed: false,
    onFieldStatesChange: vi.fn(),
    isTyping: () => false,
  };
  const otherItem = createItem();
  const list = app.data.createBeanCollection('RevenueLineItems', [item, otherItem]);
  // The context gets a record as well as its list. The record takes precedence: states, values and
  // listeners concern `item` alone.
  const context = new DorvaneExpressionContext(view, item, list);
  const getState = () => view.fieldStates?.get(item, 'name');
  context.setFieldRequired('name', 'true');
  context.setFieldDisabled('name');
  expect(getState()).toMatchObject({ isRequired: true, isLocked: true });
  // Formulas return truth values as texts. "false" has to count as false, although a filled string
  // is truthy in JavaScript.
  context.setFieldRequired('name', 'false');
  context.setFieldDisabled('name', false);
  expect(getState()).toMatchObject({ isRequired: false, isLocked: false });

  const listener = vi.fn();
  // The second call finds the same name, callback and scope and adds nothing. Otherwise the change
  // to 3 would be reported twice.
  for (let i = 0; i < 2; i++) context.addListener('quantity', listener);
  otherItem.set('quantity', 5);
  context.setValue('quantity', '3');
  // Some formulas result in an object, which no field can store.
  context.setValue('quantity', { undefined: 1 } as never);
  // The one call comes from the change to 3. Neither the other record of the list nor the object
  // that was refused may have caused another.
  expect([context.getValue('quantity').evaluate(), listener.mock.calls.length]).toEqual([3, 1]);
  context.dispose();
  context.setValue('quantity', '4');
  expect(listener).toHaveBeenCalledOnce();
});

test("a rule runs an extension's own action each time its field changes", () => {
  class GreetAction extends forms.AbstractAction {
    /**
     * The count lives in the action itself. It only goes up because the context keeps one instance
     * for each action of a rule instead of creating one per run.
     */
    #greeting: string;
    #count = 0;

    constructor({ target, greeting }: Record<string, string>) {
      super(String(target));
      this.#greeting = String(greeting);
    }

    override exec(): void {
      this.#count += 1;
      this.context?.setValue(this.target, `${this.#greeting} ${this.evalExpression('$name')} ${this.#count}`);
    }
  }
  // The rule says "Greet", and the class is looked up under that name followed by "Action".
  Object.assign(forms, { GreetAction });
  const item = createItem();
  const greet = { action: 'Greet', params: { target: 'next_step', greeting: 'Hello' } };
  follow(item, [{ trigger: 'true', triggerFields: ['name'], actions: [greet, { action: 'Unknown' }] }]);
  // The record is new, so the rule already runs at the start. The name is still empty then, which
  // leaves two spaces in the text.
  expect(item.get('next_step')).toBe('Hello  1');
  for (const [index, name] of ['Oven', 'Mill'].entries()) {
    item.set({ name });
    // The run at the start was number 1, so the changes in this loop are numbers 2 and 3.
    expect(item.get('next_step')).toBe(`Hello ${name} ${index + 2}`);
  }
  expect(log).not.toHaveBeenCalled();
});

test("an extension's action runs in place of the app's, and can assign the record by a user's name", async () => {
  class AssignToAction extends forms.AbstractAction {
    override exec(): void {
      const { view, model, collection } = this.context ?? {};
      // `ticket` is declared further down. That works because the rule has no `onload` and this
      // method first runs when the priority changes.
      expect([view, model, collection]).toEqual([expect.anything(), ticket, undefined]);
      this.context?.setAssignedUserName(this.target, `${model?.get('type')}-team`);
    }
  }
  Object.assign(forms, { AssignToAction });
  // The class takes the place of the app's AssignTo action for as long as it is in `forms`. Left
  // there, it would also run in later tests that assign records.
  onTestFinished(() => void Reflect.deleteProperty(forms, 'AssignToAction'));
  const ticket = app.data.createBean('Cases', { id: '1', ...sally });
  follow(ticket, [urgent]);
  // Both values are set in one call, so the type is already known when the action builds the user
  // name from it.
  ticket.set({ priority: 'P1', type: 'sales' });
  const request = await network.last('user_name');
  expect(request.url).toContain('sales-team');
  await request.answer({ records: [{ id: 'ina', full_name: 'Ina Vogt' }] });
  expect(ticket.get('assigned_user_name')).toBe('Ina Vogt');

  // The user is faster than the server.
  ticket.set({ priority: 'P3', type: 'help' }).set({ priority: 'P1' });
  const late = await network.last('help-team');
  // This happens while the request for the help team is open. `setAssignedUserName` checks whether
  // the assignee was touched in the meantime, and drops the answer.
  ticket.set(sally);
  await late.answer({ records: [{ id: 'kim', full_name: 'Kim Vogt' }] });
  expect(ticket.get('assigned_user_name')).toBe(sally.assigned_user_name);
});

test('extensions evaluate formulas with the context, also for related records and texts of the app', async () => {
  const deal = app.data.createBean('Opportunities', { id: '1', accounts: { name: 'Bakery' } });
  const view: RuledView = {
    name: 'edit',
    disposed: false,
    onFieldStatesChange: vi.fn(),
    isTyping: () => false,
  };
  // No rules are started. Evaluating formulas needs only the record behind the context, so
  // `initialize` isn't called.
  const context = new DorvaneExpressionContext(view, deal);
  const evaluate = (formula: string) => new ExpressionParser().evaluate(formula, context).evaluate();
  expect(evaluate('related($accounts, "name")')).toBe('Bakery');
  expect(evaluate('$accounts.name')).toBe('Bakery');
  expect(context.getRelatedField('accounts', 'related', 'name')).toBe('Bakery');
  // The server is asked for the rest.
  expect(evaluate('count($revenuelineitems)')).toBe('');
  await network.answer('ExpressionEngine', { revenuelineitems: { count: 3 } });
  expect(evaluate('count($revenuelineitems)')).toBe(3);
  expect(context.getRelatedField('revenuelineitems', 'count', '')).toBe(3);
  expect(evaluate('valueAt(0, getDD("reminder_time_options"))')).not.toBe('');
});

test("an extension's action in a list keeps one listener for each record, until the list closes", () => {
  const listener = vi.fn();
  class WatchAction extends forms.AbstractAction {
    override exec(): void {
      this.context?.addListener('next_step', listener);
    }
  }
  Object.assign(forms, { WatchAction });
  onTestFinished(() => void Reflect.deleteProperty(forms, 'WatchAction'));
  const item = createItem({ id: '1' });
  const view: RuledView = {
    name: 'list',
    disposed: false,
    onFieldStatesChange: vi.fn(),
    isTyping: () => false,
  };
  const list = app.data.createBeanCollection('RevenueLineItems', [item]);
  // Without a record, the context applies its rules to the whole list and creates a context for
  // each record when an extension's action needs one.
  const context = new DorvaneExpressionContext(view, undefined, list);
  context.initialize([{ ...always, triggerFields: ['name'], actions: [{ action: 'Watch', params: {} }] }]);
  for (const name of ['Oven', 'Mill']) {
    item.set({ name });
    view.fieldStates?.get(item, 'name');
  }
  item.set('next_step', 'Call');
  context.dispose();
  item.set('next_step', 'Write');
  // The action runs for both names, but the record's context is reused and knows the callback
  // already. Disposing of the list's context also disposes of the record's, so "Write" goes
  // unheard.
  expect(listener).toHaveBeenCalledOnce();
});

test.each([
  ['each rule of a new record', undefined, 3],
  ['rules about links of a present one', '1', 1],
  ['no rule', undefined, 0],
])(
  'tells extensions of %s when the view starts, and after each time that it is drawn',
  (_what, id, count) => {
    // Only the second rule both runs on load and is triggered by nothing but a link, so it alone
    // counts for a saved record. For a new record all three count.
    const rules = [
      { ...always, triggerFields: ['name'] },
      { ...always, triggerFields: ['opportunities'] },
      { trigger: 'true', triggerFields: ['opportunities'] },
    ];
    // The context listens for "render" only on views that are emitters, so the plain objects of
    // the other tests wouldn't do here.
    const view = Object.assign(new Emitter(), {
      name: 'edit',
      disposed: false,
      onFieldStatesChange: vi.fn(),
      isTyping: () => false,
    });
    const listener = vi.fn();
    view.on('korvellogic:initialize', listener);
    const context = new DorvaneExpressionContext(view, createItem({ id }));
    context.initialize(count ? rules : []);
    expect(listener).toHaveBeenCalledTimes(count);
    for (const _time of [1, 2]) view.trigger('render');
    // One round at the start and one for each of the two renderings make three times the count.
    expect(listener).toHaveBeenCalledTimes(3 * count);
    context.dispose();
    view.trigger('render');
    // The number is the same as before: after `dispose` the context no longer hears the view being
    // drawn.
    expect(listener).toHaveBeenCalledTimes(3 * count);
  },
);
