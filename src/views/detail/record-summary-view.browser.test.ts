/*
 * Checks in a browser that a record's fields stay away until the record has been read, follow
 * later changes and appear in two steps. The helper replaces parts of the shared app object,
 * renders the view and then fires the event of a finished read. The tests start from there and
 * look at the view's fields and the elements in the page.
 */
import { expect, test, vi } from 'vitest';
import { untilIdle } from '../../app/utils/page';
import { setUpFields } from '../../fields/test-field';
import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { Context } from '../../framework/records/context';
import { RecordSummaryView } from './record-summary-view';

const FIELDS: FieldDefinition[] = [
  { name: 'text', type: 'text' },
  { name: 'phone', type: 'phone' },
  { name: 'relate', type: 'relate', module: 'Contacts', id_name: 'mill_id', link: 'mill' },
  { name: 'parent', type: 'parent' },
  { name: 'address', type: 'address', fields: ['street', 'city'] },
];

const VALUES = {
  phone: '+351 21',
  relate: 'Mill',
  mill_id: 'm1',
  parent: 'Mill',
  parent_id: 'm1',
  parent_type: 'Contacts',
  street: 'Quay 1',
  city: 'Porto',
};

function open(fields: FieldDefinition[]) {
  setUpFields();
  Object.assign(app, {
    config: { ...app.config, modules: { readonlyModules: [] } },
    contextMetaManager: { getContextMeta: () => undefined },
    dialogs: { showActionSheet: vi.fn() },
    navigation: { manager: { canLoadModuleScreen: () => true } },
    router: { buildRoute: (module: string, id: string) => `${module}/${id}` },
  });
  const context = new Context({ module: 'Accounts', modelId: 'a1' }).prepare();
  const record = context.get('model');
  if (!record) throw new Error('There is no record.');
  record.fields = Object.fromEntries(fields.map((field) => [field.name, field]));
  record.set(VALUES);
  const meta = { panels: [{ fields }], action: 'detail' };
  const view = app.view.createView({ name: RecordSummaryView, module: 'Accounts', context, meta });
  document.body.replaceChildren(view.el);
  view.render();
  expect(view.fields.size).toBe(0);
  // The view ignores a sync with any other method, so without this option it would stay in its
  // loading state.
  record.trigger('sync', record, {}, { method: 'read' });
  const getNames = () => [...view.fields.values()].map(({ name }) => name);
  return { view, record, getNames };
}

test('shows the fields when the record has loaded, and updates them', () => {
  const { record, getNames } = open(FIELDS);
  expect(getNames()).toEqual(FIELDS.map(({ name }) => name));

  const find = (selector: string) => document.querySelector<HTMLElement>(`.field-detail--${selector}`);
  find('phone a')?.click();
  expect(app.dialogs.showActionSheet).toHaveBeenCalledOnce();
  // The same names, but different records.
  record.set({ city: 'Faro', mill_id: 'm2', parent_id: 'm3', _erased_fields: ['text'] });
  expect(find('address button')?.textContent).toBe('Quay 1\nFaro');
  expect(find('relate a')?.getAttribute('href')).toBe('#Contacts/m2');
  expect(find('parent a')?.getAttribute('href')).toBe('#Contacts/m3');
  expect(find('text')?.textContent).toContain('LBL_VALUE_ERASED');
});

test.each([false, true])(
  'first shows the fields that fit on the screen; drawn again: %s',
  async (isAgain) => {
    const members = ['phone', 'city'];
    const fields = [
      ...Array.from({ length: 40 }, (_, index) => ({ name: `text${index}`, type: 'text' })),
      { name: 'group', type: 'fieldset', fields: members },
    ];
    const { view, getNames } = open(fields);
    const first = getNames().length;
    // One field is drawn per 80 pixels of screen height, rounded up: 10 on a screen of 800 pixels.
    // This holds for screens up to 3120 pixels high.
    expect(first).toBeLessThan(40);
    // This draws all fields at once and replaces their container. The waiting second step must
    // notice that and add nothing.
    if (isAgain) view.render();
    const names = [...fields.map(({ name }) => name), ...members];
    await expect.poll(() => getNames().length).toBe(names.length);
    // After a second render the count is right at once, so wait until the pending step has had its
    // chance to add duplicates.
    await untilIdle();
    expect(getNames()).toEqual(names);
    // The view holds 43 fields: 40 texts, the group and its two members. They make one element
    // fewer, and fields drawn twice would raise the number.
    expect(view.$('.field-detail').length).toBe(42);
  },
);
