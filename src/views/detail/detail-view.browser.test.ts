/*
 * Drives the record screen in a browser without a real server. Opening a screen or triggering an
 * event adds entries to the shared `requests` list, and the test itself answers or fails the
 * newest one through `lastRequest()`. The checks then compare the visible texts or the list of
 * requests. The order of steps matters: an answer goes to whichever request came last, so an extra
 * request in between would receive it instead.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../styles';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { lastRequest, requests } from '../../framework/records/test-app';
import type { FileFieldState } from '../record/record-view';
import { RecordCardView } from './record-card-view';
import { openLoadedRecord, openRecord, setUpDetail, toAnswers } from './test-detail';

const find = (selector: string) => document.querySelector(selector) as HTMLElement;
const getLines = () => requests.map(({ line }) => line);

/** The texts of the visible elements. */
function getTexts(selector: string): (string | undefined)[] {
  // `offsetParent` is null for an element inside a parent with `display: none`, so texts of hidden
  // tabs and hidden cards are left out.
  const shown = [...document.querySelectorAll<HTMLElement>(selector)].filter(
    (element) => element.offsetParent,
  );
  return shown.map(({ textContent }) => textContent?.replace(/\s+/g, ' ').trim());
}

/**
 * Matches a part of the tab's text. If no tab matches, nothing is clicked, and the test fails only
 * at its next check.
 */
function showTab(name: 'LBL_DETAILS' | 'LBL_DETAIL_RELATED'): void {
  const tabs = [...document.querySelectorAll<HTMLElement>('[role="tab"]')];
  tabs.find((tab) => tab.textContent?.includes(name))?.click();
}

beforeEach(setUpDetail);

test('shows the card and the fields of the record, and loads it only once', () => {
  const screen = openRecord();
  // No name is known yet, so the screen hides itself until the answer arrives or its short delay
  // has passed.
  expect(screen.el.checkVisibility()).toBe(false);
  lastRequest().answer({ name: 'Harbour Bakery', city: 'Porto', employees: 12, phone: '+351 21' });
  expect(getTexts('.bizcard__name, .bizcard__value')).toEqual(['Harbour Bakery', 'Porto', '12']);
  // The selector includes the loading placeholder, so this list also proves that the placeholder
  // is gone.
  expect(getTexts('.record-summary__loading, .field-detail')).toEqual(['phone +351 21', 'employees 12']);
  expect(getLines()).toEqual(['read Accounts/a1']);
  // `forceFetch` resets the load flag of the context, which is why the same record is read a
  // second time.
  screen.loadData({ forceFetch: true });
  expect(getLines()).toEqual(['read Accounts/a1', 'read Accounts/a1']);
});

// An offset of 1 for the calls means that more entries follow, and -1 that the list is complete.
test('appears with the first entries of a long list, and then loads the others', () => {
  const screen = openRecord();
  const answer = (ids: string[], calls: number) => {
    const records = ids.map((id) => ({ id, _module: 'Calls', _link: 'calls' }));
    lastRequest().answer({ name: 'Harbour Bakery', people: { records, next_offset: { calls } } });
    return screen.model?.getRecords('people')?.pluck('id');
  };
  expect(answer(['c1'], 1)).toEqual(['c1']);
  // Only the first load asks for partial lists. The follow-up lacks the option, so its own answer
  // can't start yet another follow-up.
  expect(requests.map(({ options }) => options?.needsWholeCollections)).toEqual([false, undefined]);
  // The connection is lost for a while.
  lastRequest().fail(0);
  // The failed follow-up left the list open, so the returning connection starts it again as the
  // third request.
  app.events.trigger('network:changed');
  expect(answer(['c1', 'c2'], -1)).toEqual(['c1', 'c2']);
  // The list is complete now, so this event must send nothing and the count stays at three.
  app.events.trigger('network:changed');
  expect(requests).toHaveLength(3);
});

/** Opens a record without a connection that is not on the device. */
function openMissingRecord() {
  const screen = openRecord();
  // This answer ends the running load. The error is then raised by hand on the model, as if the
  // device had reported it.
  lastRequest().answer({ name: 'Harbour Bakery' });
  const error = new HttpError({ xhr: { status: 404 }, params: {} });
  // `isNotStored` tells this error apart from a 404 of the server, which leads to a different
  // message.
  screen.model?.trigger('data:sync:error', 'read', {}, Object.assign(error, { isNotStored: true }));
  expect(getTexts('.covered-record .overlay-record__message')).toEqual(['ERR_MOBILE_RECORD_NOT_STORED']);
  return screen;
}

