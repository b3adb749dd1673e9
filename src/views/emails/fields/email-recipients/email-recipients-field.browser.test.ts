/*
 * Drives the recipient and sender fields of an e-mail form in a browser, against a fake network
 * that the tests answer by hand. Before each test the screens start anew and a fresh form opens,
 * so the shared network variable belongs to the running test. The tests type, press keys or tap,
 * answer a request that they pick by a part of its URL, and then check the model or the page.
 * Typing is debounced and answers arrive later, so checks that depend on an answer have to poll.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import type { FakeNetwork } from '../../../../framework/api/test-network';
import { app } from '../../../../framework/app';
import { Context } from '../../../../framework/records/context';
import { MixedBeanCollection } from '../../../../framework/records/mixed-bean-collection';
import { startScreens } from '../../../../test-screens';
import { enterArea } from '../../../../ui/areas/area-loader';
import { EditView } from '../../../../views/edit/edit-view';
import emails from '../..';
import { fitNames } from './fit-names';

let network: FakeNetwork;

/** A form with the recipients and the sender of an e-mail. */
class MailForm extends EditView {
  override getDisplayFields() {
    return [
      { name: 'to_collection', type: 'email-recipients', label: 'To' },
      { name: 'from_collection', type: 'email-sender', label: 'From' },
    ];
  }
}

function openForm(): void {
  enterArea(emails);
  const context = new Context({ module: 'Emails', create: true }).prepare();
  app.controller.loadScreen({ view: MailForm, context, module: 'Emails' });
}

/**
 * The id also serves as email_address_id, by which the field recognizes known recipients. Two
 * calls with the same id therefore stand for the same recipient, whatever the names are.
 */
const person = (id: string, name: string) => ({
  _module: 'Contacts',
  id,
  name,
  full_name: name,
  email: [{ email_address: `${id}@example.com`, email_address_id: id, primary_address: true }],
});

/**
 * Reads the model instead of the page, so the result doesn't depend on whether the field shows its
 * summary or its input. Without a form or a collection, the list is empty.
 */
function getNames(field = 'to_collection'): unknown[] {
  const value = app.controller.layoutManager.getRecordLayout()?.getMainView()?.model?.get(field);
  return value instanceof MixedBeanCollection ? value.map((each) => each.get('parent_name')) : [];
}

beforeEach(() => {
  network = startScreens();
  openForm();
});

test('adds the first match for the current text on Enter, and no recipient twice', async () => {
  await page
    .getByText(/Type a contact name/)
    .first()
    .click();
  const input = page.getByRole('combobox', { name: 'To' });
  await userEvent.type(input, 'sm');
  // Waits until the debounced search for "sm" is really under way. Otherwise there would be no
  // outdated answer to test.
  const early = await network.next('q=sm');
  // Enter doesn't wait for the debounce: it searches for "smith" at once, which aborts the request
  // for "sm".
  await userEvent.type(input, 'ith{Enter}');
  // This answer comes too late. Ann Small matches "sm" but must not end up among the recipients of
  // "smith".
  await early.answer({ records: [person('1', 'Ann Small')] });
  await network.answer('q=smith', { records: [person('2', 'John Smith'), person('3', 'Jo Smith')] });
  await expect.poll(getNames).toEqual(['John Smith']);
  await userEvent.type(input, 'john{Enter}');
  await network.answer('q=john', { records: [person('2', 'John Smith')] });
  // The field clears the input and adds the recipients in one go, so an empty input means that the
  // list is final. Checking only the names could pass before the answer has been handled.
  await expect.element(input).toHaveValue('');
  expect(getNames()).toEqual(['John Smith']);
});

