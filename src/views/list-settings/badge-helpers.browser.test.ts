import { expect, test } from 'vitest';
import { render } from '../../framework/components/template-registry';
import { compile } from '../../framework/components/test-app';
import { enterArea } from '../../ui/areas/area-loader';
import { setUpApp } from '../../ui/test-app';
import listSettings from '.';

const PLACE = 'index=0 rowIndex=2 builderType="panel_main"';
const ROW = { builderType: 'panel_main', rowIndex: '2' };

test.each<[template: string, places: object[]]>([
  [
    `{{badgeDraggable name="phone" label=hostile ${PLACE}}}`,
    [
      { name: 'phone' },
      { ...ROW, name: 'phone', index: '0' },
      { ...ROW, index: '0', placeholder: 'replace' },
    ],
  ],
  [`{{badgeInsertItem ${PLACE}}}`, [{ ...ROW, index: '0', placeholder: 'between' }]],
  [`{{badgeInsertItem incrementIndex=true ${PLACE}}}`, [{ ...ROW, index: '1', placeholder: 'between' }]],
  [`{{badgeNewItem ${PLACE}}}`, [{ ...ROW, placeholder: 'new' }]],
])('a field can be dragged from and to the places of %s', (template, places) => {
  setUpApp();
  enterArea(listSettings);
  const markup = render(compile(template), { hostile: '<img src=x onerror="a()">' });
  const { body } = new DOMParser().parseFromString(markup, 'text/html');
  const elements = [...body.querySelectorAll<HTMLElement>('*')];
  expect(elements.map(({ dataset }) => ({ ...dataset }))).toEqual(places);
});
