import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { compile } from '../../framework/components/test-app';
import { Context, type ContextAttributes } from '../../framework/records/context';
import type { ActionHandlers } from '../component-actions';
import { TarvoView } from '../tarvo-view';
import { TarvoLayout } from './tarvo-layout';
import { setUpScreens } from './test-screens';

const log: string[] = [];

class Rows extends TarvoView implements ActionHandlers {
  override _stringType = 'filtered-list';

  override onHeaderClick(): void {
    log.push('rows scroll');
  }

  onHeaderSearchClick(): boolean {
    log.push('rows search');
    return true;
  }
}

class Filter extends Rows {
  override onHeaderClick(): void {
    log.push('filter closes');
  }
}

beforeEach(() => {
  setUpScreens();
  log.length = 0;
});

function openLayout(options: object = {}, context: ContextAttributes = {}): TarvoLayout {
  const definition = { views: [Rows, Filter], appendTo: app.controller.layoutManager.rootLayout, ...options };
  return app.view.createLayout({
    name: TarvoLayout,
    context: new Context({ module: 'Accounts', ...context }).prepare(),
    ...definition,
    def: definition,
  });
}

test.each([
  [{ baseType: 'detail' }, {}, 'layout__Accounts layout__detail layout__def'],
  [{ link: 'contacts' }, {}, 'layout__Accounts layout__list layout__def related'],
  [{}, { duplicate: true }, 'layout__Accounts layout__edit layout__def'],
])('the stylesheet knows the layout %j of %j as "%s"', (options, context, names) => {
  expect([...openLayout(options, context).el.classList].sort()).toEqual(names.split(' ').sort());
});

test('passes the options of the screen to its views', () => {
  const layout = openLayout({ link: 'contacts', initOptions: { preset: 'none' } });
  const initOptions = { preset: 'none' };
  expect(layout.getComponent(Filter)?.options).toMatchObject({
    link: 'contacts',
    preset: 'none',
    initOptions,
  });
});

test('offers an action to each view except the sender until one handles it', () => {
  const layout = openLayout();
  const onHeaderClick = vi.fn();
  Object.assign(app.controller, { onHeaderClick, onHeaderSearchClick: () => log.push('never') });
  const [rows, filter] = layout._components;
  rows?.propagateComponentAction({ name: 'header:click' });
  filter?.propagateComponentAction({ name: 'header:search:click' });
  expect(log).toEqual(['filter closes', 'rows search']);
  expect(onHeaderClick).toHaveBeenCalledWith({ name: 'header:click' });
});

test('a cached layout only renders fields again that changed while it was hidden', () => {
  app.template.add('filtered-list', compile('{{#each displayFields}}{{field ..}}{{/each}}'));
  app.template.add('f.base.detail', compile('{{name}}'));
  const fields = ['name', 'status', 'email'].map((name) => ({ name }));
  Object.assign(app.metadata, { getView: () => ({ panels: [{ fields }] }) });
  const layout = openLayout({ views: Rows });
  layout.render();
  const view = layout.getComponent(Rows);
  for (const field of view?.fields.values() ?? []) field.on('render', () => log.push(field.name));
  const email = view?.getField('email');
  if (email) email.cacheDisabled = true;
  const isAllowed = (_action: string, _model: unknown, field?: string) => field !== 'status';
  Object.assign(app.acl, { hasAccessToModel: isAllowed });
  layout.renderFromCache({});
  expect(log).toEqual(['status', 'email']);
});