test('tells what it has found, and the arrow keys choose from it', async () => {
  await page
    .getByText(/Type a contact name/)
    .first()
    .click();
  const input = page.getByRole('combobox', { name: 'To' });
  await userEvent.type(input, 'jo');
  const people = ['Jo Small', 'Jo Smith', 'John Smith'].map((name, index) => person(String(index), name));
  await network.answer('q=jo', { records: people });
  await expect
    .element(page.getByRole('status').getByText('Jo Small, Jo Smith, John Smith'))
    .toBeInTheDocument();
  await expect.element(input).toHaveAttribute('aria-expanded', 'true');
  // The mark has to end on the second match, because Enter without a mark would add the first one
  // and the test couldn't tell the difference.
  await userEvent.keyboard('{ArrowUp}{ArrowDown}{ArrowDown}');
  const marked = page.getByRole('listbox').getByRole('option', { selected: true });
  await expect.element(marked).toHaveAccessibleName(/Jo Smith/);
  // The focus stays in the input, so this attribute is what links it to the marked option for
  // screen readers.
  expect(input.element().getAttribute('aria-activedescendant')).toBe(marked.element().id);
  await userEvent.keyboard('{Enter}');
  await expect.poll(getNames).toEqual(['Jo Smith']);
  await expect.element(input).toHaveFocus();
  await expect.element(input).toHaveAttribute('aria-expanded', 'false');
});

test('adds nobody on an Enter that only accepts a composed word', async () => {
  await page
    .getByText(/Type a contact name/)
    .first()
    .click();
  const input = page.getByRole('combobox', { name: 'To' });
  // Commands of the DevTools protocol make the browser compose a word as an input method does, so
  // the next Enter arrives during the composition.
  await cdp().send('Input.imeSetComposition', { text: 'smith', selectionStart: 5, selectionEnd: 5 });
  await cdp().send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter' });
  await cdp().send('Input.insertText', { text: 'smith' });
  // An iPhone ends the word before it reports the key.
  const late = new KeyboardEvent('keydown', { key: 'Enter', keyCode: 229, bubbles: true });
  // Key code 229 stands for a key that the input method handles. Here the composition is already
  // over, so only this code tells the Enter from an ordinary one.
  input.element().dispatchEvent(late);
  await network.answer('q=smith', { records: [person('1', 'John Smith')] });
  await expect.element(page.getByRole('option', { name: 'John Smith' })).toBeVisible();
  // Adding a recipient would have cleared the input, so the remaining text shows that neither
  // Enter has added anybody.
  await expect.element(input).toHaveValue('smith');
  // An ordinary Enter adds the match without a second answer, because the entry keeps the answer
  // for an unchanged text.
  await userEvent.keyboard('{Enter}');
  await expect.poll(getNames).toEqual(['John Smith']);
});

test('adds no half-typed address when the user looks into another app', async () => {
  await page
    .getByText(/Type a contact name/)
    .first()
    .click();
  const input = page.getByRole('combobox', { name: 'To' });
  await userEvent.type(input, 'ann@mill.co');
  // The browser reports this when its window loses the focus.
  input.element().dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
  // The event above left the input as the active element, so the field ignored it. Tab really
  // moves the focus and enters the address. The "m" has to follow within the search delay of 600
  // ms, since a search for a complete address registers it too.
  await userEvent.keyboard('m{Tab}');
  await network.next('EmailAddresses');
  const registered = network.sent.filter(({ url }) => url.includes('EmailAddresses'));
  expect(registered.map(({ body }) => body)).toEqual([expect.stringContaining('ann@mill.com')]);
});

