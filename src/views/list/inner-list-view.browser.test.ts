/*
 * Checks the list of records in a real browser, with real layout, scrolling and focus, while a
 * fake server collects the requests. A test opens a list, answers or fails the last request with
 * generated accounts, and then compares the page, the next request or the calls to the mocked app.
 * Accounts are numbered from a start value, so `makeAccounts(6, 19)` gives 19 to 24, and gaps,
 * repeats and order show in the names. Answers can also come in two steps, first from the device
 * and then from the server. Requests are counted from the start of each test, including the one
 * that opened the list.
 */
import '../../styles';
import { beforeEach, describe, expect, it, test, vi } from 'vitest';
import { createRefusal } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { EnumOptionsManager } from '../../framework/records/enum-options';
import { lastRequest, requests } from '../../framework/records/test-app';
import { OfflineBeanCollection } from '../../offline/offline-records';
import { webDialogs } from '../../ui/overlays/web-dialogs';
import type { InnerListView } from './inner-list-view';
import { answerFromDevice, answerPage, makeAccounts, openList, setUpLists } from './test-list';

let list: InnerListView;

beforeEach(setUpLists);

/** Opens a list with the given number of accounts. */
async function open(count: number, next = -1, options = {}): Promise<void> {
  // `openList` returns with its request still open, so tests that need the loading state call it
  // directly. A `next` of -1 means that the list is complete, otherwise it is the offset of the
  // following page.
  list = await openList(options);
  answerPage(makeAccounts(count), next);
}

function getNames(): string[] {
  return [...document.querySelectorAll('.list-item__title')].map((title) => title.textContent ?? '');
}

/** The texts of the first item, by position. */
function getTexts(): string[] {
  const places = document.querySelectorAll(
    '.list-item:first-child :is(.list-item__badge, .list-item__title, .list-item__line, .list-item__side)',
  );
  // Joins the parts with spaces, as neighbouring elements have no space between their texts. The
  // city and the number would otherwise read "Porto1,200".
  return [...places].map((place) =>
    [...place.childNodes]
      .map((part) => part.textContent?.trim())
      .join(' ')
      .trim(),
  );
}

/**
 * `offsetParent` is null when the element or one of its ancestors isn't displayed, and undefined
 * when the element is missing. The loose comparison treats both as not shown.
 */
function isShown(selector: string): boolean {
  return document.querySelector<HTMLElement>(selector)?.offsetParent != null;
}

/**
 * Does nothing when the element is missing, unlike `find`, which throws. A test has to check the
 * effect of the click.
 */
function click(selector: string): void {
  document.querySelector<HTMLElement>(selector)?.click();
}

function find(selector: string): HTMLElement {
  const element = document.querySelector<HTMLElement>(selector);
  if (!element) throw new Error(`There is no ${selector}`);
  return element;
}

describe('an item', () => {
  it('shows the fields of the layout, formatted as the user prefers', async () => {
    await open(1);
    expect(getTexts()).toEqual(['A0', 'Account 0', 'Porto 1,200', '2026-03-05 10:25 Just met']);
  });

  it.each([
    ['beside', 14],
    ['below', 22],
  ])('shows the date and state %s the name with letters of %i px on a narrow phone', async (place, size) => {
    const { style } = document.documentElement;
    style.fontSize = `${size}px`;
    await open(1);
    find('.pane').style.width = '320px';
    const [main, side] = ['main', 'side'].map((part) => find(`.list-item__${part}`).getBoundingClientRect());
    // The style belongs to the whole document, so it is reset before the check. A failing check
    // would otherwise leave the letters large for later tests.
    style.fontSize = '';
    expect(Number(side?.top) >= Number(main?.bottom)).toBe(place === 'below');
  });

  it('shows a part of every value, however long the others are', async () => {
    list = await openList();
    find('.pane').style.width = '390px';
    const city = 'Llanfairpwllgwyngyll by the Menai Strait';
    answerPage(makeAccounts(1).map((account) => ({ ...account, city, status: 'Waiting for the customer' })));
    const { right } = find('.list-item__main').getBoundingClientRect();
    // Measures each value only up to the right edge of the main part, since what lies beyond it
    // doesn't count as visible. A value from 60 to 400 px with the edge at 250 counts as 190.
    const widths = [...document.querySelectorAll('.list-item__line > *')].map(
      (value) => Math.min(right, value.getBoundingClientRect().right) - value.getBoundingClientRect().left,
    );
    expect(widths.map((width) => width > 30)).toEqual([true, true]);
  });

  it('shows names literally, even if they contain markup', async () => {
    list = await openList();
    const names = ['<img src=x onerror="window.hacked = true">', 'مخبز الميناء', ''];
    // The ids contain a quote and a bracket, which would break an attribute selector built from
    // them without escaping. The click below shows that the item still finds its record.
    answerPage(names.map((name, index) => ({ id: `"]${index}`, name })));
    // The empty name falls back to the module, so the item keeps a title to press.
    expect(getNames()).toEqual([names[0], names[1], 'Accounts']);
    expect(document.querySelector('.items img')).toBeNull();
    click('.list-item:nth-child(2)');
    expect(app.controller.navigate).toHaveBeenCalledOnce();
  });

  it('shows the label of a dropdown value that only the server knows', async () => {
    Object.assign(app.metadata.getField({ module: 'Accounts', name: 'status' }) ?? {}, {
      options: undefined,
    });
    // A fresh manager knows no labels from earlier tests. Both changes come before the list opens,
    // so that drawing the value has to ask the server.
    app.enumOptionsManager = new EnumOptionsManager();
    list = await openList();
    answerPage([{ id: 'a1', status: 'New' }]);
    // This is no longer the request for the page: drawing the item has already sent one for the
    // labels.
    lastRequest().answer({ New: 'Just met' });
    await expect.poll(() => getTexts().at(-1)).toBe('Just met');
  });

  it('lets fields of extensions render themselves, even in the title', async () => {
    class StarredField extends app.view.TarvoField {
      override format(value: unknown): string {
        return `${value} *`;
      }
    }
    app.customizationApi.register(StarredField, { metadataType: 'name' });
    await open(1);
    expect(getNames()).toEqual(['Account 0 *']);
    // The label of the menu button has the name too, so a field that draws itself must not leave
    // it without one.
    expect(find('.list-item .grip').ariaLabel).toContain('Account 0');
  });

  it('opens its record if the user may see it', async () => {
    await open(2);
    app.controller.getScreenContextRoot = () => 'Search';
    click('.list-item:nth-child(2) .list-item__title');
    expect(app.controller.navigate).toHaveBeenCalledWith({
      url: 'Search/Accounts/a1',
      initiator: { name: 'LIST' },
    });
    // Refuses only the view action. The count below stays at one, so the second click didn't
    // navigate.
    app.acl.hasAccessToModel = (action) => action !== 'view';
    click('.list-item');
    expect(app.controller.navigate).toHaveBeenCalledOnce();
  });

  it('can run another action instead', async () => {
    const onItemClick = vi.fn();
    await open(1, -1, { onItemClick });
    click('.list-item');
    // The callback gets the very record of the collection, not a copy, so changes to it reach the
    // list.
    expect(onItemClick.mock.calls[0]?.[0]).toBe(list.collection.at(0));
    expect(app.controller.navigate).not.toHaveBeenCalled();
  });
});

