/*
 * Checks in a browser what a record holds after the user has picked other records or list options
 * through one of its fields. A test opens a field, lets choose tap it and answer the screens that
 * open, and then compares the model or the page. The replaced controller adds a Picker to the
 * shared pickers for each screen; choose empties that list before its tap, so getOffered describes
 * the latest choice. Tests that need the server answer or fail the last request themselves, and
 * must then wait before they look at the model.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { ServerAnswers } from '../app/field-rules/server-answers';
import type { AccessRights } from '../framework/access/access-map';
import { app } from '../framework/app';
import type { FieldDefinition } from '../framework/metadata/metadata-types';
import type { BeanCollection } from '../framework/records/bean-collection';
import type { Context } from '../framework/records/context';
import type { Attributes } from '../framework/records/model';
import type { TarvoBean } from '../framework/records/tarvo-bean';
import { lastRequest, requests } from '../framework/records/test-app';
import { membersOf } from '../framework/utils/members';
import { TarvoView } from '../ui/tarvo-view';
import { TakenValues } from '../views/edit/taken-values';
import type { TarvoField } from './base/tarvo-field';
import { RelateField } from './relate/relate-field';
import { openField, setUpFields } from './test-field';

/** Stands in for a screen on which the user chooses records, or entries of a list. */
class Picker {
  /**
   * What the screen offers, as the field passed it in the context. It stays readable after the
   * choice, which getOffered relies on.
   */
  readonly collection: BeanCollection | undefined;
  chosen: TarvoBean[] = [];
  /** "Done" ends a choice of several records. */
  onHeaderSaveClick = () => this.#end?.(this.chosen);
  /**
   * Set once the opener listens for the selection. Until then, ending the choice does nothing,
   * because of the optional call.
   */
  #end?: (records: TarvoBean[]) => void;

  constructor({ context }: { context: Context }) {
    this.collection = context.get('collection');
  }

  /**
   * Keeps the listener for a changed selection and ignores other events. A second listener would
   * replace the first.
   */
  on(event: string, end: (records: TarvoBean[]) => void): void {
    if (event === 'selection:change') this.#end = end;
  }

  getChosenRecords = () => this.chosen;
  getCurrentList = () => undefined;
  discardChanges = () => {};

  /**
   * The records are stored before the choice ends, because the callback receives this.chosen and
   * may also ask getChosenRecords.
   */
  choose(records: TarvoBean[]): void {
    this.chosen = records;
    this.onHeaderSaveClick();
  }
}

/** The screens that the last tap has opened. */
const pickers: Picker[] = [];

// The replacements come after setUpFields, so that they extend the config and navigation present
// by then and it can't overwrite them.
beforeEach(() => {
  setUpFields();
  app.lang.getModuleName = (module: string) => module;
  Object.assign(app, {
    config: {
      ...app.config,
      modules: { readonlyModules: [] },
      teamBasedAcl: { enabled: false },
      ui: { ...app.config.ui, icons: { modules: {} } },
    },
    navigation: { ...app.navigation, manager: { canLoadModuleScreen: () => true } },
    router: { buildRoute: (module: string, id: string) => `${module}/${id}` },
    controller: {
      disposeDynamic: vi.fn(),
      // Returns just the new screen in a list, while pickers keeps the earlier ones of the same
      // tap for choose and for the tests.
      loadScreen: (options: { context: Context }) => {
        pickers.push(new Picker(options));
        return pickers.slice(-1);
      },
    },
  });
  // Whatever area is asked for, the view is a plain TarvoView and the loaded classes consist of
  // TakenValues alone.
  app.areas.loadViewForUser = async () => TarvoView as never;
  app.areas.loadForUser = async () => ({ TakenValues }) as never;
});

/**
 * A timer fires in a later task, so promise callbacks that are already queued, and those they
 * queue in turn, run first.
 */
const pause = () => new Promise((resolve) => setTimeout(resolve));

