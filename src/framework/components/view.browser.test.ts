/*
 * Tests views from creation to disposal, through the view manager and with real elements. Before
 * each test the app is set up again with a template that draws a field for each metadata entry.
 * Most tests then open a detail view on a new record, change the record, answer its request or
 * refuse access, and compare the resulting text, promise or reported error.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../app';
import type { Emitter } from '../emitter';
import type { ViewMetadata } from '../metadata/metadata-types';
import { Context } from '../records/context';
import { lastRequest } from '../records/test-app';
import { membersOf } from '../utils/members';
import type { DomEvents } from './element-owner';
import { Field } from './field';
import { compile, setUpApp } from './test-app';
import { View } from './view';

/**
 * Inside the two loops, `../..` climbs from the field past its panel to the root, which is the
 * view itself.
 */
const FIELDS_OF_PANELS = '{{#each meta.panels}}{{#each fields}}{{field ../..}}{{/each}}{{/each}}';
const META: ViewMetadata = { panels: [{ fields: [{ name: 'name' }, { name: 'status' }] }] };

beforeEach(() => setUpApp({ detail: FIELDS_OF_PANELS, 'f.base.detail': '<b>{{value}}</b>' }));

function createContext(): Context {
  const context = new Context({ module: 'Accounts', modelId: 'a1' }).prepare();
  context.get('model')?.set({ name: 'Bakery <i>& Co', status: 'New' });
  return context;
}

function openDetail(context = createContext()): View {
  const view = app.view.createView({ name: 'detail', context, meta: META });
  view.render();
  return view;
}

test('a subclass starts with its own element, events, template, state and record', () => {
  class Badge extends View {
    /**
     * Class fields get their values only after the base constructor has returned, so an element
     * with this tag and class can't be built before `init`.
     */
    override tagName = 'section';
    override className = 'badge';
    override attributes = { role: 'status' };
    override template = compile('<button>{{label}} {{taps}}</button>');
    label = 'Taps:';
    taps = 0;
    override events(): DomEvents {
      return super.events({ 'click button': this.onTap });
    }
    onTap(): void {
      this.taps += 1;
      this.render();
    }
  }
  const view = app.view.createView({ name: Badge, context: createContext() });
  view.render();
  view.$('button').trigger('click');
  // The count of 1 shows that the handler ran with the view as `this` and that the new render
  // replaced the old button.
  expect(view.el.outerHTML).toBe('<section role="status" class="badge"><button>Taps: 1</button></section>');
  expect(view.model?.id).toBe('a1');
});

test('renders the fields of the metadata and keeps them up to date, and escapes their values', () => {
  const view = openDetail();
  expect(
    view
      .$('b')
      .get()
      .map((element) => element.innerHTML),
  ).toEqual(['Bakery &lt;i&gt;&amp; Co', 'New']);
  view.model?.set({ status: 'Open' });
  // `text()` decodes the entities, so the name appears as it was set, followed directly by the new
  // status.
  expect(view.$el.text()).toBe('Bakery <i>& CoOpen');
  // The metadata lists this field by name only, so its type has to come from elsewhere.
  expect(view.getField('status', view.model)?.def.type).toBe('enum');
});

function fail(): never {
  throw new Error('broken');
}

class FailingStart extends Field {
  /**
   * Throws while the field is being created, so `createField` puts a substitute in its place that
   * throws the same error on rendering. The other two classes are created normally and fail later.
   */
  override initialize(): never {
    return fail();
  }
}

class FailingFormat extends Field {
  override format(): never {
    return fail();
  }
}

class FailingTemplate extends Field {
  override _loadTemplate(): void {
    this.template = fail;
  }
}

test.each([FailingStart, FailingFormat, FailingTemplate])(
  '%o does not affect the other fields, and the user is told',
  (FailingField) => {
    // Fields are created in the order of the metadata, so the failing class goes to `name`. Later
    // calls return undefined, which selects the normal class for `status` and for the substitute.
    app.componentRegistry.getFieldClass = vi.fn().mockReturnValueOnce(FailingField);
    const view = openDetail();
    expect(view.$el.text()).toBe('New');
    expect(app.error.handleRenderError).toHaveBeenCalledWith(view, '_renderField', view.getField('name'));
    // The failed field stays blank after a change too, while its neighbour follows the record.
    view.model?.set({ name: 'Mill', status: 'Open' });
    expect(view.$el.text()).toBe('Open');
  },
);

test('a field shows the value that another one has set while the view was drawn', () => {
  class StatusField extends Field {
    override format(value: unknown): unknown {
      // By now the `name` field has been drawn with the old value, so it has to be drawn again.
      this.model.set('name', 'Mill');
      return value;
    }
  }
  app.componentRegistry.getFieldClass = vi.fn().mockReturnValueOnce(Field).mockReturnValueOnce(StatusField);
  expect(openDetail().$el.text()).toBe('MillNew');
});