describe('pages', () => {
  it('are added without redrawing the existing items', async () => {
    await open(20, 20);
    const first = find('.list-item');
    click('.show-more-bottom-btn button');
    // The page starts with the last record of the list.
    expect(lastRequest().params).toMatchObject({ offset: 19, max_num: 21, view: 'list' });
    // The answer has accounts 19 to 24. Account 19 is already in the list and only confirms that
    // the page continues it, so five are added and 25 remain.
    answerPage(makeAccounts(6, 19));
    expect(getNames()).toHaveLength(25);
    expect(find('.list-item')).toBe(first);
    expect(isShown('.show-more-bottom-btn')).toBe(false);
  });

  it('load one at a time near the end, and after an error only when the user asks', async () => {
    app.config.infiniteScrollEnabled = true;
    await open(20, 20);
    // Twenty items fill the pane, so nothing more is loaded before the user scrolls.
    expect(requests).toHaveLength(1);
    const scroller = find('.easy-scroller-holder');
    scroller.scrollTop = 600;
    await expect.poll(() => requests.length).toBe(2);
    // Scrolls once while the page is loading and once after it has failed. Neither may send a
    // request, so the count stays at two.
    scroller.scrollTop = 700;
    await new Promise(requestAnimationFrame);
    lastRequest().fail(500);
    scroller.scrollTop = 750;
    await new Promise(requestAnimationFrame);
    expect(requests).toHaveLength(2);
    expect(getNames()).toHaveLength(20);
    expect(isShown('.list-error')).toBe(false);
    click('.show-more-bottom-btn button');
    lastRequest().fail(500);
    // The third argument of the handler holds the options. A failure caused by scrolling doesn't
    // force an alert, but one after a press of the button does, because the user is waiting for
    // it.
    const alerts = vi
      .mocked(app.error.handleHttpError)
      .mock.calls.map(([, , options]) => options?.forceAlert);
    expect(alerts).toEqual([false, true]);
    click('.show-more-bottom-btn button');
    answerPage(makeAccounts(21, 19), 40);
    expect(getNames()).toHaveLength(40);
  });

  it('skip no record after the user has deleted one', async () => {
    await open(20, 20);
    await list._deleteRecord(list.collection.models[3] ?? app.data.createBean('Accounts'));
    lastRequest().answer({ id: 'a3' });
    list.paginateBottom();
    // After the deletion 19 records are left, so the next page starts at 19. One less for the
    // overlap gives 18. An offset of 19 would skip the check that the page continues the list.
    expect(lastRequest().params).toMatchObject({ offset: 18 });
  });

  it('skip no record after colleagues have deleted some, and the user keeps their place', async () => {
    await open(20, 20);
    const scroller = find('.easy-scroller-holder');
    scroller.scrollTop = 300;
    const getTop = () => find('[data-id="a10"]').getBoundingClientRect().top;
    const top = getTop();
    click('.show-more-bottom-btn button');
    // The accounts 0 to 2 are gone, so the page doesn't start with account 19.
    answerPage(makeAccounts(21, 22), 40);
    // A page without account 19 isn't added, as records between would be missing. The list asks
    // for its 20 records plus a page of 20 from the top instead, and bypasses the device.
    expect(getNames()).toHaveLength(20);
    expect(lastRequest().params).toMatchObject({ max_num: 40, skipOfflineRead: true });
    expect(lastRequest().params).not.toHaveProperty('offset');
    lastRequest().fail(500);
    // The failed reload leaves the list as it was and isn't repeated by itself. The button below
    // starts it again.
    expect([requests.length, getNames().length]).toEqual([3, 20]);
    click('.show-more-bottom-btn button');
    answerPage(makeAccounts(40, 3), 40);
    expect([getNames()[0], getNames().at(-1)]).toEqual(['Account 3', 'Account 42']);
    // The precision of 0 allows a difference of less than half a pixel.
    expect(getTop()).toBeCloseTo(top, 0);
  });

  it('show no record twice after colleagues have added some', async () => {
    await open(20, 20);
    list.paginateBottom();
    // The page has accounts 17 to 37. Three of them are known, so 18 are added to the 20. It
    // includes account 19, the last of the list, so nothing has to be reloaded yet.
    answerPage(makeAccounts(21, 17), 40);
    expect(new Set(getNames()).size).toBe(38);
    expect(getNames()).toHaveLength(38);
    expect(requests).toHaveLength(2);
    list.paginateBottom();
    // Adds accounts 38 to 41, which makes 42. The server's offset was 40 when the list had 38
    // records, so two are missing above, and the reload asks for 42 + 2 = 44.
    answerPage(makeAccounts(5, 37));
    // The list looks complete now, but lacks the new accounts.
    expect(lastRequest().params).toMatchObject({ max_num: 44, skipOfflineRead: true });
    answerPage([...makeAccounts(2, 100), ...makeAccounts(42)]);
    expect(getNames()).toHaveLength(44);
    expect(requests).toHaveLength(4);
  });

  it('skip no record when the list shifts again at the same place', async () => {
    await open(60, 60);
    list.paginateBottom();
    // Starts at account 60 where 59 was expected, so the list reloads, and the next answer is for
    // that reload.
    answerPage(makeAccounts(21, 60), 80);
    answerPage(makeAccounts(60, 21), 80);
    list.paginateTop();
    answerPage(makeAccounts(60, 1), 60);
    list.paginateBottom();
    // The earlier shift at this offset must not end the overlap. The request still starts one
    // record before 60 and asks for one more than a page, so a new shift can be noticed.
    expect(lastRequest().params).toMatchObject({ offset: 59, max_num: 21 });
  });

  it('are added as they are when the server never continues the list', async () => {
    await open(20, 20);
    list.paginateBottom();
    answerPage(makeAccounts(20, 20), 40);
    // The reload brings the same 20 records, so the list has not shifted and another reload would
    // not help. From then on the list asks without the overlap, at offset 20 for 20 records, and
    // accepts what comes.
    answerPage(makeAccounts(20), 20);
    list.paginateBottom();
    expect(lastRequest().params).toMatchObject({ offset: 20, max_num: 20 });
    answerPage(makeAccounts(20, 20));
    expect(getNames()).toHaveLength(40);
  });

  it('drop old records, and the last item keeps its position', async () => {
    await open(60, 60);
    const scroller = find('.easy-scroller-holder');
    // A value beyond the end is clamped by the browser, so this scrolls to the bottom.
    scroller.scrollTop = 100_000;
    const top = find('[data-id="a59"]').getBoundingClientRect().top;
    list.paginateBottom();
    answerPage(makeAccounts(21, 59), 80);
    // The 20 new records would make 80, but the list keeps 60 and drops accounts 0 to 19. The
    // scroll position has to make up for their height, or the last item would jump.
    expect(getNames()).toHaveLength(60);
    expect(getNames()[0]).toBe('Account 20');
    expect(find('[data-id="a59"]').getBoundingClientRect().top).toBeCloseTo(top, 0);

    click('.show-more-top-btn button');
    expect(lastRequest().params).toMatchObject({ max_num: 60 });
    // The dropped records are loaded by asking for the first 60 again, without an offset, so
    // account 0 leads the list and the top button goes away.
    expect(lastRequest().params).not.toHaveProperty('offset');
    answerPage(makeAccounts(60), 60);
    expect(getNames()[0]).toBe('Account 0');
    expect(isShown('.show-more-top-btn')).toBe(false);
  });

  it('load dropped records when the user scrolls up, but not when the keyboard focus moves there', async () => {
    app.config.infiniteScrollEnabled = true;
    app.config.fetchLimit.maxInfinitePageSize = 60;
    // A next offset of 80 with only 60 records means that 20 are missing at the top, so the button
    // for earlier records is available.
    await open(60, 80);
    const scroller = find('.easy-scroller-holder');
    const button = find('.show-more-top-btn button');
    // The scroll event fires in the next frame. After that, the newly visible items report their sizes.
    const settle = async () => {
      for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
    };
    const scrollTo = async (position: number) => {
      scroller.scrollTop = position;
      await settle();
    };
    await scrollTo(500);
    // The browser scrolls a focused button into view, which moves the list to the top just as the
    // user would. This must not load, or moving through the page by keyboard would change the
    // list.
    button.focus();
    expect(scroller.scrollTop).toBe(0);
    await settle();
    expect(requests).toHaveLength(1);
    button.blur();
    await scrollTo(500);
    await scrollTo(0);
    expect(requests).toHaveLength(2);
  });

  it('grow to 500 records, and the last page costs no more than the first', async () => {
    app.config.infiniteScrollEnabled = true;
    await open(480, 480);
    // The spy starts after the first 480 items have been drawn, so 20 calls mean that only the new
    // ones were drawn.
    const drawn = vi.spyOn(list, 'getListItemTpl');
    list.paginateBottom();
    answerPage(makeAccounts(21, 479));
    expect(getNames()).toHaveLength(500);
    expect(drawn).toHaveBeenCalledTimes(20);
  });
});