test('tells people of the same name apart by the address that gets the mail, and shows who has opted out', async () => {
  const people = ['1', '2', '3'].map((id) => {
    const [entry] = person(id, 'Jo Smith').email;
    return { ...person(id, 'Jo Smith'), email: [{ ...entry, opt_out: id === '1' ? '0' : '1' }] };
  });
  // The second person's main address has opted out, so the mail goes to this other one, and the
  // address book has to show it.
  people[1]?.email.push({
    email_address: 'new@example.com',
    email_address_id: '4',
    primary_address: false,
    opt_out: '0',
  });
  const mail = app.controller.layoutManager.getRecordLayout()?.getMainView()?.model;
  // All three people have the same name, so only the addresses tell who was added.
  const getAddresses = () => mail?.getRecords('to_collection')?.map((each) => each.get('email_address'));
  await page
    .getByText(/Type a contact name/)
    .first()
    .click();
  await userEvent.type(page.getByRole('combobox', { name: 'To' }), 'jo');
  await network.answer('q=jo', { records: people });
  await page.getByText('Opt-out · 3@example.com').click();
  await expect.poll(getAddresses).toEqual(['3@example.com']);
  await page.getByRole('button', { name: 'Address Book' }).first().click();
  await network.answer('module_list', { records: people, next_offset: -1 });
  await page.getByText('new@example.com').click();
  await page.getByRole('button', { name: 'Done' }).click();
  await expect.poll(getAddresses).toEqual(['3@example.com', 'new@example.com']);
});

test('never offers people who were found for another text, and searches again after an outage', async () => {
  await page
    .getByText(/Type a contact name/)
    .first()
    .click();
  const input = page.getByRole('combobox', { name: 'To' });
  await userEvent.type(input, 'ter');
  await network.answer('q=ter', { records: [person('1', 'Teresa Lopes')] });
  const teresa = page.getByRole('option', { name: 'Teresa Lopes' });
  await expect.element(teresa).toBeVisible();
  // The old match has to disappear as soon as the text differs, before the debounced search for
  // "cat" starts.
  await userEvent.fill(input, 'cat');
  await expect.element(teresa).not.toBeInTheDocument();
  const lost = await network.next('q=cat');
  // Forgets the requests so far, so that the one answered below is a new request and not the
  // failed one.
  network.sent.length = 0;
  await lost.fail('error');
  // The field searches again only while its input has the focus. The failure has also made it
  // forget the text, or it would skip "cat" as already searched.
  app.events.trigger('network:changed');
  await network.answer('q=cat', { records: [person('2', 'Cat Figueiredo')] });
  await expect.element(page.getByRole('option', { name: 'Cat Figueiredo' })).toBeVisible();
});

test('adds a complete address as a new recipient', async () => {
  await page
    .getByText(/Type a contact name/)
    .first()
    .click();
  await userEvent.type(page.getByRole('combobox', { name: 'To' }), 'new@example.com');
  await network.answer('EmailAddresses', {
    _module: 'EmailAddresses',
    id: '9',
    email_address: 'new@example.com',
  });
  await page.getByRole('option', { name: 'new@example.com (New Email)' }).click();
  await expect.element(page.getByRole('button', { name: 'Remove: new@example.com' })).toBeVisible();
});

test('adds a completely typed address without a tap on the result, and keeps any other text visible', async () => {
  await page
    .getByText(/Type a contact name/)
    .first()
    .click();
  const input = page.getByRole('combobox', { name: 'To' });
  await userEvent.type(input, 'new@example.com{Tab}');
  const answer = { _module: 'EmailAddresses', id: '9', email_address: 'new@example.com' };
  await network.answer('EmailAddresses', answer);
  await expect.element(page.getByRole('button', { name: 'Remove: new@example.com' })).toBeVisible();
  await userEvent.type(input, 'smi');
  // A click outside normally closes the field. With text left in the input it stays open, so
  // nobody takes "smi" for a recipient.
  await page.getByText('From').first().click();
  await expect.element(input).toHaveValue('smi');
});

test('adds all addresses of a pasted list, also after a tap on one of them', async () => {
  await page
    .getByText(/Type a contact name/)
    .first()
    .click();
  const input = page.getByRole('combobox', { name: 'To' });
  await userEvent.fill(input, 'Ann Small <a@x.example>; b@x.example;');
  // The addresses are registered one after the other, so the request for b is sent only after the
  // answer for a.
  for (const name of ['a', 'b']) {
    const answer = { _module: 'EmailAddresses', id: name, email_address: `${name}@x.example` };
    await network.answer('EmailAddresses', answer);
  }
  await page.getByRole('option', { name: 'b@x.example (New Email)' }).click();
  for (const name of ['a', 'b']) {
    await expect.element(page.getByRole('button', { name: `Remove: ${name}@x.example` })).toBeVisible();
  }
  await expect.element(input).toHaveValue('');
});

