/*
 * Opens the screen of one waiting change in the running app, while the log, the undoing and the
 * dialogs are mocks. A test chooses the row that `log.read` returns, opens the route, waits for
 * the button as the sign that the row is drawn, and then clicks or triggers the events that
 * synchronization would send. The view reads the log again after an error event, so a test that
 * expects new content must change the mocked row first.
 */
import { mapValues } from 'lodash-es';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { OfflineMode } from '../../offline/offline-mode';
import type { FieldChanges, LogRow } from '../../offline/sql/log-row';
import { startScreens } from '../../test-screens';

const log = {
  read: vi.fn(),
  isTxRollbackAvailable: () => true,
  deleteTransaction: vi.fn(),
  tryAgain: vi.fn(),
};
const undo = vi.fn();
const askAgain = vi.fn();
/**
 * The mock reads this variable at each call, so a test can start and stop synchronization while
 * the screen is open.
 */
let isSyncing: boolean;

beforeEach(() => {
  startScreens();
  isSyncing = false;
  // Resetting also forgets earlier calls, which matters to the tests that count them or compare
  // the whole list.
  for (const call of [log.read, log.deleteTransaction]) call.mockReset().mockResolvedValue(undefined);
  undo.mockReset().mockResolvedValue(true);
  const push = { questions: { askAgain }, undo };
  const layers = { storage: { log }, syncManager: { isSyncing: () => isSyncing }, push };
  app.augment('offline', Object.assign(new OfflineMode(), { layers }));
  app.offlineEnabled = true;
  app.dialogs.showConfirm = vi.fn(async () => true);
  app.dialogs.showAlert = vi.fn();
  // With going back replaced, the screen stays in place and its button can still be examined
  // afterwards.
  app.controller.goBack = vi.fn();
});

/**
 * The uid equals the id in the route and in the events. The view ignores deletions and errors that
 * carry another uid.
 */
const updated = {
  _tx_uid: 't1',
  _tx_action: 2,
  _tx_bean_id: 'o1',
  _tx_bean_module: 'Opportunities',
  _tx_error_count: 0,
  bean: { id: 'o1', name: 'Oven line' },
};

/** Without a row the change doesn't exist. */
async function open(row?: Partial<LogRow> & { bean?: object }): Promise<void> {
  log.read.mockResolvedValue(row && { ...updated, ...row });
  app.controller.navigate('Offline/TxLog/t1');
  // This only shows that reading has begun. The row is drawn later, so tests wait for the button
  // before they look at the page.
  await expect.poll(() => log.read).toHaveBeenCalled();
}

/**
 * The first three fields don't belong to the compared changes. Label, old value and new value are
 * joined by spaces: "Name:", "Oven" and "Oven line" give "Name: Oven Oven line".
 */
const readFields = () =>
  [...document.querySelectorAll('.field-detail')]
    .slice(3)
    .map((field) =>
      [...field.querySelectorAll('dt, del, ins')].map((part) => part.textContent?.trim()).join(' '),
    );
const findButton = async () => {
  // The label depends on the row: "Delete" once the server has answered with a refusal, otherwise
  // "Undo".
  const button = page.getByRole('button', { name: /Undo|Delete/ });
  await expect.element(button).toBeVisible();
  return button.element() as HTMLElement;
};

// Fields that only support others are not listed: the currency has no line of its own, but turns 5
// into €5.00 and 7 into £7.00. A `before` of null leaves out the old value, whereas 0 is a value
// and stays.
test.each<[what: string, fields: FieldChanges, shown: string[]]>([
  [
    'the old and the new value, without technical fields',
    { name: { before: 'Oven', after: 'Oven line' }, assigned_user_id: { before: 'a', after: 'b' } },
    ['Name: Oven Oven line'],
  ],
  ['a number that was 0', { probability: { before: 0, after: 40 } }, ['Probability (%): 0 40']],
  [
    'amounts in the currency they had then',
    { amount: { before: 5, after: 7 }, currency_id: { before: '-99', after: 'gbp' } },
    ['Amount: €5.00 £7.00'],
  ],
  [
    'a total that only the server can calculate',
    { amount: { before: 5, after: null, isLeftToServer: true } },
    ['Amount: €5.00 (not calculated yet)'],
  ],
  ['markup as text', { name: { before: null, after: '<b>bold</b>' } }, ['Name: <b>bold</b>']],
])('a change shows %s', async (_what, _tx_updated_fields, shown) => {
  await open({ _tx_action: 2, _tx_updated_fields });
  await findButton();
  expect(readFields()).toEqual(shown);
});