describe('a list without records', () => {
  it('shows placeholders, then that there are no records', async () => {
    list = await openList();
    expect(isShown('.list-loading')).toBe(true);
    answerPage([]);
    expect(isShown('.list-loading')).toBe(false);
    expect(isShown('.no-records-found')).toBe(true);
  });

  it('says that other records need a connection', async () => {
    // Set before the list opens, so that the empty answer arrives while there is no connection.
    app.network.type = 'none';
    list = await openList();
    answerPage([]);
    expect(find('.no-records-found').textContent).toMatch(
      /LBL_MOBILE_NOTHING_ON_DEVICE\s+ERR_MOBILE_INTERNET/,
    );
  });

  it('says when a filter is the reason', async () => {
    list = await openList();
    answerPage([]);
    expect(find('.no-records-found').textContent).not.toContain('LBL_MOBILE_NOTHING_FITS_HINT');
    // Here `filter` is empty and only `my_items` narrows the list, so the hint can't depend on
    // `filter` alone.
    list.setCurrentState({ order_by: 'name:asc', filter: [], my_items: true });
    list.loadData({ forceFetch: true });
    await expect.poll(() => requests.length).toBe(2);
    answerPage([]);
    expect(find('.no-records-found').textContent).toContain('LBL_MOBILE_NOTHING_FITS_HINT');
  });

  // The 403 here has no error code in its body, so it counts as failed loading that can be
  // retried. With the code `not_authorized`, the list shows its error box instead, as the next
  // test checks.
  it.each([
    ['the server fails', 500],
    ['a proxy refuses the request', 403],
  ])('says that loading failed when %s, and tries again', async (_what, status) => {
    list = await openList();
    lastRequest().fail(status);
    expect(isShown('.list-error')).toBe(true);
    click('.list-error__retry');
    expect(app.alert.dismissAll).toHaveBeenCalledWith('error');
    await expect.poll(() => requests.length).toBe(2);
    expect(isShown('.list-loading')).toBe(true);
    answerPage(makeAccounts(1));
    expect(getNames()).toEqual(['Account 0']);
  });

  it('says when the user may not see it', async () => {
    list = await openList();
    lastRequest().fail(403, { error: 'not_authorized' });
    expect(isShown('.error-box')).toBe(true);
    list.loadData({ forceFetch: true });
    await expect.poll(() => requests.length).toBe(2);
    answerPage(makeAccounts(1));
    expect(getNames()).toEqual(['Account 0']);
  });

  it('asks by name before deleting a record, and says when it was the last one', async () => {
    await open(1);
    await list._deleteRecord(list.collection.at(0) ?? app.data.createBean('Accounts'));
    expect(vi.mocked(app.dialogs.showConfirm).mock.lastCall?.[1]).toEqual({
      title: 'Account 0',
      action: 'LBL_DELETE_BUTTON',
      isDestructive: true,
    });
    // Confirming the question only sends the request. The item stays until the server has
    // answered, so a refused deletion would not have hidden it.
    expect(getNames()).toHaveLength(1);
    lastRequest().answer({ id: 'a0' });
    expect(isShown('.no-records-found')).toBe(true);
  });
});