test('finds everybody in the address book, page by page', async () => {
  await page.getByRole('button', { name: 'Address Book' }).first().click();
  const [ann, bob, cleo] = ['Ann', 'Bob', 'Cleo'].map((name) => person(name, name));
  // The search for the text that the test before has typed may also arrive here.
  await network.answer('module_list', { records: [ann, bob], next_offset: 2 });
  // Bob comes again on the second page, and the offset of -1 ends the loading.
  await network.answer('module_list', { records: [bob, cleo], next_offset: -1 });
  for (const name of ['Ann', 'Bob', 'Cleo']) {
    // The locator has to match exactly one element, so a Bob listed twice would fail here.
    await expect.element(page.getByRole('button', { name, exact: true })).toBeVisible();
  }
});

test('replaces the sender when another one is chosen', async () => {
  const input = page.getByRole('combobox', { name: 'From' });
  for (const name of ['Sally', 'Max']) {
    await userEvent.type(input, `${name}{Enter}`);
    await network.answer(`q=${name}`, { records: [person(name, name)] });
    // The list must hold exactly the new name: after the second round, Max without Sally.
    await expect.poll(() => getNames('from_collection')).toEqual([name]);
  }
});

test('only says that there is no connection when the field is tapped offline', async () => {
  vi.spyOn(app.network, 'type', 'get').mockReturnValue('none');
  await page
    .getByText(/Type a contact name/)
    .first()
    .click();
  await expect.element(page.getByText(/only available when device is online/)).toBeVisible();
  // An empty field has nothing to remove, so offline it stays in its summary and never renders the
  // input.
  expect(document.querySelector('.field--email-recipients input')).toBeNull();
});

test('the rest of the form works when the connection is lost after a recipient was chosen', async () => {
  await page
    .getByText(/Type a contact name/)
    .first()
    .click();
  const input = page.getByRole('combobox', { name: 'To' });
  for (const id of ['1', '2']) {
    await userEvent.type(input, `${id}{Enter}`);
    await network.answer(`q=${id}`, { records: [person(id, `Ann ${id}`)] });
  }
  await expect.poll(getNames).toEqual(['Ann 1', 'Ann 2']);
  vi.spyOn(app.network, 'type', 'get').mockReturnValue('none');
  await page.getByText('From').first().click();
  // Tapping the sender's label has closed the field. It opens again offline because it has
  // recipients, and removing one needs no connection.
  await page.getByText('Ann 1, Ann 2').first().click();
  await page.getByRole('button', { name: 'Remove: Ann 1' }).click();
  expect(getNames()).toEqual(['Ann 2']);
  expect(document.querySelector('#alerts')?.textContent).not.toContain('online');
  network.sent.length = 0;
  await userEvent.type(input, 'new@example.com{Tab}');
  await expect.element(page.getByText(/only available when device is online/)).toBeVisible();
  // The connection is checked before the address is looked up, so Tab leads to the message but to
  // no request.
  expect(network.sent).toEqual([]);
});

// In the second row, all names take 19 characters, more than 16. Reserving 3 for " +4" leaves 13:
// "Ann, Bob" takes 8 and fits, but Cleo would make it 14, so two names remain as "+2". In the
// third row, the first name stays although it is wider than 5.
test.each([
  [['Ann', 'Bob'], 20, 'Ann, Bob'],
  [['Ann', 'Bob', 'Cleo', 'Dan'], 16, 'Ann, Bob +2'],
  [['Anneliese', 'Bob'], 5, 'Anneliese +1'],
])('shortens %o to a width of %s as "%s"', (names, width, line) => {
  // Counting characters replaces measuring pixels, so the widths above don't depend on a font.
  expect(
    fitNames(
      names,
      width,
      (text) => text.length,
      (count) => ` +${count}`,
    ),
  ).toBe(line);
});
