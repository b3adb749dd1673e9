/*
 * Checks in a browser the texts that list cells show for erased values, linked names, times and
 * the sort field. Each test sets up the fields first, then creates a record and a view and gives
 * the view to a cell writer. The first two tests ask the writer directly, while the last goes
 * through the item content to see the lines as a whole.
 */
import { expect, test } from 'vitest';
import { setUpFields } from '../../../fields/test-field';
import { app } from '../../../framework/app';
import type { ViewField } from '../../../framework/metadata/metadata-types';
import { TarvoView } from '../../../ui/tarvo-view';
import type { InnerListView } from '../inner-list-view';
import { CellWriter } from './cell-writer';
import { getItemContent } from './item-content';

const ERASED = 'LBL_VALUE_ERASED';
/**
 * A linked record whose own name was erased: the name is empty, and the marker is on this record,
 * not on the one in the list.
 */
const mill = { id: 'a1', name: '', _erased_fields: ['name'] };
const buyer = { name: 'buyer', type: 'relate', module: 'Accounts' };
const linkedBuyer = { ...buyer, link: 'buyers' };
const address = { name: 'place', type: 'address', fields: ['street', 'city'] };

// A row without a last value expects no text, which also holds if the writer returns nothing. The
// two address rows differ only in the city: with one part left, that part is shown instead of the
// erased label.
test.each<[what: string, field: ViewField, values: object, text?: string]>([
  ['that a value was erased', { name: 'city' }, { _erased_fields: ['city'] }, ERASED],
  ['that a related name was erased', buyer, { _erased_fields: ['buyer'] }, ERASED],
  ['that the name of a linked record was erased', linkedBuyer, { buyer: '', buyers: mill }, ERASED],
  ['the name of a linked record', linkedBuyer, { buyer: 'Mill', buyers: mill }, 'Mill'],
  ['nothing without a linked record', linkedBuyer, { buyer: '', buyers: {} }],
  [
    'that a parent was erased',
    { name: 'on', type: 'parent' },
    { parent_type: 'Accounts', parent: mill },
    ERASED,
  ],
  ['that an address was erased', address, { _erased_fields: ['street'] }, ERASED],
  ['the rest of an address', address, { city: 'Faro', _erased_fields: ['street'] }, 'Faro'],
])('a list shows %s', (_what, field, values, text) => {
  setUpFields();
  const record = app.data.createBean('Accounts', { id: 'a0', ...values });
  record.fields = { buyers: { name: 'buyers', type: 'link' } };
  const cells = new CellWriter(app.view.createView({ name: TarvoView }));
  expect(cells.write(field, record)?.text).toBe(text);
});

// The field is passed with a name only, so its type has to come from the replaced `getField`.
test('a list shows a time for people, also if only the module knows its type', () => {
  setUpFields();
  app.metadata.getField = (({ name }) => ({ name, type: 'datetime' })) as typeof app.metadata.getField;
  const record = app.data.createBean('Accounts', {
    id: 'a0',
    seen: new Date(2024, 1, 29, 9, 30).toISOString(),
  });
  const cells = new CellWriter(app.view.createView({ name: TarvoView }));
  // Months count from zero, so 1 is February. The time is made in local time and stored as UTC, so
  // the expected 09:30 holds in any time zone.
  expect(cells.write({ name: 'seen' }, record)?.text).toMatch(/^2024-02-29 09:30$/);
});

test.each([
  ['text', 'Faro', 'leased: Faro'],
  ['bool', true, 'leased: LBL_YES'],
])('the field by which a list is sorted has its label once: %s', (type, value, shown) => {
  setUpFields();
  const view = app.view.createView({ name: TarvoView });
  // The writer is put on the view itself, as the content is built from a list that carries its
  // `cells`.
  const list = Object.assign(view, { cells: new CellWriter(view) }) as TarvoView as InnerListView;
  const record = app.data.createBean('Accounts', { id: 'a0', leased: value });
  const { lines } = getItemContent(record, list, { sortBy: { name: 'leased', type, label: 'leased' } });
  // Label and text are joined as a reader would see them. A label repeated within the text, or a
  // second line for the field, would break the match with the single expected entry.
  const texts = lines.flat().map(({ label, text }) => (label ? `${label}: ${text}` : text));
  expect(texts).toEqual([shown]);
});