describe("a list that shows the device's records first", () => {
  const page = { records: makeAccounts(20), next_offset: 20 };
  const isMarked = () => isShown('.list-partial');

  /** The device has two of the records. */
  async function openFromDevice() {
    // The two records are accounts 15 and 16, from the middle of the server's first page, so
    // taking over the server's order is visible. The returned function delivers the second step of
    // the answer. The bound events are needed by the test in which the connection returns.
    list = await openList();
    list.bindGlobalEvents();
    return answerFromDevice(makeAccounts(2, 15));
  }

  it("takes over the server's records and their order, and shows until then that it is still loading", async () => {
    const tell = await openFromDevice();
    const isLoading = () => isShown('.list-loading');
    expect([getNames(), isLoading(), isMarked()]).toEqual([['Account 15', 'Account 16'], true, false]);
    await tell({ part: 'answered', page });
    expect([getNames()[0], getNames().length]).toEqual(['Account 0', 20]);
    expect([isLoading(), isMarked()]).toEqual([false, false]);
    list.paginateBottom();
    expect(lastRequest().params).toMatchObject({ offset: 19 });
    // Without a connection, the next records come from the device. These may be from further down the list.
    lastRequest().answer({ records: makeAccounts(2, 50), next_offset: -1, isOfDevice: true });
    // A server's page that lacks account 19 would cause a reload. A page of the device is added as
    // it is: 20 + 2 = 22 records and still two requests.
    expect([getNames().length, requests.length]).toEqual([22, 2]);
  });

  // The server sends accounts 0 to 15, so the selected a16 is missing. With -1 the list is
  // complete and a16 can't be in it. With 16 there is another page that may have it, so it stays
  // selected.
  it.each([
    ['deselects a record that the server no longer has in the list', -1, ['a16'], []],
    ["keeps a record selected that can be on the server's next page", 16, [], ['a16']],
  ])('%s', async (_what, next_offset, deselected, unloaded) => {
    const tell = await openFromDevice();
    const heard = vi.fn();
    list.on('multiselect:remove', heard);
    const collection = app.data.createBeanCollection('Accounts', [{ id: 'a15' }, { id: 'a16' }]);
    list.onToggleMultiSelectMode(true, { collection });
    await tell({ part: 'answered', page: { records: makeAccounts(16), next_offset } });
    expect(heard.mock.calls.map(([{ id }]) => id)).toEqual(deselected);
    // Before an action, the app asks the server about these.
    if (unloaded.length) expect(list.getUnloadedSelection()).toEqual(unloaded);
  });

  it("keeps the user's place when the server has new records above it", async () => {
    list = await openList();
    const tell = answerFromDevice(makeAccounts(20));
    const getTop = () => find('[data-id="a10"]').getBoundingClientRect().top;
    find('.easy-scroller-holder').scrollTop = 300;
    // The list gets the scroll event in the next frame. Without this wait, the answer could arrive
    // before the list knows where the user is.
    await new Promise(requestAnimationFrame);
    const top = getTop();
    await tell({
      part: 'answered',
      page: { records: [...makeAccounts(2, 50), ...makeAccounts(20)], next_offset: -1 },
    });
    expect(getNames()[0]).toBe('Account 50');
    expect(getTop()).toBeCloseTo(top, 0);
  });

  it('keeps the menu of an item open when the server has the same records', async () => {
    // Has to be finished before the list opens: the models are declared again so that they use the
    // other collection class.
    Object.assign(app.config, { offline: { customOfflineModules: ['Accounts'] } });
    Object.assign(app.data, { beanCollection: OfflineBeanCollection });
    app.data.reset();
    app.data.declareModels();
    list = await openList();
    const tell = answerFromDevice(makeAccounts(2));
    click('.grip');
    await tell({ part: 'answered', page: { records: makeAccounts(2), next_offset: -1 } });
    expect(list.contextMenu?.isOpened()).toBe(true);
  });

  it('follows what the user does with a record, also if the server has meanwhile answered with another order', async () => {
    list = await openList();
    const tell = answerFromDevice(makeAccounts(3));
    const [first, second] = list.collection.models;
    // Each request is saved right after it is sent, because `lastRequest` moves on. With `wait`,
    // the second record stays until the server has confirmed its removal.
    first?.favorite(true);
    const favorite = lastRequest();
    second?.destroy({ relate: true, wait: true });
    const unlinking = lastRequest();
    await tell({ part: 'answered', page: { records: makeAccounts(3).reverse(), next_offset: -1 } });
    // Both answers belong to records taken before the order changed, and must still reach the
    // visible list. From the reversed order 2, 1, 0 only account 1 goes.
    favorite.answer({ id: first?.id, my_favorite: true });
    unlinking.answer({});
    expect(getNames()).toEqual(['Account 2', 'Account 0']);
    expect(list.collection.get('a0')?.get('my_favorite')).toBe(true);
  });

  it('keeps the menu of an item open until its record is gone, whatever the server answers for others', async () => {
    await open(3);
    const [first, second] = list.collection.models;
    first?.favorite(true);
    click('.list-item:nth-child(2) .grip');
    // The answer changes the first item while the menu of the second is open. Redrawing the whole
    // list here would close that menu.
    lastRequest().answer({ id: first?.id, my_favorite: true });
    expect(list.contextMenu?.isOpened()).toBe(true);
    list.receiveSyncData({ id: second?.id }, undefined, { method: 'delete' });
    expect(list.contextMenu?.isOpened()).toBe(false);
  });

  it.each(['missing', 'failed'] as const)(
    'says that there may be more records when the server is %s, and loads when it is shown again',
    async (part) => {
      // The outer await waits for the server's part, the inner one for the opened list. Both
      // outcomes leave only the device's records, so the list stays marked and offers more.
      await (await openFromDevice())({ part });
      expect([isMarked(), isShown('.show-more-bottom-btn')]).toEqual([true, true]);
      list.onDetachFromDom();
      list.onAfterShow();
      await expect.poll(() => requests.length).toBe(2);
      answerPage(page.records, 20);
      expect([getNames().length, isMarked()]).toEqual([20, false]);
      // Once the server has answered, showing the list again is no reason to load, so the count
      // stays at two.
      list.onAfterShow();
      await list.loadData();
      expect(requests).toHaveLength(2);
    },
  );

  it('loads when the connection returns, and starts from the first page when the user asks for more', async () => {
    await (await openFromDevice())({ part: 'missing' });
    const [first] = list.collection.models;
    app.events.trigger('network:changed');
    await expect.poll(() => requests.length).toBe(2);
    const tell = answerFromDevice(makeAccounts(2, 15));
    expect(isShown('.list-loading')).toBe(true);
    // A question about this record may be open.
    expect(list.collection.first()).toBe(first);
    await tell({ part: 'failed' });
    click('.show-more-bottom-btn button');
    await expect.poll(() => requests.length).toBe(3);
    // The two records of the device tell nothing about the position in the server's list. An
    // offset derived from them would skip records, so the request starts from the top.
    expect(lastRequest().params).toMatchObject({ max_num: 20 });
    expect(lastRequest().params).not.toHaveProperty('offset');
  });

  it('passes on why the server failed when the device has no records', async () => {
    const error = createRefusal(404);
    list = await openList();
    await answerFromDevice([])({ part: 'failed', error });
    const [told, , options] = vi.mocked(app.error.handleHttpError).mock.lastCall ?? [];
    expect([told, options?.forceAlert, isShown('.list-error')]).toEqual([error, true, true]);
  });

  it('keeps its scroll position when the user left before the server answered', async () => {
    const tell = await openFromDevice();
    // False because the list already has records and keeps them. The late answer is then ignored,
    // which is why two names remain, and the list loads again when it is shown.
    expect(list.abortActiveRequests()).toBe(false);
    await tell({ part: 'answered', page });
    expect(getNames()).toHaveLength(2);
    list.onAfterShow();
    await expect.poll(() => requests.length).toBe(2);
  });

  it('refreshes when the server answers, and says so when it does not', async () => {
    await open(20, 20);
    const onEnd = vi.fn();
    list.loadData({ forceFetch: true, byPtr: true }).then(onEnd);
    await expect.poll(() => requests.length).toBe(2);
    const tell = answerFromDevice(page.records, 20);
    // Gives a promise that settles too early the time to do so. The device's records alone must
    // not end a refresh, as the user asked for the server's.
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(onEnd).not.toHaveBeenCalled();
    await tell({ part: 'failed' });
    await expect.poll(() => onEnd.mock.calls.length).toBe(1);
    const { mock } = vi.mocked(app.alert.show);
    expect(mock.lastCall?.[1]).toMatchObject({ level: 'error' });
    expect(getNames()).toHaveLength(20);
    const { length } = mock.calls;
    list.loadData({ forceFetch: true, byPtr: true });
    await expect.poll(() => requests.length).toBe(3);
    // The failure has been reported elsewhere, so the list adds no alert and the number of calls
    // stays the same.
    await answerFromDevice(page.records, 20)({ part: 'failed', isReported: true });
    expect(mock.calls).toHaveLength(length);
  });
});

