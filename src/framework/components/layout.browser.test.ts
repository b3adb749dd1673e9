/*
 * Builds layouts from metadata and checks the life of their children: creation, placement, loading
 * and disposal. Creating a layout only makes the children that its template asks for;
 * `initComponents` makes the rest, so the tests call it before they render or load.
 */
import { beforeEach, expect, test } from 'vitest';
import { app } from '../app';
import type { LayoutMetadata } from '../metadata/metadata-types';
import { Context } from '../records/context';
import { requests } from '../records/test-app';
import type { LayoutOptions } from './layout';
import { setUpApp } from './test-app';

const META: LayoutMetadata = {
  components: [
    { view: 'list' },
    { layout: { name: 'side', components: [{ view: 'detail', context: { link: 'contacts' } }] } },
  ],
};

beforeEach(() => setUpApp({ list: 'list of {{module}}', detail: 'detail of {{module}}' }));

function createLayout(meta: LayoutMetadata = META) {
  const context = new Context({ module: 'Accounts', modelId: 'a1' }).prepare();
  return app.view.createLayout({ name: 'records', context, meta });
}

test('creates the children from the metadata, each with the context that it asks for', () => {
  const layout = createLayout();
  layout.initComponents();
  layout.render();
  // Neither layout has a template here, so the children's elements are appended in the order of
  // the metadata.
  expect(layout.$el.text()).toBe('list of Accountsdetail of Contacts');
  expect(layout.getComponent('side')?.closestComponent('records')).toBe(layout);
});

test('creates the children of an inner layout once, even if that creates them when it starts', () => {
  // The inner layout now creates its child when it starts, and the outer `initComponents` asks it
  // again. Without the record of used definitions, "detail" would appear twice.
  app.view.TarvoLayout = class extends app.view.Layout {
    override initialize(options: LayoutOptions): void {
      super.initialize(options);
      this.initComponents();
    }
  };
  const layout = createLayout();
  layout.initComponents();
  layout.render();
  expect(layout.$el.text()).toBe('list of Accountsdetail of Contacts');
});

test('places children where its own template puts them, not that of a view with the same name', () => {
  setUpApp({
    list: 'list',
    detail: 'detail',
    records: 'records',
    'l.records': '<aside>{{component this "detail"}}</aside>{{component this "missing"}}',
  });
  const layout = createLayout({ components: [{ view: 'list' }, { view: 'detail' }] });
  layout.initComponents();
  layout.render();
  expect(layout.$('aside').text()).toBe('detail');
  // The template has already created "detail", so `initComponents` only adds "list", after the
  // template's markup. The unknown name "missing" inserts nothing.
  expect(layout.$el.text()).toBe('detaillist');
});

test('creates lazy children only when asked to', () => {
  // The definitions move to `_componentsMeta` and `meta.components` is emptied, so a plain call
  // finds nothing to create.
  const layout = createLayout({ ...META, lazy_loaded: true });
  expect(layout.initComponents()).toEqual([]);
  expect(layout.initComponents(layout._componentsMeta)).toHaveLength(2);
});

test('skips an entry that is neither view nor layout, and logs it', () => {
  const layout = createLayout({ components: [{ loadModule: 'Accounts' }] });
  expect(layout.initComponents()).toEqual([]);
  expect(app.logger.warn).toHaveBeenCalled();
});

test('loads the data of all its contexts, each once, and waits for all of them', async () => {
  const layout = createLayout();
  layout.initComponents();
  const loading = layout.loadData();
  // The layout, the list and the inner layout share one context, which is still read only once.
  // Both reads are expected before either is answered, so neither waits for the other.
  expect(requests.map(({ line }) => line)).toEqual(['read Accounts/a1', 'read Accounts/a1/link/contacts']);
  // An unanswered request would keep the promise below pending.
  for (const request of requests) request.answer({ id: 'a1', records: [] });
  await loading;
});

test('disposes its children with itself', () => {
  const layout = createLayout();
  const [list] = layout.initComponents();
  layout.dispose();
  expect(list?.disposed).toBe(true);
  // A disposed layout returns early instead of creating children that nothing would dispose.
  expect(layout.initComponents()).toEqual([]);
});