test('loads a record that is not on the device once the connection is back', () => {
  openMissingRecord();
  app.events.trigger('network:changed');
  expect(requests).toHaveLength(2);
  // A server error doesn't settle whether the record exists, so the next network event has to try
  // again.
  lastRequest().fail(500);
  app.events.trigger('network:changed');
  expect(requests).toHaveLength(3);
  lastRequest().answer({ name: 'Harbour Bakery' });
  expect(document.querySelector('.covered-record')).toBeNull();
  // The record has arrived, so a further network event finds nothing left to load.
  app.events.trigger('network:changed');
  expect(requests).toHaveLength(3);
});

test('says that a record does not exist as soon as the server can tell', () => {
  const screen = openMissingRecord();
  app.events.trigger('network:changed');
  lastRequest().fail(404, { error: 'not_found' });
  expect(getTexts('.covered-record .overlay-record__message')).toEqual(['LBL_RECORD_NOT_FOUND']);
  // Even after the server has denied the record, a forced load that succeeds takes the cover away.
  screen.loadData({ forceFetch: true });
  lastRequest().answer({ name: 'Harbour Bakery' });
  expect(document.querySelector('.covered-record')).toBeNull();
});

test('does not ask for the other entries when the record could not be loaded', () => {
  const { model } = openRecord();
  // A list has shown the first entries.
  model?.set({ people: { records: [], next_offset: { calls: 1 } } }, { method: 'read' });
  // The offset above would call for a follow-up, but that is only prepared on the model's `sync`
  // event, which a failed read doesn't trigger.
  lastRequest().fail(500);
  expect(requests).toHaveLength(1);
});

test('shows placeholders for the card and the fields while the record loads', async () => {
  app.customizationApi.registerRecordAction({ name: 'call', types: ['toolbar'] });
  openRecord();
  // Polls because the hidden screen appears only after its delay of 150 milliseconds.
  await expect.poll(() => getTexts('.record-summary__loading')).toEqual(['LBL_LOADING']);
  expect(getTexts('.bizcard__head')).toEqual(['']);
  // Remembers where the tabs start, to prove below that they don't jump when the card is filled.
  const { top } = find('.view__detail-tabs').getBoundingClientRect();
  // A record can lack a name and all other values.
  lastRequest().answer({});
  // With neither a name nor another title, the card falls back to the module.
  expect(getTexts('.bizcard__name')).toEqual(['Accounts']);
  expect(find('.view__detail-tabs').getBoundingClientRect().top).toBe(top);
});

test('calls a record without a name by the title that it has in lists', () => {
  const meta = app.contextMetaManager.getContextMeta('list', 'Accounts');
  Object.assign(meta ?? {}, { listItemTitleField: { name: 'employees', type: 'int' } });
  openRecord();
  lastRequest().answer({ employees: 12 });
  expect(getTexts('.bizcard__name')).toEqual(['12']);
});

test('shows values from the list at once, and keeps them when the server sends the same', () => {
  // A name known from the list skips the hiding, so the card is visible before any answer.
  openRecord({ name: 'Harbour Bakery' });
  expect(getTexts('.bizcard__name')).toEqual(['Harbour Bakery']);
  const title = find('.box_detail__title');
  lastRequest().answer({ name: 'Harbour Bakery', phone: '+351 21' });
  // The old element is still in the document, so the card wasn't rendered anew for an unchanged
  // name.
  expect(title.isConnected).toBe(true);
});

test('keeps the placeholders of the fields when the record changes while it is loading', () => {
  const { model } = openRecord();
  model?.save({ city: 'Faro' }, { fields: ['city'] });
  // The newest request is the save, so this answers only the save. The read of the record is still
  // open, and the fields must go on waiting.
  lastRequest().answer({ city: 'Faro' });
  expect(getTexts('.record-summary__loading, .field-detail')).toEqual(['LBL_LOADING']);
});

test('opens the edit screen on a tap on the name, if the user may change the record', () => {
  openLoadedRecord();
  find('.box_detail__title > button').click();
  expect(app.controller.navigate).toHaveBeenCalledWith('Accounts/a1/edit', { data: undefined });
  // The configuration is shared between tests, so the `pop` at the end has to undo this.
  app.config.modules.nonEditableModules.push('Accounts');
  openLoadedRecord();
  // Without a button inside, the click lands on the title itself and must not navigate: the count
  // stays at one.
  find('.box_detail__title').click();
  expect(find('.box_detail__title > button')).toBeNull();
  expect(app.controller.navigate).toHaveBeenCalledTimes(1);
  app.config.modules.nonEditableModules.pop();
});