describe('leaving a list', () => {
  it('cancels its request, and loads again when the user returns', async () => {
    list = await openList();
    // True tells that loading was canceled while the list had nothing to show, and the
    // placeholders go. The second of the two calls below returns false, as nothing is left to
    // cancel.
    expect(list.abortActiveRequests()).toBe(true);
    expect(lastRequest().aborted).toBe(true);
    expect(isShown('.list-loading')).toBe(false);
    list.loadData();
    await expect.poll(() => requests.length).toBe(2);
    expect(list.abortActiveRequests()).toBe(true);
    expect(list.abortActiveRequests()).toBe(false);
  });

  it('while a page loads keeps the records and loads the page later', async () => {
    app.config.infiniteScrollEnabled = true;
    await open(5, 5);
    // Five items don't fill the pane, so the next page is requested without any scrolling.
    expect(requests).toHaveLength(2);
    expect(list.abortActiveRequests()).toBe(false);
    await list.loadData();
    expect([getNames().length, requests.length]).toEqual([5, 2]);
    // The canceled page is not lost: the next scroll event asks for it again, one record before
    // the end of the five.
    list.onScrollerScroll();
    expect(lastRequest().params).toMatchObject({ offset: 4 });
  });

  it('keeps its length when it is updated later', async () => {
    await open(50, 50);
    list.context.resetLoadFlag();
    list.loadData();
    await expect.poll(() => requests.length).toBe(2);
    // An update of outdated records asks for as many as the list shows, so the user's place stays
    // valid. The forced load below starts over with one page of 20.
    expect(lastRequest().params).toMatchObject({ max_num: 50 });
    list.loadData({ forceFetch: true });
    await expect.poll(() => requests.length).toBe(3);
    expect(lastRequest().params).toMatchObject({ max_num: 20 });
  });

  it('for good leaves nothing behind that a late response could reach', async () => {
    list = await openList();
    // Taken before disposal, so the test can still add a record afterwards. Neither the late
    // answer nor this record may draw anything.
    const { collection } = list;
    list.dispose();
    answerPage(makeAccounts(3));
    collection.add(makeAccounts(1, 7));
    expect(document.querySelector('.pane')?.innerHTML).toBe('');
  });
});