test('the change of a line item shows what the quote shows of it, with a discount in percent', async () => {
  const _tx_updated_fields = {
    quantity: { before: 25, after: 9 },
    discount_amount: { before: 5, after: 10 },
    deal_calc: { before: 1, after: 2 },
  };
  // The kind of discount hasn't changed, so it is taken from the record and not from the changes.
  // With it, 5 is shown as 5.00%. The changed `deal_calc` gets no line.
  const bean = { id: 'p1', name: 'Oven', discount_select: 1 };
  await open({ _tx_bean_module: 'Products', _tx_updated_fields, bean });
  await findButton();
  expect(readFields()).toEqual(['Quantity: 25.00 9.00', 'Discount: 5.00% 10.00%']);
});

// Rights can come from the user's settings for the module or from the record itself. Each case
// denies the field in one place only, so neither can hide a failure of the other.
test.each([
  ['in the module', { Opportunities: { fields: { name: { read: 'no' } } } }, undefined],
  ['of the record', {}, { fields: { name: { read: 'no' } } }],
])('a field that the user may no longer see, by the rights %s, shows no value', async (_whose, acl, _acl) => {
  app.user.set({ acl });
  const _tx_updated_fields = {
    name: { before: 'Secret', after: 'Oven line' },
    probability: { before: 20, after: 40 },
  };
  await open({ _tx_action: 2, _tx_updated_fields, bean: { ...updated.bean, _acl } });
  await findButton();
  expect(readFields()).toEqual(['Name: No access', 'Probability (%): 20 40']);
});

test('a change in a module that the user has lost still shows what they entered', async () => {
  app.user.set({ acl: { Ovens: { access: 'no' } } });
  const _tx_updated_fields = {
    heat: { before: 'low', after: 'high' },
    tag: { before: null, after: [{ id: 't1', name: 'Steel' }, { name: 'Gas' }] },
  };
  await open({ _tx_bean_module: 'Ovens', _tx_updated_fields });
  await findButton();
  expect(readFields()).toEqual(['heat: low high', 'tag: Steel, Gas']);
});

test('a text whose field was removed is shown when the server has refused it, and can be copied', async () => {
  const _tx_updated_fields = {
    name: { before: 'Oven', after: 'Ovens' },
    heat: { before: null, after: 'high' },
  };
  // `heat` has no label and appears under its own name. The refusal matters here, since the user
  // may need to copy the text before deleting the change.
  await open({ _tx_error: '410', _tx_error_count: 1, _tx_updated_fields });
  await findButton();
  expect(readFields()).toEqual(['Name: Oven Ovens', 'heat: high']);
  // The first match is the new value of the name, so the selected text must be "Ovens".
  const value = document.querySelector('.field-detail__value ins:last-child') as HTMLElement;
  getSelection()?.selectAllChildren(value);
  expect([getComputedStyle(value).userSelect, String(getSelection())]).toEqual(['text', 'Ovens']);
});

test.each([0, 1])(
  'names the record that an activity is about once, refused or not (%s)',
  async (_tx_error_count) => {
    const account = { id: 'a1', name: 'Bakery', type: 'Accounts' };
    const entered = { parent_type: 'Accounts', parent_id: 'a1', parent_name: 'Bakery', parent: account };
    // Each entered value becomes a change from null, such as `parent_id` from null to "a1". Four
    // changed fields must still give one line.
    const _tx_updated_fields = mapValues(entered, (after) => ({ before: null, after }));
    await open({ _tx_bean_module: 'Tasks', _tx_error: '500', _tx_error_count, _tx_updated_fields });
    await findButton();
    expect(readFields()).toEqual(['About: Bakery']);
  },
);

test('undoes a change after the user confirms, and never says that it has been sent', async () => {
  const txOptions = { txId: 't1' };
  // The deletion is announced while the undoing is still running. The view must take it as its own
  // doing, or the button would say that the change has been sent.
  undo.mockImplementation(async () => app.events.trigger('offline:tx:delete', { txOptions }));
  await open({});
  const button = await findButton();
  expect(button.textContent).toBe('Undo');
  button.click();
  await expect.poll(() => app.controller.goBack).toHaveBeenCalled();
  expect(undo).toHaveBeenCalledWith('t1');
  expect(button.textContent).toBe('Undo');
});

test('leaves the user where they have gone while the change was undone', async () => {
  // The user reaches the list before the undoing ends. Going back then would take them away from
  // the screen they chose.
  undo.mockImplementation(async () => {
    app.controller.navigate('Offline');
    await expect.poll(() => location.hash).toBe('#Offline');
  });
  const clean = vi.spyOn(app.controller, 'clean');
  await open({});
  (await findButton()).click();
  // Waiting for the cleaning proves that the view has finished. Without it, the check below could
  // pass simply because it came too early.
  await expect.poll(() => clean.mock.calls).toContainEqual([{ keepsDashboards: true }]);
  expect(app.controller.goBack).not.toHaveBeenCalled();
});