/** Taps the field and selects these records, after their module if there are several. */
async function choose(field: TarvoField, module: string, ...records: Attributes[]): Promise<void> {
  // Emptied in place, since the controller in beforeEach pushes to this same array.
  pickers.length = 0;
  field.$('.field__pick, .field--selectable__add').trigger('click');
  await pause();
  // The loop also reaches screens that are added while it runs. If the first screen asks for a
  // module, its choice opens a second one, which becomes the next picker here.
  for (const picker of pickers) {
    // A screen that has an entry for the module is a list of modules, so that entry is chosen.
    // Otherwise the records themselves are. List options pass '' as the module, which matches no
    // entry offered there, so { value: 'c' } is chosen directly.
    const entry = picker.collection?.find((each) => each.get('value') === module);
    picker.choose(entry ? [entry] : records.map((values) => app.data.createBean(module, values)));
    // Gives the field time to open the next screen. Without this the loop would end after the
    // first one.
    await pause();
  }
}

/** What the user could choose from on the first screen. */
const getOffered = (name: string) => pickers[0]?.collection?.map((entry) => entry.get(name));

/**
 * The field shows the name of the account, while account_id holds the reference. Both have to
 * change together.
 */
const ACCOUNT = {
  name: 'account_name',
  type: 'relate',
  module: 'Accounts',
  id_name: 'account_id',
};
/**
 * Maps fields of the account to fields of the record. One source can fill several: status goes to
 * state and to secret.
 */
const POPULATED = { ...ACCOUNT, populate_list: { city: 'town', status: ['state', 'secret'] } };
const REFERENCE = { account_id: 'a2', account_name: 'Mill' };
/**
 * Has no secret, because the test below denies the right to write it.
 */
const COPIED = { ...REFERENCE, town: 'Porto', state: 'New' };

// isAgreed is the user's answer to the question whether to fill other fields. Where it is
// undefined, no question may appear at all.
test.each<[string, isAgreed: boolean | undefined, Partial<FieldDefinition>, Attributes]>([
  ['fills what the user may change, when the user agrees', true, POPULATED, COPIED],
  ['fills nothing else when the user disagrees', false, POPULATED, REFERENCE],
  ['fills other fields without a question', undefined, { ...POPULATED, auto_populate: true }, COPIED],
  ['has nothing to fill', undefined, ACCOUNT, REFERENCE],
])('a selected account %s', async (_case, isAgreed, def, expected) => {
  const showConfirm = vi.fn(async () => isAgreed);
  Object.assign(app, { dialogs: { showConfirm } });
  app.user.getAcls = () => ({ Accounts: { fields: { secret: { write: 'no' } } } });
  const field = openField('edit', def);
  await choose(field, 'Accounts', { id: 'a2', name: 'Mill', city: 'Porto', status: 'New' });
  expect(field.model.attributes).toMatchObject(expected);
  // toMatchObject accepts additional attributes, so it is the count that would reveal a filled
  // secret. For COPIED it has to be 4 + 2 = 6.
  expect(Object.keys(field.model.attributes)).toHaveLength(Object.keys(expected).length + 2);
  expect(showConfirm).toHaveBeenCalledTimes(isAgreed === undefined ? 0 : 1);
});

// Road and town form one group. A lock on road alone therefore keeps both, while state still
// changes to New after one question. With the group and state locked, nothing is left to fill, so
// no question is asked, yet the account itself is still set.
test.each([
  ['one line of an address', ['road'], { state: 'New' }, 1],
  ['all fields that it would fill', ['address', 'state'], { state: 'Old' }, 0],
])(
  'a selected account leaves the address as it is if a process locks %s',
  async (_what, locked, expected, questions) => {
    const showConfirm = vi.fn(async () => true);
    Object.assign(app, { dialogs: { showConfirm } });
    const others = ['road', 'town'].map((name) => ({ name, group: 'address' }));
    const address = { road: 'Hill 2', town: 'Lisbon' };
    const populate_list = { street: 'road', city: 'town', status: 'state' };
    const field = openField('edit', { ...ACCOUNT, populate_list }, { ...address, state: 'Old' }, { others });
    // Locked after the field has opened, so the locks have to be looked up when the account is
    // selected.
    field.model.lockedFields = locked;
    await choose(field, 'Accounts', {
      id: 'a2',
      name: 'Mill',
      street: 'Quay 1',
      city: 'Porto',
      status: 'New',
    });
    // The address has to be the old one in both rows. Only the state depends on the row.
    expect(field.model.attributes).toMatchObject({ ...REFERENCE, ...address, ...expected });
    expect(showConfirm).toHaveBeenCalledTimes(questions);
  },
);

