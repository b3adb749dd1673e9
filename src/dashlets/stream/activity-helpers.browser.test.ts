import Handlebars from 'handlebars/runtime';
import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { render } from '../../framework/components/template-registry';
import { compile } from '../../framework/components/test-app';
import { records } from '../../strings/records';
import { setUpApp } from '../../ui/test-app';
import { activityHelpers } from './activity-helpers';

const object = { module: 'Accounts', id: 'a"1', name: 'R&D <Harbour>' };
const HARBOUR = '<a href="#Accounts/a&quot;1">R&amp;D &lt;Harbour&gt;</a>';
const subject = { module: 'Forecasts', id: 'f1', name: '<b>May</b>' };
const MAY = '<span class="module-name">&lt;b&gt;May&lt;/b&gt;</span>';

beforeEach(() => {
  setUpApp();
  Handlebars.registerHelper(activityHelpers);
  const labels = new Map(Object.entries({ ...records, LBL_CITY: 'City & state' }));
  Object.assign(app.metadata, {
    getModuleNames: () => ['Accounts'],
    getField: ({ name }: { name: string }) => (name === 'city' ? { name, vname: 'LBL_CITY' } : undefined),
  });
  Object.assign(app.lang, {
    get: (key: string) => labels.get(key) ?? key,
    getModuleName: (module: string) => module.replace('Accounts', 'Account'),
  });
});

test.each<[type: string | null, data: unknown, shown: string]>([
  ['create', { object }, `Created ${HARBOUR} Account`],
  [
    'update',
    { object, changes: { city: {}, x_c: {} } },
    `Updated City &amp; state, x_c on ${HARBOUR} Account`,
  ],
  ['link', { object, subject }, `Linked ${MAY} to ${HARBOUR} Account`],
  ['unlink', { object }, 'invalid'],
  ['update', { object: { ...object, module: 'Unknown' }, changes: {} }, 'invalid'],
  ['create', undefined, 'invalid'],
  ['create', null, 'invalid'],
  [null, { object }, 'invalid'],
])('describes the activity "%s" with %o', (activity_type, data, shown) => {
  const template =
    '{{#isActivityItemValid this}}{{activityItem this}}{{else}}invalid{{/isActivityItemValid}}';
  expect(render(compile(template), { activity_type, data })).toBe(shown);
  expect(app.logger.error).toHaveBeenCalledTimes(shown === 'invalid' ? 1 : 0);
});
