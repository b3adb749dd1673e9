/*
 * Types the first half of a value into an editor that opens above a form, then disposes of the
 * screens without leaving that editor. The same create form is opened again and the second half
 * typed, so the saved record can match only if the first half came back with the draft. Each table
 * row drives one kind of editor through `begin` and `finish`, and one test body does the rest. The
 * last test checks that a value from such an editor doesn't silently replace a colleague's newer
 * one.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import appointments from '../appointments';
import { writeText } from './test-form';
import { create, openForm, read, sendAsColleague, showConfirm, startWithServer } from './test-server-form';

/**
 * Inserts at the caret of whatever has the focus and keeps the text already there, so the caller
 * has to click into a field first.
 */
const write = (text: string) => document.execCommand('insertText', false, text);

async function writeLongText(text: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Description' }).click();
  write(text);
}

async function writeFormattedText(text: string): Promise<void> {
  // Looked up anew on each call, because the frame or its document may not exist yet during the
  // first polls.
  const find = () => document.querySelector<HTMLIFrameElement>('.html-editor__text')?.contentDocument;
  await expect.poll(() => find()?.body.isContentEditable).toBe(true);
  // Without this step, ` oven` could land before the restored `Cold`, and the stored text wouldn't
  // contain `Cold oven`.
  find()?.getSelection()?.modify('move', 'forward', 'documentboundary');
  find()?.execCommand('insertText', false, text);
}

const tick = (option: string) => page.getByRole('button', { name: option }).click();

const fill = (label: string, text: string) => userEvent.fill(page.getByLabelText(label), text);

interface Editor {
  module: string;
  /** The field that opens it. */
  button: RegExp;
  begin(): Promise<unknown>;
  finish(): Promise<unknown>;
  /** The values that the user has entered first can't be saved. */
  isIncomplete?: boolean;
  /** What the server has in the end. */
  stored: Attributes;
}

test.each<[what: string, Editor]>([
  [
    'a long text',
    {
      module: 'Cases',
      button: /^Description/,
      begin: () => writeLongText('Cold'),
      // The stored text is expected without the two line breaks, so this row also covers their
      // removal.
      finish: () => writeLongText(' oven\n\n'),
      stored: { description: 'Cold oven' },
    },
  ],
  [
    'a formatted text',
    {
      module: 'Cases',
      button: /Report of the visit/,
      begin: () => writeFormattedText('Cold'),
      finish: () => writeFormattedText(' oven'),
      stored: { visit_report: expect.stringContaining('Cold oven') },
    },
  ],
  [
    'an address',
    {
      module: 'Accounts',
      button: /^Address/,
      // The street is typed last and still has the focus when the screens are disposed of, so its
      // value must be kept without the user leaving the field.
      async begin() {
        await fill('City', 'Leeds');
        await page.getByLabelText('Street').click();
        write('Mill Lane 1');
      },
      finish: () => fill('Postal code', 'LS1'),
      stored: {
        billing_address_street: 'Mill Lane 1',
        billing_address_postalcode: 'LS1',
        billing_address_city: 'Leeds',
      },
    },
  ],
  [
    'a choice of several options',
    {
      module: 'Accounts',
      button: /^Add: Buys from us$/,
      begin: () => tick('Refrigeration'),
      finish: () => tick('Maintenance'),
      stored: { interests: ['Refrigeration', 'Maintenance'] },
    },
  ],
  [
    'a recurrence',
    {
      module: 'Meetings',
      button: /^Repeats/,
      begin: () => userEvent.selectOptions(page.getByLabelText('Repeats'), 'Daily'),
      isIncomplete: true,
      // The count may be stored as a number or as text, hence the conversion in the expectation.
      finish: () => fill('Times', '3'),
      stored: { repeat_type: 'Daily', repeat_count: expect.toSatisfy((count) => Number(count) === 3) },
    },
  ],
])('%s that the user enters above a form is in its draft when the session expires', async (_what, editor) => {
  await startWithServer('editors', appointments);
  const open = async () => {
    const { form, record } = await openForm(`${editor.module}/create`);
    form.skipNavigationAfterSave = true;
    return {
      form,
      record,
      tapField: () => page.getByRole('button', { name: editor.button }).first().click(),
    };
  };
  const former = await open();
  former.form.unsaved?.begin();
  // The second form never gets these values from the test, so finding `Mill` on the server shows
  // that the draft also kept what was entered on the form itself.
  former.record.set({ name: 'Mill', account_id: 'account-1', account_name: 'Bakery' });
  await former.tapField();
  await editor.begin();
  // Nobody has tapped Done, so the editor has to hand its values to the record while it closes.
  app.controller.clean({ disposeAll: true });

  const { form, record, tapField } = await open();
  // `Daily` without a count is refused, and the form must still be usable afterwards for `finish`
  // to complete it.
  if (editor.isIncomplete) expect((await form.save()).result).toBe('invalid');
  await tapField();
  await editor.finish();
  // The label depends on the editor, and the form below may have a matching button too, so the
  // last match is taken.
  await page
    .getByText(/^(Done|Save)$/)
    .last()
    .click();
  expect((await form.save()).result).toBe('saved');
  expect(await read(`${editor.module}/${record.id}`)).toMatchObject({ name: 'Mill', ...editor.stored });
});

test("a long text doesn't replace what a colleague has written meanwhile without a question", async () => {
  await startWithServer('editors');
  const id = await create('Cases', { name: 'Oven', account_id: 'account-1', description: 'Cold' });
  const { form } = await openForm(`Cases/${id}/edit`);
  await writeText('Description', 'Cold since Monday');
  await sendAsColleague('PUT', `Cases/${id}`, { description: 'Cold, and smells' });
  const change = { module: 'Cases', id, action: 'update', date_modified: new Date().toISOString() } as const;
  // The colleague's change is announced while the editor is still open, so Done returns a text
  // that was based on the older description.
  app.events.trigger('offline:data:updated', change);
  await read(`Cases/${id}`);
  await page.getByText('Done').click();
  await form.save();
  // If no question was asked, this is undefined and the expectation fails.
  expect(showConfirm.mock.calls.at(-1)?.[0]).toContain('Someone has edited the same record');
});