/**
 * This field and the next refer to the same account through account_id, but show another of its
 * values, which rname names.
 */
const PHONE = { ...ACCOUNT, name: 'account_phone', rname: 'phone' };
const OWNER = { ...ACCOUNT, name: 'account_owner', rname: 'assigned_user_name' };

test.each([
  ['by its name', ACCOUNT, PHONE],
  ['by its phone number', PHONE, ACCOUNT],
])('another account, chosen %s, brings its own phone number, which may not be known yet', async (...row) => {
  // Skips the title. The opened field and the other one swap roles between the rows, so the values
  // must follow whichever field was used.
  const [, own, other] = row;
  // The user can't enter another number either.
  app.user.getAcls = () => ({
    Accounts: { fields: { account_phone: { write: own === PHONE ? 'yes' : 'no' } } },
  });
  const values = { account_id: 'a1', account_name: 'Quay', account_phone: '+351 1' };
  const field = openField('edit', own, values, { others: [other, OWNER] });
  await choose(field, 'Accounts', { id: 'a2', name: 'Mill', phone: '+351 2', assigned_user_name: 'Max' });
  const shown = { account_phone: '+351 2', account_owner: 'Max' };
  expect(field.model.attributes).toMatchObject({ ...REFERENCE, ...shown });
  // Removing the account empties the phone number, since there is no account that could have one.
  field.$('.secondary-btn').trigger('click');
  expect(field.model.get('account_phone')).toBe('');
  await choose(field, 'Accounts', { id: 'a3', name: 'Tower' });
  // The third account came without a phone number. Null says that the number is unknown, unlike
  // the '' after a removal, and the number of the second account must not remain.
  expect(field.model.get('account_phone')).toBeNull();
});

test('takes over what nobody has set in the selected record, in place of what the last one had', async () => {
  // One target for each type, because an unset value looks different in each.
  const others = ['bool', 'multienum', 'enum', 'text'].map((type) => ({ name: `own_${type}`, type }));
  const populate_list = { vip: 'own_bool', speaks: 'own_multienum', unit: 'own_enum', note: 'own_text' };
  const values = { own_bool: true, own_multienum: ['pt'], own_enum: 'year', own_text: 'Old' };
  const field = openField('edit', { ...ACCOUNT, populate_list, auto_populate: true }, values, { others });
  await choose(field, 'Accounts', { id: 'a2', name: 'Mill', vip: '', speaks: '', unit: '', note: null });
  // The same '' from the account becomes false for a bool, an empty list for a multienum and ''
  // for an enum. The null of the note becomes '' too.
  const unset = { own_bool: false, own_multienum: [], own_enum: '', own_text: '' };
  expect(field.model.attributes).toMatchObject(unset);
});

test('keeps nothing of the account that was chosen before, but what the user has entered', async () => {
  const others = ['town', 'state'].map((name) => ({ name }));
  const populate_list = { city: 'town', status: 'state' };
  const field = openField('edit', { ...ACCOUNT, populate_list, auto_populate: true }, {}, { others });
  await choose(field, 'Accounts', { id: 'a1', name: 'Quay', city: 'Lisbon', status: 'New' });
  // From here on state is the user's own value, although the account filled it first.
  field.model.set('state', 'Entered');
  // The user may not read the other values of this account.
  await choose(field, 'Accounts', { id: 'a2', name: 'Mill' });
  expect(field.model.attributes).toMatchObject({ ...REFERENCE, state: 'Entered' });
  // Town came from the first account and the second one brings no city, so Lisbon must go instead
  // of describing the wrong account.
  expect(field.model.get('town')).toBeUndefined();
  // The same text as the first account had, but now entered by the user. It has to survive the
  // next choice, so a value that was once taken over must not be recognised by its text alone.
  field.model.set('town', 'Lisbon');
  await choose(field, 'Accounts', { id: 'a3', name: 'Tower' });
  expect(field.model.get('town')).toBe('Lisbon');
});