test('updates the buttons when the record changes', async () => {
  const handler = vi.fn();
  // Returns the phone number itself, so an empty one disables the action.
  const isEnabled = (_card: unknown, record: TarvoBean) => record.get('phone');
  app.customizationApi.registerRecordAction({
    name: 'call',
    types: ['toolbar'],
    stateHandlers: { isEnabled },
    handler,
  });
  openLoadedRecord({ phone: '' });
  // The only action is disabled, so the bar takes up no space. The second action registered below
  // makes it appear, with the disabled button in it.
  expect(find('.box__record-actions').offsetHeight).toBe(0);
  app.customizationApi.registerRecordAction({ name: 'text', types: ['toolbar'] });
  const { model, viewRefs } = openLoadedRecord({ phone: '' });
  find('[action="call"]').click();
  expect(handler).not.toHaveBeenCalled();
  // Changing the model alone has to enable the button, without another load.
  model?.set('phone', '+351 22');
  find('[action="call"]').click();
  expect(handler).toHaveBeenCalledWith(viewRefs.detail, model, expect.anything());
  // Two buttons share the card's width: `fitActionButtons(2, 375)` rounds 187.5 to 188.
  await expect.poll(() => find('[action="call"]').offsetWidth).toBe(188);
});

test('marks an escalated record until the escalation ends', () => {
  const { model } = openLoadedRecord({ is_escalated: true });
  const getMarks = () => [
    getTexts('.badge-escalated'),
    document.querySelectorAll('.record-escalated').length,
  ];
  expect(getMarks()).toEqual([['LBL_IS_ESCALATED'], 1]);
  // The text '0' is truthy in JavaScript, so this fails if the flag is checked without `isOn`.
  model?.set('is_escalated', '0');
  expect(getMarks()).toEqual([[], 0]);
});

test('covers a deleted record, and offers to reload one that could not be loaded', () => {
  openRecord();
  lastRequest().fail(404, { error: 'not_found' });
  expect(getTexts('.record-screen > .box__overlay-record')).toEqual(['LBL_RECORD_NOT_FOUND']);
  openRecord();
  lastRequest().fail(500);
  // Asks for both kinds of message at once: a 500 shows an error with a retry button in the
  // fields, and no cover.
  expect(getTexts('.record-summary__error h2, .box__overlay-record')).toEqual([
    'ERR_MOBILE_RECORD_NOT_LOADED',
  ]);
  find('.record-summary__retry').click();
  lastRequest().answer({ name: 'Harbour Bakery', employees: 12 });
  expect(getTexts('.record-summary__error h2, .field-detail--int')).toEqual(['employees 12']);
});

test('follows changes of the record on the device', () => {
  const { model } = openLoadedRecord();
  const change = { module: 'Accounts', id: 'a1' };
  // Reports an update on the device and tells whether the read that follows stays away from the
  // server.
  const readsOnlyDevice = () => {
    app.events.trigger('offline:data:updated', { ...change, action: 'update' });
    return lastRequest().params?.skipServerSync;
  };
  model?.set('date_modified', '2026-12-01T08:00:00Z');
  expect(readsOnlyDevice()).toBe(true);
  // It couldn't be loaded, so perhaps only the server has it.
  model?.unset('date_modified');
  expect(readsOnlyDevice()).toBeFalsy();
  app.events.trigger('offline:data:updated', { ...change, action: 'delete', status: 404 });
  expect(getTexts('.box__overlay-record')).toEqual(['LBL_RECORD_NOT_FOUND']);
});

test('saves a new picture at once and blocks the screen meanwhile', () => {
  const { model, viewRefs } = openLoadedRecord();
  // Calls the card's handler directly instead of picking a file. The `instanceof` check narrows
  // the type; for another view, nothing would be reported.
  const report = (state: FileFieldState, data?: unknown) =>
    viewRefs.detail instanceof RecordCardView &&
    viewRefs.detail._onFileFieldChange({ name: 'logo' }, data, state);
  const getAlerts = () => vi.mocked(app.alert.show).mock.calls.map(([key]) => key);
  report('preparing');
  expect(app.overlayManager.isActiveGlobal()).toBe(true);
  report('prepared', { fileData: new File([''], 'new.png') });
  expect(lastRequest().line).toBe('create Accounts/a1/file/logo');
  lastRequest().answer({ logo: { name: 'stored.png' } });
  // The model takes the name that the server stored, not that of the chosen file, and the screen
  // is released.
  expect([model?.get('logo'), app.overlayManager.isActiveGlobal()]).toEqual(['stored.png', false]);
  report('preparing');
  // A failure before any upload must release the screen as well.
  report('error', 'Not a picture');
  expect(app.overlayManager.isActiveGlobal()).toBe(false);
  expect(getAlerts()).toEqual(['upload_mask', 'file_upload_success', 'upload_mask', 'file_upload_error']);
});

