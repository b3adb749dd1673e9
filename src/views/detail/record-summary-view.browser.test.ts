import { beforeEach, expect, test, vi } from 'vitest';
import { setUpFields } from '../../fields/test-field';
import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import { RecordSummaryView } from './record-summary-view';

const options = { a: 'Art', b: 'Books & more' };
const FIELDS: Record<string, [value: unknown, def?: Partial<FieldDefinition>]> = {
  text: ['Mill & <b>Sons</b>'],
  'unheard-of': [{ id: 'm1', name: 'Mill' }],
  textarea: ['A short text'],
  url: [' mill.example/?a=1&b=2 '],
  phone: ['+351 21'],
  bool: ['1'],
  radioenum: ['a', { options }],
  enum: ['b', { options }],
  multienum: [['a', 'b'], { options }],
  int: [1200],
  float: [7.5],
  currency: [7.5],
  date: ['2024-02-29'],
  datetimecombo: ['2024-02-29T10:00:00'],
  email: [
    [
      { email_address: 'b@x.example', opt_out: true },
      { email_address: 'a@x.example', invalid_email: true },
    ],
  ],
  relate: ['Mill', { module: 'Contacts', id_name: 'mill_id', link: 'mill' }],
  parent: ['Mill'],
  tag: [[{ id: 't1', name: 'VIP' }]],
  teamset: [[{ id: '1', name: 'West' }]],
  address: ['', { fields: ['street', 'city'] }],
};
const TYPES = Object.keys(FIELDS);
const FILLED = {
  ...Object.fromEntries(TYPES.map((type) => [type, FIELDS[type]?.[0]])),
  mill_id: 'm1',
  parent_id: 'm1',
  parent_type: 'Contacts',
  street: 'Quay 1',
  city: 'Porto',
};

beforeEach(() => {
  setUpFields();
  Object.assign(app, {
    config: { ...app.config, modules: { readonlyModules: [] }, teamBasedAcl: { enabled: false } },
    contextMetaManager: { getContextMeta: () => undefined },
    dialogs: { showActionSheet: vi.fn() },
    navigation: { manager: { canLoadModuleScreen: () => true } },
    router: { buildRoute: (module: string, id: string) => `${module}/${id}` },
  });
});

function openSummary(values: Attributes, more: Partial<FieldDefinition> = {}): RecordSummaryView {
  const context = new Context({ module: 'Accounts', modelId: 'a1' }).prepare();
  const record = context.get('model');
  const fields = TYPES.map((type) => ({
    name: type,
    type,
    vname: `LBL_${type}`,
    ...FIELDS[type]?.[1],
    ...more,
  }));
  if (record) record.fields = Object.fromEntries(fields.map((field) => [field.name, field]));
  const meta = { panels: [{ fields }], action: 'detail' };
  const view = app.view.createView({ name: RecordSummaryView, module: 'Accounts', context, meta });
  document.body.replaceChildren(view.el);
  record?.set(values);
  view.render();
  record?.trigger('sync', record, {}, { method: 'read' });
  return view;
}

const getRows = (view: RecordSummaryView) =>
  Object.fromEntries(
    view
      .$('.record-summary__fields')
      .children()
      .get()
      .map((row, index) => [TYPES[index], row.className + row.innerHTML]),
  );

test.each<[string, Attributes, components: string[], Partial<FieldDefinition>?]>([
  ['filled', FILLED, ['tag']],
  ['empty', Object.fromEntries(TYPES.map((type) => [type, null])), []],
  ['0', Object.fromEntries(TYPES.map((type) => [type, 0])), []],
  ['erased', { _erased_fields: ['text', 'phone'] }, TYPES],
  ['of a long text', { textarea: 'So long. '.repeat(50) }, ['textarea']],
  ['not for this user', { ...FILLED, _acl: { fields: { phone: { read: 'no' } } } }, ['phone', 'tag']],
  ['styled by their definitions', FILLED, TYPES, { css_class: 'wide' }],
])('values that are %s look the same as text and as components', (_state, values, components, more) => {
  const view = openSummary(values, more);
  expect([...view.fields.values()].map(({ name }) => name)).toEqual(components);
  const rows = getRows(view);
  for (const name of TYPES) expect(view.getField(name)?.name).toBe(name);
  expect(view.fields.size).toBe(TYPES.length);
  expect(getRows(view)).toEqual(rows);
});

test('texts follow the record, and hand taps on numbers and addresses to their fields', () => {
  const view = openSummary(FILLED);
  const find = (selector: string) => view.$(selector).get(0);
  const number = find('.field-detail--phone a');
  view.model?.set({ city: 'Faro', mill_id: 'm2' });
  expect(find('.field-detail--address bdi')?.textContent).toBe('Quay 1\nFaro');
  expect(find('.field-detail--relate a')?.getAttribute('href')).toBe('#Contacts/m2');
  expect(find('.field-detail--phone a')).toBe(number);

  number?.focus();
  number?.click();
  expect(app.dialogs.showActionSheet).toHaveBeenCalledOnce();
  expect(document.activeElement).toBe(find('.field-detail--phone a'));
  expect([...view.fields.values()].map(({ name }) => name)).toEqual(['tag', 'phone']);
  view.model?.set({ phone: '+351 22', _erased_fields: ['text'] });
  expect(find('.field-detail--phone')?.textContent).toContain('+351 22');
  expect(find('.field-detail--text')?.textContent).toContain('LBL_VALUE_ERASED');
});
