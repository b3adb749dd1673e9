/*
 * Checks the way back from a selected part of a chart to the records behind it: the texts of the
 * group and series become filters with stored values, and the title of the list names the field.
 */
import { beforeEach, expect, it } from 'vitest';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { buildFilterName, createGroupFilters } from './group-filters';
import type { Grouping } from './report-answer';

const stage: Grouping = { name: 'sales_stage', table_key: 'self' };
const closed: Grouping = { name: 'date_closed', table_key: 'self', column_function: 'month' };
const hold: Grouping = { name: 'on_credit_hold', table_key: 'Opportunities:accounts' };
/**
 * The choices are stored under the same key as the filter, table key and field name. Two of them
 * share the text "Closed", so that text alone can't tell them apart.
 */
const enums = { 'self:sales_stage': { Proposal: 'Offer sent', Won: 'Closed', Lost: 'Closed' } };

beforeEach(() => {
  startApp();
});

// Without a series, the second grouping adds no filter, so the whole group is selected. The key of
// a partner's flag keeps the full path, "Opportunities:accounts", before the field name.
it.each<[what: string, groupings: Grouping[], group: string, series: string | undefined, filters: object[]]>([
  ['a choice', [stage], 'Offer sent', undefined, [{ 'self:sales_stage': ['Proposal'] }]],
  ['choices with the same text', [stage], 'Closed', undefined, [{ 'self:sales_stage': ['Won', 'Lost'] }]],
  [
    'a group and its series',
    [closed, stage],
    'May 2026',
    'Offer sent',
    [{ 'self:date_closed': ['2026-05-01', '2026-05-31', 'month'] }, { 'self:sales_stage': ['Proposal'] }],
  ],
  ['a whole group', [stage, closed], 'Offer sent', undefined, [{ 'self:sales_stage': ['Proposal'] }]],
  ['records without a value', [stage], 'None', undefined, [{ 'self:sales_stage': [''] }]],
  ['a flag of a partner', [hold], 'Yes', undefined, [{ 'Opportunities:accounts:on_credit_hold': ['1'] }]],
  ['a flag that is off', [hold], 'No', undefined, [{ 'Opportunities:accounts:on_credit_hold': [0] }]],
])('finds the records of %s', (_what, group_defs, group, series, filters) => {
  const reportData = { module: 'Opportunities', group_defs };
  expect(createGroupFilters({ reportData, enums }, { group, series })).toEqual(filters);
});

it('names a part by its fields', () => {
  // The expected label is looked up the same way as in the code, so the test doesn't depend on its
  // wording.
  const label = app.lang.get(
    app.metadata.getField({ module: 'Opportunities', name: 'sales_stage' })?.vname ?? '',
    'Opportunities',
  );
  expect(
    buildFilterName({ module: 'Opportunities', group_defs: [stage] }, { group: 'Offer sent' }),
  ).toMatchObject({
    groupName: `${label}: `,
    groupValue: 'Offer sent',
  });
});