describe('records that change elsewhere', () => {
  it.each([
    ['are updated', { city: 'Split' }, undefined, 'PortoSplitPorto'],
    ['disappear when they are deleted', {}, { method: 'delete' as const }, 'PortoPorto'],
  ])('%s', async (_name, changes, options, cities) => {
    await open(3);
    const data = { ...list.collection.at(1)?.toJSON(), ...changes };
    list.receiveSyncData(data, undefined, options);
    // Picks the first value of each line, which is the city. The joined text shows both which item
    // changed and how many are left.
    const shown = [...document.querySelectorAll('.list-item__line .list-item__value:first-child')];
    expect(shown.map((value) => value.textContent).join('')).toBe(cities);
  });

  it('update the other lists', async () => {
    await open(2);
    const receiveSyncData = vi.fn();
    app.syncableViewsManager.registerView({ cid: 'other', receiveSyncData });
    // Other views hear of the change once the server has confirmed it, with the data from its
    // answer.
    list.onToggleFieldValue(list.collection.models[0] ?? app.data.createBean('Accounts'), 'favorite');
    lastRequest().answer({ id: 'a0', my_favorite: true });
    expect(receiveSyncData.mock.calls[0]?.[0]).toMatchObject({ id: 'a0', my_favorite: true });
  });
});

