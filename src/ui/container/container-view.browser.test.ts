import { beforeEach, expect, test, vi } from 'vitest';
import type { ComponentHeaderConfig } from '../../app/screens/header-config';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { app } from '../../framework/app';
import { TarvoView } from '../tarvo-view';
import { setUpApp } from '../test-app';
import { ContainerView } from './container-view';
import type { ViewDefinition } from './view-definition';

/** Everything that happens to the views, in order. */
let steps: string[] = [];

class Part extends TarvoView {
  override template = 'part';

  get mark(): string {
    return String(this.options.viewId);
  }

  #note(step: string): void {
    steps.push(`${this.mark} ${step}`);
  }

  override onAfterShow = () => this.#note('show');
  override onDetachFromDom = () => this.#note('detach');
  override bindGlobalEvents = () => this.#note('bind');
  override unbindGlobalEvents = () => this.#note('unbind');
  override onAppPause = () => this.#note('pause');

  override abortActiveRequests(): boolean {
    this.#note('abort');
    return this.mark === 'b';
  }

  override loadData(options?: object): Promise<unknown> {
    this.#note(`load ${JSON.stringify(options)}`);
    return this.options.failure ? Promise.reject(this.options.failure) : Promise.resolve(this.mark);
  }

  protected override _dispose(): void {
    this.#note('dispose');
    super._dispose();
  }
}

const DEFINITIONS = ['a', 'b', 'c'].map((viewId) => ({ viewId, view: Part }));

class Screen extends ContainerView {
  override onAppPause(): void {
    super.onAppPause();
    steps.push('own pause');
  }
}

function open(views: ViewDefinition[] = DEFINITIONS, options: object = {}): Screen {
  const screen = app.view.createView({
    name: Screen,
    views: views.map((definition) => ({ ...definition })),
    ...options,
  });
  screen.render();
  steps = [];
  return screen;
}

const getText = (view: TarvoView) => view.$el.text();

beforeEach(() => {
  setUpApp({
    part: '<b>{{mark}}</b>',
    frame: '<header></header>{{childViews "c" "a"}}<footer></footer>',
    all: '<div>{{childViews}}</div>',
  });
});

test('children follow the order of their definitions, or the places in the template', () => {
  expect(getText(open())).toBe('abc');
  expect(getText(open(DEFINITIONS, { template: 'all' }))).toBe('abc');
  const framed = open(DEFINITIONS, { template: 'frame' });
  expect([...framed.el.children].map(({ textContent }) => textContent)).toEqual(['', 'c', 'a', '']);
  expect(framed.$('.view-holder-hide').length).toBe(0);
});

test('children keep their places when one of them is disposed', () => {
  const screen = open();
  const [, second, third] = screen.getViews();
  if (second) screen.deleteView(second);
  expect(getText(screen)).toBe('ac');
  expect([screen.getViews().length, third && screen.getViewIndex(third)]).toEqual([2, 2]);
  expect(Object.keys(screen.viewRefs)).toEqual(['a', 'c']);
  screen.render();
  expect(getText(screen)).toBe('abc');
});

test.each(['all', undefined])(
  'after rendering again with the template %s, the children are still there and handle taps',
  (template) => {
    const onTap = vi.fn();
    const screen = open([{ viewId: 'a', view: Part, events: { 'click b': onTap } }], { template });
    const [child] = screen.getViews();
    screen.render();
    expect(screen.getViews()).toEqual([child]);
    screen.$('b').trigger('click');
    expect(onTap).toHaveBeenCalledTimes(1);
  },
);

test('a child that is created again by force replaces the old one', () => {
  const screen = open(DEFINITIONS, { template: 'all' });
  const old = screen.getViewById('b');
  const fresh = screen.createViewById('b', { forceCreation: true });
  expect([old?.disposed, screen.viewRefs.b === fresh, screen.createViewById('b') === fresh]).toEqual([
    true,
    true,
    true,
  ]);
  expect(screen.getViewIndex(fresh)).toBe(1);
  expect(() => screen.createViewById('z')).toThrow('"z"');
});

test('definitions can change: remaining children are kept, the others are disposed', () => {
  const screen = open();
  const [first, second, third] = screen.getViews();
  screen.initViewDefs({
    views: [
      { viewId: 'c', view: Part },
      { viewId: 'd', view: Part },
      { viewId: 'a', view: Part },
    ],
  });
  screen.render();
  expect(getText(screen)).toBe('cda');
  expect([second?.disposed, first?.disposed, third && screen.getViewIndex(third)]).toEqual([true, false, 0]);
});