test('keeps the values of an account that the user prefers to those of the next one', async () => {
  Object.assign(app, { dialogs: { showConfirm: async () => false } });
  const others = [{ name: 'town' }];
  const populate_list = { city: 'town' };
  const field = openField('edit', { ...ACCOUNT, populate_list, auto_populate: true }, {}, { others });
  // Narrows the type, as setAutoPopulate is called on a RelateField below.
  if (!(field instanceof RelateField)) throw new Error('This field refers to no record.');
  await choose(field, 'Accounts', { id: 'a1', name: 'Quay', city: 'Lisbon' });
  // Without automatic filling the user is asked, and the answer above is no. Lisbon thereby
  // becomes the user's choice, and is no longer a mere copy from the first account.
  field.setAutoPopulate({ shouldPopulate: false });
  await choose(field, 'Accounts', { id: 'a2', name: 'Mill', city: 'Porto' });
  field.setAutoPopulate({ shouldPopulate: true });
  // The user may not read where this account is.
  await choose(field, 'Accounts', { id: 'a3', name: 'Tower' });
  // The third account brings no city. Lisbon would be cleared here if it still counted as taken
  // from the first account.
  expect(field.model.attributes).toMatchObject({ account_id: 'a3', town: 'Lisbon' });
});

// One unit of eur is worth two of the record's currency here. In the first row the record switches
// to eur, so price stays 8 and delivery turns from 10 into 5. In the second row delivery can't be
// written, so the currency has to stay and the price is converted instead, from 8 to 16. Converted
// amounts are texts with six decimals; the others remain numbers.
test.each<[string, AccessRights, Attributes]>([
  ['with its currency', {}, { currency_id: 'eur', price: 8, delivery: '5.000000' }],
  ['in the currency of the record, which has to stay', { write: 'no' }, { price: '16.000000', delivery: 10 }],
])('takes over a price %s', async (_how, rights, expected) => {
  app.user.getAcls = () => ({ Accounts: { fields: { delivery: rights } } });
  const others = ['price', 'delivery'].map((name) => ({ name, type: 'currency' }));
  const populate_list = { price: 'price', currency_id: 'currency_id' };
  const def = { ...ACCOUNT, populate_list, auto_populate: true };
  const values = { price: 1, delivery: 10, currency_id: '-99' };
  const field = openField('edit', def, values, { others });
  await choose(field, 'Accounts', { id: 'a2', name: 'Oven', price: 8, currency_id: 'eur' });
  // The row overrides the starting values, so currency_id has to be -99 where the row doesn't name
  // it.
  expect(field.model.attributes).toMatchObject({ ...values, ...expected });
});

/** The device marks the records of which it has only some values. */
const IN_PART = { date_modified: 'monday', _is_whole: 0 };

// The answer is added to the account that the server sends. With IN_PART it is still incomplete,
// so the old address stays whole. In a complete answer, a street that is undefined is one the user
// may not see: road is emptied, so that Hill 2 doesn't end up next to Porto.
test.each<[what: string, answer: Attributes, expected: Attributes]>([
  [
    'the whole address, as soon as the server sends it',
    { street: 'Quay 1' },
    { road: 'Quay 1', town: 'Porto' },
  ],
  ['no half address while the device has only a part of it', IN_PART, { road: 'Hill 2', town: 'Lisbon' }],
  [
    'an address without the line that the user may not see',
    { street: undefined },
    { road: '', town: 'Porto' },
  ],
])('takes over %s', async (_what, answer, expected) => {
  const account = { id: 'a2', name: 'Mill', city: 'Porto', status: 'Old' };
  const others = ['road', 'town'].map((name) => ({ name, group: 'address' }));
  const def = {
    ...ACCOUNT,
    populate_list: { street: 'road', city: 'town', status: 'state' },
    auto_populate: true,
  };
  const field = openField('edit', def, { road: 'Hill 2', town: 'Lisbon' }, { others });
  // The device knows the city but not the street. Taking over the city at once would mix two
  // addresses.
  await choose(field, 'Accounts', { ...account, ...IN_PART, street: null });
  lastRequest().answer({ ...account, ...answer });
  // The model is compared after the answer has been worked in, not just after it has arrived.
  await ServerAnswers.whenComplete([field.model]);
  // State belongs to no group, so it is filled in all rows, even while the address has to wait.
  expect(field.model.attributes).toMatchObject({ ...REFERENCE, ...expected, state: 'Old' });
});

