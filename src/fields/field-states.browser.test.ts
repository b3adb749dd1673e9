import { beforeEach, expect, test } from 'vitest';
import { app } from '../framework/app';
import type { FieldDefinition } from '../framework/metadata/metadata-types';
import type { Attributes } from '../framework/records/model';
import type { TarvoField } from './base/tarvo-field';
import { openField, setUpFields } from './test-field';

beforeEach(() => {
  setUpFields();
  Object.assign(app, {
    config: {
      ...app.config,
      modules: { readonlyModules: [] },
      teamBasedAcl: { enabled: false },
      ui: { ...app.config.ui, icons: { modules: {} } },
    },
    navigation: { manager: { canLoadModuleScreen: () => true } },
    router: { buildRoute: (module: string, id: string) => `${module}/${id}` },
  });
});

const options = { a: 'Art', b: 'Books' };
const CONTROLS = 'input, select, textarea, button';
const ERASED = {
  name: '',
  _erased_fields: ['name'],
  parent_type: 'Accounts',
  parent: { _erased_fields: ['name'] },
};

const getText = ({ $el }: TarvoField) =>
  $el.find('[hidden]').remove().end().text().replace(/\s+/g, ' ').trim();

interface Place extends Partial<FieldDefinition> {
  /** The text in a list, if it differs, and the text for an empty value. */
  inList?: string;
  whenEmpty?: string;
}

test.each<[type: string, value: unknown, text: string, place?: Place]>([
  ['text', 'Mill', 'Mill'],
  ['unheard-of', { id: 'm1', name: 'Mill' }, 'Mill'],
  ['textarea', 'Mill', 'Mill'],
  ['url', 'mill.example', 'mill.example'],
  ['phone', '+351 21', '+351 21'],
  ['bool', '1', 'LBL_YES', { inList: ': LBL_YES', whenEmpty: 'LBL_NO' }],
  ['radioenum', 'a', 'Art', { options }],
  ['enum', 'a', 'Art', { options }],
  ['multienum', ['a', 'b'], 'Art, Books', { options }],
  ['discount-select', true, '%', { whenEmpty: '$(USD)' }],
  ['int', 1200, '1,200'],
  ['float', 7.5, '7.50'],
  ['currency', 7.5, '$7.50'],
  ['discount', 7.5, '$7.50'],
  ['date', '2024-02-29', '2024-02-29'],
  ['datetimecombo', '2024-02-29T10:00:00', '2024-02-29 10:00'],
  ['email', [{ email_address: 'a@x.example' }], 'a@x.example'],
  ['relate', 'Mill', 'Mill', { module: 'Accounts', id_name: 'mill_id' }],
  ['parent', 'Mill', 'Mill'],
  ['tag', [{ id: 't1', name: 'VIP' }], 'VIP'],
  ['teamset', [{ id: '1', name: 'West' }], 'West'],
])('a %s field shows %j as "%s" to users who may see it', (type, value, text, place = {}) => {
  const { inList = text, whenEmpty = '', ...def } = place;
  const open = (view: string, rights: Record<string, string> = {}, values: Attributes = { name: value }) => {
    app.user.getAcls = () => ({ Accounts: { fields: { name: rights } } });
    return openField(view, { type, label: '', ...def }, values);
  };
  expect({
    detail: getText(open('detail')),
    empty: getText(open('detail', {}, { name: null })),
    erased: getText(open('detail', {}, ERASED)),
    hidden: getText(open('detail', { read: 'no' })),
    list: getText(open('list')),
  }).toEqual({ detail: text, empty: whenEmpty, erased: 'LBL_VALUE_ERASED', hidden: '', list: inList });

  const readOnly = openField('edit', { type, label: '', ...def, view: 'readonly' }, { name: value });
  for (const locked of [open('edit', { write: 'no' }), readOnly]) {
    expect([getText(locked), locked.$(CONTROLS).length]).toEqual([text, 0]);
  }
  expect(open('edit', { write: 'no', read: 'no' }).$el.children()).toHaveLength(0);

  const form = open('edit');
  expect(form.$(CONTROLS).length).toBeGreaterThan(0);
  form.model.trigger('error:validation:name', { wrong: true });
  expect(form.$('.field.error > .field__error-message').text()).toContain('wrong');
});

test.each([
  ['relate', { module: 'Accounts', id_name: 'parent_id' }],
  ['parent', {}],
])('a %s field is empty if its record was deleted, and has no link without a text', (type, def) => {
  const values = { parent_id: 'a1', parent_type: 'Accounts' };
  const open = (name: string) => openField('detail', { type, ...def }, { ...values, name }).$el;
  expect(open('Mill').find('a')).toHaveLength(1);
  expect(open('').find('a')).toHaveLength(0);
});