test("shows why a change was rejected, and deletes it immediately, even if it can't be undone", async () => {
  // Undoing would fail, so the test can succeed only if the view deletes the row from the log
  // instead.
  undo.mockRejectedValue(new Error('no such record'));
  await open({ _tx_error: '403', _tx_error_count: 1 });
  const button = await findButton();
  expect(document.querySelector('.tx-log__refusal')?.textContent).toContain('Access not authorized');
  expect(button.textContent).toBe('Delete');
  button.click();
  await expect.poll(() => app.controller.goBack).toHaveBeenCalled();
  expect([log.deleteTransaction.mock.calls, vi.mocked(app.dialogs.showConfirm).mock.calls]).toEqual([
    [['t1']],
    [],
  ]);
});

test('a refused change can be sent again, and shows how that went', async () => {
  const refused = { _tx_error: '403', _tx_error_count: 1 };
  await open(refused);
  await findButton();
  const sendAgain = page.getByRole('button', { name: 'Send again' });
  // The row loses its error only when it is sent again, so the first drawing still has the refusal
  // and the button.
  log.tryAgain.mockImplementation(async () => log.read.mockResolvedValue(updated));
  (sendAgain.element() as HTMLElement).click();
  await expect.poll(() => document.querySelector('.tx-log__refusal')).toBeNull();
  expect(log.tryAgain).toHaveBeenCalledWith({ module: 'Opportunities', id: 'o1' });
  await expect.element(sendAgain).not.toBeInTheDocument();

  const tx = { ...updated, ...refused } as unknown as LogRow;
  // The event's row serves to recognize the change. What the screen shows comes from reading the
  // log again, so the log must have the refusal before the event.
  log.read.mockResolvedValue(tx);
  app.events.trigger('offline:tx:error', { tx, errorCode: 403 });
  await expect.element(sendAgain).toBeVisible();
});

test('offers to correct a rejected new record, and deletes it only after the user confirms', async () => {
  await open({ _tx_action: 1, _tx_error: '422', _tx_error_count: 1 });
  const button = await findButton();
  const link = page.getByRole('link', { name: 'Show record' }).element();
  expect(link.getAttribute('href')).toBe('#Opportunities/o1');
  // Only the first answer is no. The second click gets the yes from the setup, and works because
  // declining leaves the change open to another attempt.
  const showConfirm = vi.mocked(app.dialogs.showConfirm).mockResolvedValueOnce(false);
  button.click();
  await expect.poll(() => showConfirm).toHaveBeenCalledOnce();
  expect(undo).not.toHaveBeenCalled();
  button.click();
  await expect.poll(() => undo).toHaveBeenCalledWith('t1');
});

test('asks again about a conflict once it is opened, and goes back when the user drops the change', async () => {
  const tx = { ...updated, _tx_error: '409', _tx_error_count: 1 } as unknown as LogRow;
  await open(tx);
  await findButton();
  // The server reports the conflict again, and the user closes the question.
  app.events.trigger('offline:tx:error', { tx, errorCode: 409 });
  await expect.poll(() => log.read).toHaveBeenCalledTimes(2);
  // The log was read twice but the question asked once. Asking belongs to loading the screen, not
  // to each reading, so a conflict reported again doesn't reopen a question that the user has
  // closed.
  expect(askAgain.mock.calls).toEqual([['o1']]);
  // The record has to be present, even if empty: the view goes back only when the event brings one
  // for the same id.
  app.events.trigger('offline:data:updated', { module: 'Opportunities', id: 'o1', record: {} });
  expect(app.controller.goBack).toHaveBeenCalled();
});

test('shows when a change is rejected while its screen is open', async () => {
  await open({});
  await findButton();
  const tx = { ...updated, _tx_error: '403', _tx_error_count: 1 } as unknown as LogRow;
  log.read.mockResolvedValue(tx);
  app.events.trigger('offline:tx:error', { tx, errorCode: 403 });
  await expect.element(page.getByText('Access not authorized')).toBeVisible();
});

test("a change can't be undone while it is being sent, or afterwards", async () => {
  await open({});
  const button = await findButton();
  // During synchronization a click must end in an alert. The view stays usable, so the later
  // deletion event finds no undoing in progress and is shown as sent.
  isSyncing = true;
  button.click();
  expect(app.dialogs.showAlert).toHaveBeenCalled();
  isSyncing = false;
  app.events.trigger('offline:tx:delete', { txOptions: { txId: 't1' } });
  await expect
    .poll(() => button.textContent)
    .toBe("This change has already been sent and can't be undone here.");
  button.click();
  // Covers both clicks, the one during synchronization and the one on the disabled button.
  expect(undo).not.toHaveBeenCalled();
});

test('goes back when the change no longer exists', async () => {
  // An empty answer from the log makes the view leave without drawing a change.
  await open(undefined);
  await expect.poll(() => app.controller.goBack).toHaveBeenCalled();
});