test('fills in what the device lacks when the connection is back, except what the user has entered', async () => {
  Object.assign(app, { network: { type: 'wifi' } });
  const account = { id: 'a2', name: 'Mill', ...IN_PART };
  const others = ['road', 'town'].map((name) => ({ name, group: 'address' }));
  const populate_list = { status: 'state', phone: 'phone', street: 'road', city: 'town' };
  const field = openField('edit', { ...ACCOUNT, populate_list, auto_populate: true }, {}, { others });
  const { model } = field;
  // The event has to come first, because it causes the request that lastRequest then returns.
  const reconnect = async (answer: Attributes) => {
    app.events.trigger('network:changed');
    lastRequest().answer(answer);
    await ServerAnswers.whenComplete([model]);
  };
  await choose(field, 'Accounts', account);
  // Status 0 means that no answer came, as without a connection. The selection stays and the
  // missing values are asked for again later.
  lastRequest().fail(0);
  await pause();
  // Still only a part of the account, but with its status. State is filled now, and the rest stays
  // open for the next answer.
  await reconnect({ ...account, status: 'Old' });
  expect(model.attributes).toMatchObject({ ...REFERENCE, state: 'Old' });
  model.set('road', 'Hill 2');
  await reconnect({ status: 'New', phone: '555', street: 'Quay 1', city: 'Porto' });
  // State was filled by the previous answer, so New no longer replaces it. Phone was still missing
  // and is filled.
  expect(model.attributes).toMatchObject({ state: 'Old', phone: '555', road: 'Hill 2' });
  // The user has entered the road, so the town of the account is left out too: Hill 2 and Porto
  // would make a wrong address.
  expect(model.get('town')).toBeUndefined();
});

test('shows an account without a name as erased until the user removes it', async () => {
  const field = openField('edit', ACCOUNT);
  await choose(field, 'Accounts', { id: 'a2', name: '', _erased_fields: ['name'] });
  expect(field.$('.placeholder:not(.hide)').text()).toBe('LBL_VALUE_ERASED');
  field.$('.secondary-btn').trigger('click');
  // Removing the account also has to take the name off the list of erased fields, or the empty
  // field would still be shown as erased.
  expect(field.model.attributes).toMatchObject({ account_id: '', _erased_fields: [] });
  expect(field.$('.placeholder')).toHaveLength(0);
});

test('saves a selection even if the form was redrawn in the meantime', async () => {
  const field = openField('edit', ACCOUNT);
  const { model, view, def } = field;
  // Not awaited yet: choose runs up to its first pause, so the tap has happened when the field is
  // disposed of below.
  const choosing = choose(field, 'Accounts', { id: 'a2', name: 'Mill' });
  field.dispose();
  view.fields.clear();
  // Puts a new field for the same model in place of the old one, as a redraw does. The choice that
  // was begun in the old field ends after this.
  app.view.createField({ view, def, viewDefs: def });
  await choosing;
  expect(model.get('account_id')).toBe('a2');
});

test.each([
  ['list', 1],
  ['read', 0],
])('users who may not %s accounts can remove %i account from a record', (right, removable) => {
  // Denies just the one right that the row names and grants all others.
  app.acl.hasAccess = (action: string) => action !== right;
  const field = openField('edit', ACCOUNT, REFERENCE);
  // trigger returns the buttons it was called on, so one line both counts them and taps them.
  // Without a button it does nothing, and the account stays.
  expect(field.$('.secondary-btn').trigger('click')).toHaveLength(removable);
  expect(field.model.get('account_id')).toBe(removable ? '' : 'a2');
});