test('undoes a favorite that the server rejects, and removes a record that no longer exists', async () => {
  await open(2);
  const [record = app.data.createBean('Accounts')] = list.collection.models;
  list.onToggleFieldValue(record, 'favorite');
  // The change shows before the server has answered. A status of 500 takes it back, while a 404
  // with `not_found` means that the record is gone, so it leaves the list.
  expect(record.isFavorite()).toBe(true);
  lastRequest().fail(500);
  expect(record.isFavorite()).toBe(false);
  list.onToggleFieldValue(record, 'favorite');
  lastRequest().fail(404, { error: 'not_found' });
  expect(list.collection.map(({ id }) => id)).toEqual(['a1']);
});

test('an item of a hidden list shows the version of its record that the device has got, and the others stay', async () => {
  await open(3);
  // The list no longer hears the global events of a visible list, but it must still follow changes
  // to the device's records.
  list.unbindGlobalEvents();
  const change = { action: 'update', module: 'Accounts' };
  // The list has a1 and fetches it, but a7 is not among its records. This makes two requests in
  // total, together with the one for the page.
  for (const id of ['a1', 'a7']) app.events.trigger('offline:data:updated', { ...change, id });
  lastRequest().answer({ id: 'a1', name: 'Merged' });
  expect([getNames(), requests.length]).toEqual([['Account 0', 'Merged', 'Account 2'], 2]);
  const loss = { action: 'delete', module: 'Accounts', status: 404 };
  // Here `data` names another record and a link, so the loss is not about a0 itself and the item
  // stays. In the next event `data` has the id of a2 itself, and that item goes.
  app.events.trigger('offline:data:updated', { ...loss, id: 'a0', data: { id: 'c1', link: 'accounts' } });
  app.events.trigger('offline:data:updated', { ...loss, id: 'a2', data: { id: 'a2' } });
  expect(getNames()).toEqual(['Account 0', 'Merged']);
});

test('stays when the user may not see one of its records', async () => {
  await open(2);
  list.collection.models[0]?.fetch();
  lastRequest().fail(403, { error: 'not_authorized' });
  // A refused record is treated differently from a missing one: the item remains and the list is
  // not replaced by an error.
  expect(document.querySelectorAll('article')).toHaveLength(2);
});

test('loads the following records when all records of the first page have left the list', async () => {
  await open(2, 2);
  // Loops over a copy, because each removal changes `models` and the loop would skip records.
  for (const record of [...list.collection.models]) list.collection.removeOutdated(record);
  await expect.poll(() => requests.length).toBe(2);
  answerPage(makeAccounts(1, 2));
  expect(getNames()).toEqual(['Account 2']);
  expect(isShown('.show-more-bottom-btn')).toBe(false);
});

test('taps select several records while selection mode is on', async () => {
  list = await openList({ isMultiSelectAvailable: true });
  const heard = vi.fn();
  list.on('multiselect:toggle multiselect:add multiselect:remove', heard);
  const hold = () =>
    find('.list-item').dispatchEvent(new CustomEvent('longTap', { bubbles: true, cancelable: true }));
  // The items on the page are still placeholders without a record, so holding one must not start a
  // selection.
  hold();
  expect(heard).not.toHaveBeenCalled();
  answerPage(makeAccounts(3));
  hold();
  expect(heard).toHaveBeenLastCalledWith(true, list.collection.at(0));

  const collection = app.data.createBeanCollection('Accounts', [{ id: 'a0' }]);
  // The list only announces the wish to select. The mode starts with this call, and the given
  // collection determines which items are selected at first.
  list.onToggleMultiSelectMode(true, { collection });
  const getSelected = () =>
    [...document.querySelectorAll('[aria-pressed=true]')].map(
      (button) => button.closest('article')?.dataset.id,
    );
  expect(getSelected()).toEqual(['a0']);
  const { left, top } = find('[data-id="a2"]').getBoundingClientRect();
  // Takes whatever lies on top at this point, as a finger would, so the tap has to work beside the
  // title as well.
  const target = document.elementFromPoint(left + 150, top + 30);
  if (target instanceof HTMLElement) target.click();
  expect(heard).toHaveBeenLastCalledWith(list.collection.at(2));
  expect(getSelected()).toEqual(['a0', 'a2']);
  // A screen reader presses the title itself.
  click('[data-id="a1"] .list-item__title');
  // A colleague changes it meanwhile.
  list.collection.at(0)?.set({ name: 'Mill' });
  // The change of the name draws the first item again, and it must still show as selected.
  expect(getSelected()).toEqual(['a0', 'a1', 'a2']);
  expect(app.controller.navigate).not.toHaveBeenCalled();
  list.onToggleMultiSelectMode(false, {});
  expect(getSelected()).toEqual([]);
});

test.each([
  ['covers the record next to it', 'content', true],
  ['stays usable where a record would be', 'content-child', false],
])('a list in selection mode %s', async (_what, pane, isCovered) => {
  await open(1);
  // Makes the app look as if a record is open beside the list. The id of the pane then decides
  // whether selection mode covers that record.
  Object.assign(app.controller.layoutManager.recordLayout, { layoutRef: {} });
  find('.pane').id = pane;
  const collection = app.data.createBeanCollection('Accounts', [{ id: 'a0' }]);
  list.onToggleMultiSelectMode(true, { collection });
  const inert = vi.mocked(app.overlayManager.show).mock.calls.filter(([, options]) => options?.isInert);
  expect(inert).toHaveLength(Number(isCovered));
});