test('a child has the options of its definition, and shares the rest with the container', () => {
  const data = {};
  const screen = open([{ name: 'list', view: Part, title: 'All' }], {
    data,
    module: 'Accounts',
    isRootScreen: true,
  });
  const child = screen.getViewById('list');
  expect(child?.options).toMatchObject({ title: 'All', isRootScreen: true, module: 'Accounts' });
  expect([child?.options.data === data, child?.context === screen.context]).toEqual([true, true]);
});

test.each<[step: string, run: (screen: Screen) => void, expected: string]>([
  ['pause', (screen) => screen.onAppPause(), 'a pause,b pause,c pause,own pause'],
  [
    'detach',
    (screen) => screen.onDetachFromDom(),
    'a unbind,b unbind,c unbind,a abort,b abort,c abort,a detach,b detach,c detach',
  ],
  ['dispose', (screen) => screen.dispose(), 'a dispose,b dispose,c dispose'],
])('%s reaches every child in order', (_step, run, expected) => {
  const screen = open();
  run(screen);
  expect(steps.join()).toBe(expected);
});

test('loads all children at once, and fails with the first that fails', async () => {
  await expect(open([]).loadData()).resolves.toEqual([]);
  await expect(open().loadData()).resolves.toEqual(['a', 'b', 'c']);
  const broken = open([
    { viewId: 'a', view: Part, failure: new Error('gone') },
    { viewId: 'b', view: Part },
  ]);
  await expect(broken.loadData({ forceFetch: true })).rejects.toThrow('gone');
  expect(steps).toEqual(['a load {"forceFetch":true}', 'b load {"forceFetch":true}']);
});

test('a load that was interrupted by leaving the screen resumes on return, unless the screen loads everything', async () => {
  const screen = open();
  screen.onDetachFromDom();
  screen.onAfterShow();
  await Promise.resolve();
  expect(steps.filter((step) => step.includes('load'))).toEqual(['b load {"forceFetch":true}']);
  screen.onDetachFromDom();
  steps = [];
  screen.onAfterShow();
  screen.loadData();
  await Promise.resolve();
  expect(steps.filter((step) => step.includes('load')).length).toBe(3);
});

test('the children can change the header, and the last one wins', () => {
  class Titled extends Part {
    headerConfig = this.options.header as ComponentHeaderConfig;
  }
  const screen = open([
    { viewId: 'a', view: Titled, header: { title: 'A', back: true } },
    { viewId: 'b', view: Titled, header: ({ title }: { title?: string }) => ({ title: `${title}B` }) },
    { viewId: 'c', view: Part },
  ]);
  expect(screen.headerConfig({ title: '', save: true })).toEqual({ title: 'AB', back: true, save: true });
});

test('an action goes to the children, then to the container; actions from children go on to the screen', () => {
  const screen = open();
  const [first, second, third] = screen.getViews();
  const handled = vi.fn();
  Object.assign(screen, { onHeaderSaveClick: () => 'own' });
  expect(screen.handleComponentAction('onHeaderSaveClick')).toBe('own');
  Object.assign(second ?? {}, { onHeaderSaveClick: () => 'second' });
  Object.assign(third ?? {}, { onHeaderSaveClick: handled });
  expect(screen.handleComponentAction('onHeaderSaveClick')).toBe('second');
  expect(handled).not.toHaveBeenCalled();
  screen.on('component:action', handled);
  first?.propagateComponentAction({ name: 'header:click' });
  expect(handled).toHaveBeenCalledWith({ name: 'header:click' });
  screen.proxyEvents('b', ['select', 'clear']);
  screen.on('clear', handled);
  second?.trigger('clear', 1, 2);
  expect(handled).toHaveBeenLastCalledWith(1, 2);
});

test('a single child can keep the user on the screen', () => {
  class Busy extends Part {
    onBeforeLeave({ callback }: LeaveQuestion): void {
      callback({ cancel: this.mark === 'b' });
    }
  }
  const callback = vi.fn();
  open(DEFINITIONS.map(({ viewId }) => ({ viewId, view: Busy }))).onBeforeLeave({ callback });
  expect(callback.mock.calls).toEqual([[{ cancel: true }]]);
});