test('offers parents from the modules that the field names and the user may read', async () => {
  // Contacts drops out because the user may not read it, and Quotes because it has no label. The
  // labels are offered in alphabetical order, although Calls comes first here.
  app.lang.getAppListKeys = () => ['Calls', 'Accounts', 'Contacts', 'Quotes'];
  app.lang.getAppListStrings = () => ({ Calls: 'Call', Accounts: 'Account', Contacts: 'Client' });
  app.acl.hasAccess = (action: string, module: string) => `${action} ${module}` !== 'read Contacts';
  const field = openField('edit', { name: 'parent_name', type: 'parent', options: 'parents' });
  await choose(field, 'Calls', { id: 'c1', name: 'Hello' });
  expect(getOffered('label')).toEqual(['Account', 'Call']);
  // The first screen offered the modules; this second one lists the records of the chosen module.
  expect(pickers[1]?.collection?.module).toBe('Calls');
  expect(field.model.attributes).toMatchObject({
    parent_id: 'c1',
    parent_name: 'Hello',
    parent_type: 'Calls',
    parent: { id: 'c1', name: 'Hello', type: 'Calls' },
  });
});

test('adds each guest once, lists them by name, and skips modules without a link', async () => {
  const people = { name: 'people', type: 'collection', links: ['contacts', 'calls'] };
  const field = openField('edit', { ...people, type: 'invitees' }, {}, { others: [people] });
  const getNames = () =>
    field
      .$('bdi')
      .get()
      .map((name) => name.textContent);
  await choose(field, 'Contacts', { id: 'c1', name: 'zoe' }, { id: 'c2', name: 'Ann' });
  await choose(field, 'Contacts', { id: 'c1', name: 'zoe' });
  // Neither of the two links leads to accounts, so this choice must leave the guests as they are.
  await choose(field, 'Accounts', { id: 'a1', name: 'Mill' });
  expect(getNames()).toEqual(['Ann', 'zoe']);
  field.$('[uid="c2"]').trigger('click');
  expect(getNames()).toEqual(['zoe']);
  // Arrays have to match in length, so this also shows that the removed c2 is not sent as an
  // addition.
  expect(field.model.toJSON({ fields: ['people'] })).toMatchObject({ contacts: { add: [{ id: 'c1' }] } });
});

test('adds new teams at the top and keeps their order when another team becomes primary', async () => {
  // The id is a number here and the text '5' in the choice below. Both mean the same team, so West
  // must not appear twice.
  const west = { id: 5, name: 'West', primary: true };
  const field = openField('edit', { name: 'teams', type: 'teamset' }, { teams: [west] });
  await choose(field, 'Teams', { id: '5', name: 'West' }, { id: '6', name: 'Ann', name_2: 'Lee' });
  const getTeams = () =>
    field
      .$('li')
      .get()
      .map((item) => item.textContent?.trim());
  expect(getTeams()).toEqual(['West', 'Ann Lee']);
  field.$('.primary-btn').last().trigger('click');
  expect(getTeams()).toEqual(['West', 'Ann Lee']);
  // The mark has moved to the other team, while the order checked above has stayed.
  expect(field.$('.primary-btn.active').attr('team-id')).toBe('6');
  field.$('.remove-btn').first().trigger('click');
  // West is removed after it has lost its primary mark, so the remaining team keeps the mark it
  // already has.
  expect(field.model.get('teams')).toEqual([{ id: '6', name: 'Ann', name_2: 'Lee', primary: true }]);
});

test('keeps tags in order and drops duplicates', async () => {
  const tags = [
    { id: 't2', name: 'VIP' },
    { id: 't1', name: 'Fair' },
  ];
  const field = openField('edit', { name: 'tag', type: 'tag' }, { tag: tags });
  // Differs from the existing VIP only in case, so it counts as the same tag and the existing
  // spelling stays.
  await choose(field, 'Tags', { name: 'vip', name_lower: 'vip' });
  await choose(field, 'Tags', { name: 'Big', name_lower: 'big' });
  // flat makes a list of the attribute whether it holds one tag or several.
  const getNames = () => [field.model.get('tag')].flat().map((tag) => membersOf(tag).name);
  expect(getNames()).toEqual(['Big', 'Fair', 'VIP']);
  // The index starts at 0, so this is Fair, the second of the three. The removal may take a
  // moment, hence the poll.
  field.$('.selectable-action-delete').eq(1).trigger('click');
  await expect.poll(getNames).toEqual(['Big', 'VIP']);
});

