/*
 * Tests a screen that holds two lists, document merges and templates, and shows one of them.
 * Before each test, a new screen is opened on a stubbed `app` and its first request is awaited, so
 * a test begins by answering or by moving on. The stubs make effects visible: `header` collects
 * what the screen sets there, and `step` is the navigation step that the screen finds when it is
 * shown again.
 */
import '../../styles';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NavigationInitiator } from '../../app/navigation/navigation-initiator';
import type { Initiator } from '../../app/screens/navigation-target';
import { app } from '../../framework/app';
import { lastRequest, requests } from '../../framework/records/test-app';
import { SwitchAction } from '../actions/switch-action';
import { FilteredListView } from '../list/filtered-list-view';
import { answerPage, setUpLists } from '../list/test-list';
import { DocumentMergesListView } from './document-merges-list-view';

const { GENERIC, BACK, UP } = NavigationInitiator;

/**
 * The icon is set through a function but lands in the same object as the title, so both can be
 * compared at once. The object is shared by the tests and is not reset between them.
 */
const header = { title: '', icon: '', setQuickActionIcon: (icon: string) => Object.assign(header, { icon }) };
let step: { initiator: Initiator };
let screen: DocumentMergesListView;

beforeEach(async () => {
  setUpLists();
  Object.assign(app.config, { modules: { ...app.config.modules, readonlyModules: [] } });
  const { Accounts } = app.metadata.getModules();
  // Both modules borrow the metadata of Accounts. This has to happen before the models are
  // declared on the next line.
  Object.assign(app.metadata.getModules(), { DocumentMerges: Accounts, DocumentTemplates: Accounts });
  app.data.declareModels();
  app.componentRegistry.registerComponent({ baseType: 'list', cmp: FilteredListView });
  step = { initiator: GENERIC };
  // `step` is read at each call, so a test may replace it or change it in place.
  Object.assign(app, { navigation: { history: { getCurrentStep: () => step, getCurrentUrl: () => '' } } });
  Object.assign(app.lang, { getModuleName: (module: string) => module });
  Object.assign(app.controller, {
    updateHeader: (_screen: unknown, configure: (config: typeof header) => object) =>
      Object.assign(header, configure(header)),
  });
  screen = app.view.createView({ name: DocumentMergesListView, module: 'DocumentMerges' });
  document.body.replaceChildren(screen.el);
  screen.render();
  screen.onAfterShow();
  screen.loadData();
  await waitForRequest(1);
});
afterEach(() => screen.dispose());

/**
 * Polls, because a request can follow a switch with a delay. The first one is sent on opening, so
 * the first switch makes it 2.
 */
const waitForRequest = (count: number) => expect.poll(() => requests.length).toBe(count);
const switchLists = () => SwitchAction.getAction().handler?.(screen);
/**
 * Without `:visible`, names from a hidden list could be counted too.
 */
const getNames = () =>
  screen
    .$('.list-item__title:visible')
    .get()
    .map((title) => title.textContent);

test('switches between merges and templates, and loads the visible list', async () => {
  answerPage([{ id: 'm1', name: 'Offer to Ann' }]);
  expect(getNames()).toEqual(['Offer to Ann']);
  // The title names the list on show, the icon the one that a tap leads to.
  expect(header).toMatchObject({ title: 'DocumentMerges', icon: 'actions.switch-doc-templates' });

  switchLists();
  await waitForRequest(2);
  expect(lastRequest().line).toBe('read DocumentTemplates');
  answerPage([{ id: 't1', name: 'Offer' }]);
  expect(getNames()).toEqual(['Offer']);
  expect(header).toMatchObject({ title: 'DocumentTemplates', icon: 'actions.switch-doc-merges' });

  // Going back to the merges loads them again, although they were answered before.
  switchLists();
  await waitForRequest(3);
  expect(lastRequest().line).toBe('read DocumentMerges');
  expect(header.title).toBe('DocumentMerges');
});

// What counts is whether the step is a new one, and how it came about. The third and fourth cases
// have the same initiator, but only the fourth has a new step, and it starts with the merges
// again. Going up also brings a new step, yet the templates stay.
test.each<[what: string, list: string, move: () => void]>([
  ['goes back from a template', 'DocumentTemplates', () => Object.assign(step, { initiator: BACK })],
  ['goes up to the lists', 'DocumentTemplates', () => (step = { initiator: UP })],
  ['closes a screen on top', 'DocumentTemplates', () => {}],
  ['opens the screen again', 'DocumentMerges', () => (step = { initiator: GENERIC })],
])('after leaving the templates, a user who %s sees %s', (_what, list, move) => {
  switchLists();
  screen.onDetachFromDom();
  move();
  screen.onAfterShow();
  expect([screen.currentView?.module, header.title]).toEqual([list, list]);
});

/**
 * A finished merge. The last case below keeps its document and changes only the status, which
 * shows that the status decides.
 */
const made = { status: 'success', generated_document_id: 'd1' };

test.each<[what: string, merge: object, effect: string[], denied?: string]>([
  ['has created a document opens it', made, ['Documents/d1']],
  ['has created a document without access does nothing', made, [], 'Documents'],
  ['has failed says why', { status: 'error', message: 'No such field' }, ['No such field']],
  ['is still running does nothing', { ...made, status: 'processing' }, []],
])('a tap on a merge that %s', (_what, merge, effect, denied) => {
  // Addresses and messages go into one list, so a single comparison also shows that nothing else
  // happened.
  const effects: unknown[] = [];
  // Without a `denied` module, access is granted to every module.
  Object.assign(app.acl, { hasAccess: (_right: string, module: string) => module !== denied });
  Object.assign(app, { alert: { show: vi.fn((_key, { messages }) => effects.push(messages)) } });
  Object.assign(app.controller, { navigate: (address: string) => effects.push(address) });
  answerPage([{ id: 'm1', name: 'Offer to Ann', ...merge }]);
  screen.$('.list-item').trigger('click');
  expect(effects).toEqual(effect);
});