test('leaves no listeners behind after it is opened and closed many times', () => {
  const context = createContext();
  const sources = [app.events, context, context.get('model'), context.get('collection')];
  const before = sources.map(countListeners);
  for (let round = 0; round < 20; round += 1) {
    const view = openDetail(context);
    view.render();
    // Without this check, the final comparison would also pass if the view had never listened to
    // anything.
    expect(sources.map(countListeners)).not.toEqual(before);
    document.body.append(view.el);
    view.dispose();
    // A second disposal must do no harm, and rendering afterwards must refuse with false.
    view.dispose();
    expect(view.render()).toBe(false);
  }
  expect(sources.map(countListeners)).toEqual(before);
  expect(document.querySelector('b')).toBeNull();
});

function countListeners(source?: Emitter): number {
  // `_events` holds a list of handlers under each event name, so the flattened length is the
  // total.
  const handlers = Object.values(membersOf(membersOf(source)._events));
  return handlers.flat().length;
}

test.each<[string, (context: Context) => void, string]>([
  ['an answer', () => lastRequest().answer({ id: 'a1', name: 'Mill' }), 'loaded Mill'],
  ['a failure', () => lastRequest().fail(500), 'failed with 500'],
  ['an abort', (context) => context.get('model')?.abortFetchRequest(), 'loaded nothing'],
])('the load promise settles after %s', async (_end, finish, outcome) => {
  const context = createContext();
  const loading = openDetail(context).loadData();
  // Has to follow `loadData`, because the request to answer, fail or abort exists only from then
  // on.
  finish(context);
  // Both outcomes become text, so the single `resolves` below also covers the rejected load.
  const ended = loading.then(
    (results) => `loaded ${Array.isArray(results) ? results[0].get('name') : 'nothing'}`,
    (error) => `failed with ${error.status}`,
  );
  await expect(ended).resolves.toBe(outcome);
});

test('the load promise settles at once when there is nothing to load or the user has no access', async () => {
  const context = createContext();
  const view = openDetail(context);
  const first = view.loadData();
  // The first request is still open, so this call has nothing to load. If its promise waited for
  // an answer, the test would hang here, before the answer is given.
  await view.loadData();
  lastRequest().answer({ id: 'a1' });
  await first;
  // Otherwise the finished first load could be the reason why nothing is fetched, instead of the
  // missing access.
  context.resetLoadFlag();
  app.acl.hasAccess = () => false;
  await view.loadData();
  expect(context.isDataFetched()).toBe(false);
});

test('stays empty when the user may not see it', () => {
  app.acl.hasAccessToModel = (action) => action !== 'detail';
  const view = app.view.createView({ name: 'detail', context: createContext(), meta: META, primary: true });
  view.render();
  expect(view.el.childNodes).toHaveLength(0);
  expect(app.error.handleRenderError).toHaveBeenCalledWith(view, 'view_render_denied');
});

test.each<[string, string, ViewMetadata, string]>([
  ['the template that the metadata names', 'record', { template: 'special' }, 'special'],
  [
    'otherwise the template with the name of the view',
    'record',
    { template: 'missing', type: 'special' },
    'record',
  ],
  ['otherwise the template with the type of the view', 'missing', { type: 'special' }, 'special'],
  ['the template of the module first', 'card', {}, 'card of Accounts'],
  ['no template when none exists', 'missing', {}, ''],
])('takes %s', (_choice, name, meta, expected) => {
  // Replaces the registry from `beforeEach`, so `detail` is gone and the names in the table decide
  // alone. For `card`, the module comes from the context, and `card.Accounts` is tried before
  // `card`.
  setUpApp({ special: 'special', record: 'record', card: 'card', 'card.Accounts': 'card of Accounts' });
  const view = app.view.createView({ name, context: createContext(), meta });
  view.render();
  expect(view.$el.text()).toBe(expected);
});

test('changes to the metadata of one view do not affect others with the same metadata', () => {
  // Both views receive the same `META` object. If `setFieldMeta` wrote into it, the second view
  // would also report true, and later tests would start with changed metadata.
  const [view, other] = [openDetail(), openDetail()];
  view.setFieldMeta('name', { required: true });
  expect([view, other].map((each) => each.getFieldMeta('name')?.required)).toEqual([true, undefined]);
});

test('a listener can cancel showing the view', () => {
  const view = openDetail();
  const onShow = vi.fn();
  view.on('show', onShow);
  // The view must be hidden first, so that the remaining `hide` class proves that `show` was
  // stopped.
  view.hide();
  view.before('show', () => false);
  expect(view.show()).toBe(false);
  expect(view.$el.hasClass('hide')).toBe(true);
  expect(onShow).not.toHaveBeenCalled();
});
