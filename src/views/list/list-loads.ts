import { isEqual, pick } from 'lodash-es';
import { checkConnection, isOnline } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import type { ListPage, RequestHandle, ServerNews } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { answerWith } from '../../framework/records/sync/answer-with';
import type { SyncOptions } from '../../framework/records/sync-options';
import type { InnerListView } from './inner-list-view';
import { type ListNotice, showNotice } from './list-notices';
import { isPageLoad } from './list-pages';
import { ServerWait } from './server-wait';

/** What this class needs from the list. */
type LoadedList = Pick<
  InnerListView,
  | 'collection'
  | 'disposed'
  | 'el'
  | 'findPart'
  | 'getMaxPageSize'
  | 'getQuestion'
  | 'loadData'
  | '_dataObsolete'
>;

interface Load {
  options: SyncOptions;
  /** The question that the list had when the load started. */
  question: object;
  /** The load adds a page and keeps the existing records. */
  isPage: boolean;
  isAnswered: boolean;
  /** The user has been told about the error. */
  hasFailed: boolean;
}

/** Marks responses with which the server updates the device's answer. */
const SERVER_NEWS = 'isServerNews';

/**
 * Tracks who answered the list's last load, and whether a load is running. In offline mode, the device answers first
 * and the server's answer replaces it. The list only counts as loaded after the server has answered. This state also
 * decides which notice appears below the records or in their place.
 */
export class ListLoads {
  readonly #list: LoadedList;
  readonly #onEnd: () => void;
  readonly #serverWait = new ServerWait();
  #running?: Load;
  /** The question that the current records answer. */
  #answeredQuestion?: object;
  /** Who answered the last load of the list. Undefined before the first load. */
  #answeredBy?: 'nobody' | 'device' | 'server';
  #hasFailed = false;
  /** The last load has succeeded, so a list without records really is empty. */
  #isEmptyKnown = false;
  #isSearchNear = false;
  /** The number of loads that are being prepared. */
  #preparations = 0;
  /** Callbacks for the end of the load, including the server's answer. */
  #waiting: (() => void)[] = [];

  constructor(list: LoadedList, onEnd: () => void) {
    this.#list = list;
    this.#onEnd = onEnd;
  }

  get isRunning(): boolean {
    return this.#running !== undefined;
  }

  /** The list has to load again, because the user left it or the server couldn't be reached. */
  get isDue(): boolean {
    return this.#answeredBy !== undefined && this.#answeredBy !== 'server' && !this.isRunning;
  }

  /** Only the device has answered, so there may be more records. */
  get isPartial(): boolean {
    return this.#answeredBy === 'device' && !this.isRunning;
  }

  /** The next load waits for the user. */
  get hasFailed(): boolean {
    return this.#hasFailed;
  }

  /** The records on show belong to an earlier search, filter or order. */
  get isOutdated(): boolean {
    const isAnswer = !this.#answeredQuestion || isEqual(this.#answeredQuestion, this.#list.getQuestion());
    return this.#isSearchNear || !isAnswer;
  }