test('opens the records with a tag only while there is a connection', () => {
  const loadScreen = vi.spyOn(app.controller, 'loadScreen').mockReturnValue([]);
  vi.spyOn(app.componentRegistry, 'getViewClass').mockReturnValue(TarvoView as never);
  const field = openField('detail', { name: 'tag', type: 'tag' }, { tag: [{ id: 't1', name: 'VIP' }] });
  // The count covers both rounds: 0 after the tap without a connection, then 1. The field stays
  // the same, so the connection has to be checked at each tap.
  for (const [type, count] of [
    ['none', 0],
    ['wifi', 1],
  ] as const) {
    Object.assign(app, { network: { type } });
    field.$('.selectable-item').trigger('click');
    expect(loadScreen).toHaveBeenCalledTimes(count);
  }
});

test('adds more options to the selected ones, and offers only unselected ones', async () => {
  const options = { '': '', a: 'Art', b: 'Books', c: 'Cars' };
  // The selection arrives as one text with marks around the keys, but is a plain list once it has
  // been changed. Art and Books are selected and the blank option is left out, so Cars is all that
  // is offered.
  const field = openField('edit', { name: 'likes', type: 'multienum', options }, { likes: '^b^,^a^' });
  await choose(field, '', { value: 'c' });
  expect(getOffered('label')).toEqual(['Cars']);
  field.$('[item-id="b"] button').trigger('click');
  expect(field.model.get('likes')).toEqual(['a', 'c']);
});

test('only a form shows selected options that are no longer in the list, so that the user can remove them', () => {
  const field = { name: 'likes', type: 'multienum', options: { a: 'Art' } };
  // A reader sees just the options that still have a label; the form below also has an entry for
  // old, or it could never be removed.
  expect(openField('detail', field, { likes: ['old', 'a'] }).value).toBe('Art');
  const form = openField('edit', field, { likes: ['old', 'a'] });
  form.$('[item-id="old"] button').trigger('click');
  expect(form.model.get('likes')).toEqual(['a']);
});

test('loads options from the server once, for the first field that needs them', async () => {
  const likes = { name: 'likes', type: 'multienum' };
  const field = openField('edit', likes, { likes: ['a'] });
  expect(lastRequest().line).toBe('read Accounts/enum/likes');
  lastRequest().answer({ a: 'Art', b: 'Books' });
  await pause();
  await choose(field, '', { value: 'b' });
  expect(getOffered('label')).toEqual(['Books']);
  // A second field gets its labels from the options that are already loaded, which the single
  // request below confirms.
  expect(openField('detail', likes, { likes: ['a', 'b'] }).$el.text()).toContain('Art, Books');
  expect(requests).toHaveLength(1);
});

test('after a sync, shows the options of before until the server has sent the present ones', async () => {
  const likes = { name: 'likes', type: 'multienum' };
  const open = () => openField('detail', likes, { likes: ['a'] });
  open();
  lastRequest().answer({ a: 'Art' });
  await pause();
  // Functions, because lastRequest must be called after the field in the loop has sent its
  // request. The failure in the second round has to leave the options of the first.
  for (const [known, happen, shown] of [
    ['Art', () => lastRequest().answer({ a: 'Kunst' }), 'Kunst'],
    ['Kunst', () => lastRequest().fail(500), 'Kunst'],
  ] as const) {
    // Makes the options outdated without forgetting them: the field opened next still shows them,
    // but asks the server again.
    app.enumOptionsManager.clearCache();
    const field = open();
    expect(field.$el.text()).toContain(known);
    happen();
    await pause();
    expect(field.$el.text()).toContain(shown);
  }
  open();
  // One request at the start and one in each of the two rounds. Opening the field once more after
  // the failure sends no fourth.
  expect(requests).toHaveLength(3);
});