test('shows the numbers of related records, loaded in one request', () => {
  openLoadedRecord();
  showTab('LBL_DETAIL_RELATED');
  expect(getTexts('.related-item__link')).toEqual(['Contacts', 'Calls']);
  // A single bulk request carries one read per link, and fetches only ids because just the count
  // is shown.
  expect(lastRequest().body).toMatchObject({
    requests: [
      { method: 'GET', url: 'Accounts/a1/link/contacts?fields=id&max_num=10' },
      { method: 'GET', url: 'Accounts/a1/link/calls?fields=id&max_num=10' },
    ],
  });
  lastRequest().answer(toAnswers(3, 0));
  // A count of 0 is shown as a number, while a missing count leaves the title alone.
  expect(getTexts('.related-item__link')).toEqual(['Contacts (3)', 'Calls (0)']);
  expect(find('.related-item__link').getAttribute('href')).toBe('#Accounts/a1/link/contacts');
  expect(find('.related-item__create').getAttribute('href')).toBe('#Accounts/a1/link/contacts/create');
});

test('remembers the order that the user gives the related records', async () => {
  openLoadedRecord();
  showTab('LBL_DETAIL_RELATED');
  lastRequest().answer(toAnswers(1, 1));
  // The key press goes to the focused element, so the grip needs the focus first.
  find('.related-item:last-child > .grip').focus();
  await userEvent.keyboard('{ArrowUp}');
  expect(getTexts('.related-item__title')).toEqual(['Calls', 'Contacts']);
  // Opens a new screen, so the order has to come from somewhere other than the first screen's
  // elements.
  openLoadedRecord();
  showTab('LBL_DETAIL_RELATED');
  expect(getTexts('.related-item__title')).toEqual(['Calls', 'Contacts']);
});

test('reloads only the numbers after a save elsewhere: at once, or when they are shown', async () => {
  const screen = openLoadedRecord();
  // The fields are on show, so the related records are only marked as not loaded, and nothing is
  // sent until their tab opens.
  await screen.loadData({ partialLoad: true });
  expect(getLines()).toEqual(['read Accounts/a1']);
  showTab('LBL_DETAIL_RELATED');
  expect(getLines()).toEqual(['read Accounts/a1', 'create bulk']);
  lastRequest().answer(toAnswers(1, 1));
  // Now the tab is on show and reloads at once. The call resolves although the request is still
  // unanswered.
  await screen.loadData({ partialLoad: true });
  expect(getLines()).toEqual(['read Accounts/a1', 'create bulk', 'create bulk']);
});

test('loads the record again if the numbers tell that it is gone', () => {
  openLoadedRecord();
  showTab('LBL_DETAIL_RELATED');
  // Each part of the bulk answer reports a 404, which leads to another read of the record itself.
  lastRequest().answer([{ status: 404 }, { status: 404 }]);
  expect(getLines()).toEqual(['read Accounts/a1', 'create bulk', 'read Accounts/a1']);
});

test('reloads the numbers, and hides them while there is no connection', async () => {
  const screen = openLoadedRecord();
  showTab('LBL_DETAIL_RELATED');
  lastRequest().answer(toAnswers(0, 0));
  screen.loadData({ partialLoad: true });
  lastRequest().answer(toAnswers(0, 1));
  expect(getTexts('.related-item__link')).toEqual(['Contacts (0)', 'Calls (1)']);
  // Offline, the old numbers could be outdated, so the titles lose them.
  Object.assign(app.network, { type: 'none' });
  screen.loadData({ partialLoad: true });
  expect(getTexts('.related-item__link')).toEqual(['Contacts', 'Calls']);
  Object.assign(app.network, { type: 'wifi' });
  app.events.trigger('network:changed');
  // The retry fails too, so the numbers are still due when the tab is shown again.
  lastRequest().fail(0);
  // The user returns from another screen.
  screen.tabs?.currentView?.onAfterShow();
  lastRequest().answer(toAnswers(2, 1));
  expect(getTexts('.related-item__link')).toEqual(['Contacts (2)', 'Calls (1)']);
  // All numbers are present, so another network event must not add a request.
  const count = requests.length;
  app.events.trigger('network:changed');
  expect(requests).toHaveLength(count);
});

test('ignores numbers that arrive after the user has left, and reloads them when the user returns', async () => {
  const screen = openLoadedRecord();
  showTab('LBL_DETAIL_RELATED');
  const late = lastRequest();
  showTab('LBL_DETAILS');
  expect(late.aborted).toBe(true);
  showTab('LBL_DETAIL_RELATED');
  const second = lastRequest();
  // Returning sends a new request instead of waiting for the aborted one.
  expect(second).not.toBe(late);
  screen.dispose();
  expect([second.aborted, document.body.textContent]).toEqual([true, '']);
});

test('leaves nothing behind when the screen closes while the record is loading', () => {
  const screen = openRecord();
  screen.dispose();
  // The answer comes after the screen is disposed and must not cause a logged error.
  lastRequest().answer({ name: 'Harbour Bakery' });
  expect(app.logger.error).not.toHaveBeenCalled();
});