  /** Resolves when no load is running. */
  async untilDone(): Promise<void> {
    if (this.isRunning) await new Promise<void>((resolve) => this.#waiting.push(resolve));
  }

  // What to load

  /** The number of records to reload, so that the user keeps their place when the app refreshes the list by itself. */
  getLengthToKeep(): number | undefined {
    const { length } = this.#list.collection;
    const isKept = length > app.config.maxQueryResult && !this.isOutdated;
    return isKept ? Math.min(length, this.#list.getMaxPageSize()) : undefined;
  }

  /** The list is shown again: repeat loads that were canceled or couldn't reach the server. */
  resume(): void {
    const { disposed, el, _dataObsolete } = this.#list;
    // The surrounding screen reloads outdated lists.
    if (disposed || _dataObsolete || !this.isDue) return;
    // Ask this last, because the browser may have to lay out the page for the answer.
    if (el.offsetParent !== null) this.#list.loadData();
  }

  async followConnection(): Promise<void> {
    if (!isOnline()) return;
    // The current load may have started without a connection.
    await this.untilDone();
    this.resume();
  }

  /** The server's next page can't be appended to records that came from the device. */
  get isRestMissing(): boolean {
    return this.isPartial && (isOnline() || !this.#list.collection.hasMoreRecords());
  }

  /** Makes the server start at the first record and return one page more than the list has. */
  loadRest(): void {
    const { maxQueryResult } = app.config;
    const pages = Math.floor(this.#list.collection.length / maxQueryResult) + 1;
    const limit = Math.min(pages * maxQueryResult, this.#list.getMaxPageSize());
    if (checkConnection()) this.#list.loadData({ limit, byUser: true });
  }

  // The course of a load

  /** Waits for what a load needs, such as the device's position. The list already shows that it is loading. */
  async prepare<Result>(preparation: Promise<Result>): Promise<Result> {
    this.#preparations += 1;
    this.draw();
    try {
      return await preparation;
    } finally {
      this.#preparations -= 1;
      if (!this.#list.disposed) this.draw();
    }
  }

  start(options: SyncOptions): void {
    if (options[SERVER_NEWS]) return;
    const isPage = isPageLoad(options);
    this.#running = {
      options,
      question: this.#list.getQuestion(),
      isPage,
      isAnswered: false,
      hasFailed: false,
    };
    this.#hasFailed = false;
    if (!isPage) {
      this.#answeredBy = 'nobody';
      this.#isEmptyKnown = false;
    }
    this.#serverWait.start(this.#list.collection, options);
    this.draw();
  }

  /** Records have arrived from the device or the server. */
  noteAnswer(): void {
    if (this.#running) this.#running.isAnswered = true;
    this.#answeredQuestion = this.#running?.question ?? this.#list.getQuestion();
  }

  /** Returns false if the failed request wasn't the list's own load. */
  noteFailure(options: SyncOptions): boolean {
    if (this.#running?.options !== options) return false;
    this.#running.hasFailed = true;
    return true;
  }

  /** The request has ended. If the device answered it, the server is still being asked. */
  complete(options?: SyncOptions, request?: RequestHandle): void {
    const load = this.#running;
    if (!load || load.options !== options) return;
    const { isAnswered, hasFailed } = load;
    if (!isAnswered && !hasFailed) this.giveUp();
    else if (request?.serverNews) this.#waitForServer(load, request.serverNews);
    else this.#finish(load, { part: hasFailed ? 'failed' : 'answered' });
  }

  async #waitForServer(load: Load, coming: Promise<ServerNews>): Promise<void> {
    this.draw();
    const news = await coming;
    // The user may have started another search meanwhile.
    if (this.#running === load) this.#finish(load, news);
  }

  #finish(load: Load, { part, page, error, isReported }: ServerNews): void {
    if (page) this.#showServerPage(load, page);
    this.#stop();
    this.#hasFailed = load.hasFailed || part === 'failed';
    this.#isEmptyKnown = !this.#hasFailed;
    if (part === 'failed' || part === 'missing') {
      if (load.isAnswered) this.#answeredBy = 'device';
      if (!load.hasFailed && !isReported) this.#explain(load, part, error);
    } else if (!load.isPage) {
      this.#answeredBy = 'server';
    }
    this.draw();
    this.#onEnd();
  }

  /** The device has answered, but the server hasn't. */
  #explain({ options }: Load, part: 'failed' | 'missing', error: unknown): void {
    const { collection } = this.#list;
    // Without records, the notice in their place takes over the reason.
    if (error instanceof HttpError && !collection.length) {
      app.error.handleHttpError(error, collection, { ...options, forceAlert: true });
    } else if (options.byUser || options.byPtr) tellFailure(part);
  }

  /** The collection handles it like any other response. */
  #showServerPage({ options }: Load, page: ListPage): void {
    this.#list.collection.fetch({
      ...pick(options, 'offset', 'limit'),
      endpoint: answerWith(page),
      isReadAgain: true,
      keepsRecords: true,
      message: null,
      [SERVER_NEWS]: true,
    });
  }

  #stop(): void {
    this.#running = undefined;
    this.#serverWait.end();
    for (const goOn of this.#waiting.splice(0)) goOn();
  }

  /** Cancels the load. Returns true if there are no records for the current question. */
  giveUp(): boolean {
    const load = this.#running;
    if (!load) return false;
    this.#stop();
    this.#list.collection.abortFetchRequest();
    if (load.isAnswered) this.#answeredBy = 'device';
    this.draw();
    return !load.isPage && (!this.#list.collection.length || this.isOutdated);
  }

  // Notices

  /** The user is typing, so another search will start soon. If none does, the earlier state returns. */
  expectSearch(isNear: boolean): void {
    if (isNear === this.#isSearchNear) return;
    this.#isSearchNear = isNear;
    this.draw();
  }

  /** Shows or hides the notice that there are no records. */
  setEmptyKnown(isKnown: boolean): void {
    this.#isEmptyKnown = isKnown;
    this.draw();
  }

  draw(): void {
    const { length } = this.#list.collection;
    showNotice(this.#list, length ? this.#getRestNotice() : this.#getNotice());
    this.#list.findPart('.items').attr('aria-busy', String(this.isOutdated));
    this.#list.findPart('.show-more-btn').attr('aria-busy', String(this.isRunning));
    this.#list.findPart('.list-partial').toggleClass('hide', !length || !this.isPartial);
  }

  /**
   * The device may only have a few records of the list, such as those that the user has just opened. When the app reads the list
   * again by itself, the rest is there.
   */
  #getRestNotice(): ListNotice | undefined {
    const { isAnswered, isPage, options } = this.#running ?? {};
    const isRestAwaited = isAnswered && !isPage && !options?.isReadAgain;
    return isRestAwaited && !this.#list.collection.hasMoreRecords() ? 'list-loading' : undefined;
  }

  #getNotice(): ListNotice | undefined {
    if (this.#isSearchNear || this.#preparations || this.isRunning) return 'list-loading';
    if (this.#hasFailed) return 'list-error';
    return this.#isEmptyKnown ? 'no-records-found' : undefined;
  }
}

/** Reports that the server's records couldn't be loaded. The list keeps its current records. */
function tellFailure(part: 'failed' | 'missing'): void {
  const isMissing = part === 'missing';
  app.alert.show('network_error', {
    level: isMissing ? 'warning' : 'error',
    messages: app.lang.get(isMissing ? 'WARN_MOBILE_INTERNET_UNAVAILABLE' : 'ERR_MOBILE_LIST_NOT_LOADED'),
    autoClose: true,
  });
}