test('the focus stays at its record when the list draws it again, and goes on when the record leaves', async () => {
  list = await openList();
  const answer = answerFromDevice(makeAccounts(3));
  find('.pane').classList.add('layout__def');
  // The heading is the last place for the focus when no items are left. The tabindex allows a
  // script to focus it.
  find('.pane').insertAdjacentHTML('afterbegin', '<h1 tabindex="-1">Accounts</h1>');
  find('[data-id="a1"] .grip').focus();
  const getPlace = () => document.activeElement?.closest('h1, .grip, .list-item__title');
  await answer({ part: 'answered', page: { records: makeAccounts(4), next_offset: -1 } });
  await expect.poll(getNames).toHaveLength(4);
  expect(getPlace()).toBe(find('[data-id="a1"] .grip'));
  // The server may change a record before it deletes it.
  list.collection.get('a1')?.set({ city: 'Faro' });
  expect(getPlace()).toBe(find('[data-id="a1"] .grip'));
  // It may also change while the user is asked whether to delete it.
  document.body.insertAdjacentHTML('beforeend', '<div id="actionsheet-overlay"></div>');
  const question = webDialogs.showConfirm('Delete?', '', ['Cancel', 'Delete'], {});
  // The focus is in the dialog while the item is drawn again. Closing the dialog has to lead back
  // to the menu button of a1 as it is now, even if its element has been replaced.
  list.collection.get('a1')?.set({ city: 'Lagos' });
  click('dialog button:last-child');
  await question;
  expect(getPlace()).toBe(find('[data-id="a1"] .grip'));
  // The items are in the order a0 to a3. The focus moves to the following item, after the last one
  // to the item before it, and from the empty list to the heading.
  for (const [gone, next] of [
    ['a1', '[data-id="a2"] .list-item__title'],
    ['a2', '[data-id="a3"] .list-item__title'],
    ['a3', '[data-id="a0"] .list-item__title'],
    ['a0', 'h1'],
  ]) {
    list.collection.remove(gone ?? '');
    expect(getPlace()).toBe(find(next ?? ''));
  }
});

test('a long list leaves out the items that are not in sight, until it gets another width', async () => {
  await open(60);
  const isDeferred = () =>
    !find('.list-item:last-child .grip').checkVisibility({ contentVisibilityAuto: true });
  await expect.poll(isDeferred).toBe(true);
  // Lines wrap differently at another width, so the known heights no longer hold and all items
  // have to be laid out again.
  find('.pane').style.width = '250px';
  await expect.poll(isDeferred).toBe(false);
});

test('a list returns to the page with its old height, and lays out the visible items', async () => {
  await open(60);
  const area = find('.items');
  // Makes one item taller than the others by changing the page directly, so the old height can
  // only return if the list uses measured sizes.
  find('.list-item__title').textContent = 'A name that takes more than a single line of the item '.repeat(3);
  const height = area.offsetHeight;
  const isLaidOut = (item: string) =>
    find(`.list-item:${item} .grip`).checkVisibility({ contentVisibilityAuto: true });
  list.onDetachFromDom();
  const pane = find('.pane');
  const page = [...pane.childNodes];
  pane.replaceChildren();
  // Leaves time for observers to report that the items are gone or have no size. Such reports must
  // not replace the measured heights.
  await new Promise((resolve) => setTimeout(resolve, 50));
  pane.append(...page);
  // Checked in the same task as the return to the page, before anything could correct the height
  // later.
  expect(area.offsetHeight).toBe(height);
  await expect.poll(() => isLaidOut('first-child')).toBe(true);
  expect(isLaidOut('last-child')).toBe(false);
  // A deferred item would clip its menu.
  click('.grip');
  expect(getComputedStyle(find('.list-item')).contentVisibility).toBe('visible');
});

test('a list whose pane had become narrower before it left returns with its old height', async () => {
  await open(60);
  find('.list-item__title').textContent = 'A name that takes more lines in a narrow pane '.repeat(2);
  const { offsetHeight } = find('.items');
  const pane = find('.pane');
  pane.style.width = '250px';
  // Follows the new width at once, so the list leaves before the browser has reported it. The pane
  // is wide again before the list returns, so the height has to match the one measured first.
  list.onDetachFromDom();
  const page = [...pane.childNodes];
  pane.replaceChildren();
  pane.style.width = '';
  pane.append(...page);
  list.onAfterShow();
  expect(find('.items').offsetHeight).toBe(offsetHeight);
});

test("the items follow the user's layout", async () => {
  await open(1);
  const layout = app.listLayouts.getListConfig('Accounts', 'list');
  if (!layout) throw new Error('Accounts have no layout');
  const [main, side] = layout.panels;
  // The city becomes the only field of the main part, and the side part is left empty. The title
  // and the badge then come from the city, so "Porto" gives the badge P.
  if (main && side)
    layout.panels = [
      { ...main, fields: [[{ name: 'city' }], []] },
      { ...side, fields: [] },
    ];
  app.listLayouts.saveListConfig({
    module: 'Accounts',
    layouts: { list: { ...layout, isSavedByUser: true } },
  });
  list.onFieldsChanged();
  expect(getTexts()).toEqual(['P', 'Porto']);
});
