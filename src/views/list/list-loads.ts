import { isEqual, pick } from 'lodash-es';
import { checkConnection, isOnline } from '../../app/utils/connection';
import type { ListPage, RequestHandle, ServerNews } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { answerWith } from '../../framework/records/sync/answer-with';
import type { SyncOptions } from '../../framework/records/sync-options';
import type { InnerListView } from './inner-list-view';
import { type ListNotice, showNotice } from './list-notices';
import { isPageLoad } from './list-pages';
import { ServerWait } from './server-wait';

/** What the loads need of their list. */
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
  /** What the user asked for at its start. */
  question: object;
  /** It brings further records, and leaves those on show. */
  isPage: boolean;
  isAnswered: boolean;
  /** The user has heard of it. */
  hasFailed: boolean;
}

/** Marks what the server adds to an answer of the device. */
const SERVER_NEWS = 'isServerNews';

/**
 * Knows who has answered what a list asks for, and whether somebody is being asked now. In offline mode the device
 * answers first and the server has the last word: until then the list isn't loaded. What stands below the records, or in
 * their place, follows from that.
 */
export class ListLoads {
  readonly #list: LoadedList;
  readonly #onEnd: () => void;
  readonly #serverWait = new ServerWait();
  #running?: Load;
  /** What the records on show are the answer to. */
  #answeredQuestion?: object;
  /** Who has answered the last load of the list. Before the first one there is nothing to answer. */
  #answeredBy?: 'nobody' | 'device' | 'server';
  #hasFailed = false;
  /** Where there are no records, there are none. */
  #isEmptyKnown = false;
  #isSearchNear = false;
  /** Waits for the end of the load, with the server's word. */
  #waiting: (() => void)[] = [];

  constructor(list: LoadedList, onEnd: () => void) {
    this.#list = list;
    this.#onEnd = onEnd;
  }

  get isRunning(): boolean {
    return this.#running !== undefined;
  }

  /** The list was left, or the server couldn't be asked: it has to load again. */
  get isDue(): boolean {
    return this.#answeredBy !== undefined && this.#answeredBy !== 'server' && !this.isRunning;
  }

  /** Only the device has answered: there may be more. */
  get isPartial(): boolean {
    return this.#answeredBy === 'device' && !this.isRunning;
  }

  /** The next load waits for the user. */
  get hasFailed(): boolean {
    return this.#hasFailed;
  }

  /** The records on show are those of an earlier search, filter or order. */
  get isOutdated(): boolean {
    const isAnswer = !this.#answeredQuestion || isEqual(this.#answeredQuestion, this.#list.getQuestion());
    return this.#isSearchNear || !isAnswer;
  }

  /** Settles when nobody is being asked any more. */
  async untilDone(): Promise<void> {
    if (this.isRunning) await new Promise<void>((resolve) => this.#waiting.push(resolve));
  }

  // What it has to load

  /** When the app brings a list up to date by itself, the user stays in the same place. */
  getLengthToKeep(): number | undefined {
    const { length } = this.#list.collection;
    const isKept = length > app.config.maxQueryResult && !this.isOutdated;
    return isKept ? Math.min(length, this.#list.getMaxPageSize()) : undefined;
  }

  /** The list is shown again: it loads what was given up, or what the server couldn't be asked for. */
  resume(): void {
    const { disposed, el, _dataObsolete } = this.#list;
    const isInSight = !disposed && el.offsetParent !== null;
    // What is obsolete is loaded by the screen around it.
    if (this.isDue && isInSight && !_dataObsolete) this.#list.loadData();
  }

  async followConnection(): Promise<void> {
    if (!isOnline()) return;
    // What runs now may have started without a connection.
    await this.untilDone();
    this.resume();
  }

  /** Behind records of the device alone there is no place for the next ones of the server. */
  get isRestMissing(): boolean {
    return this.isPartial && (isOnline() || !this.#list.collection.hasMoreRecords());
  }

  /** Has the server begin at the first record, for a page more than there is. */
  loadRest(): void {
    const { maxQueryResult } = app.config;
    const pages = Math.floor(this.#list.collection.length / maxQueryResult) + 1;
    const limit = Math.min(pages * maxQueryResult, this.#list.getMaxPageSize());
    if (checkConnection()) this.#list.loadData({ limit, byUser: true });
  }

  // The course of a load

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

  /** Records have come, from the device or the server. */
  noteAnswer(): void {
    if (this.#running) this.#running.isAnswered = true;
    this.#answeredQuestion = this.#running?.question ?? this.#list.getQuestion();
  }

  noteFailure(): void {
    if (this.#running) this.#running.hasFailed = true;
  }

  /** The request has ended. Where the device has answered it, the server is still being asked. */
  complete(options?: SyncOptions, request?: RequestHandle): void {
    const load = this.#running;
    if (!load || load.options !== options) return;
    const { isAnswered, hasFailed } = load;
    if (!isAnswered && !hasFailed) this.giveUp();
    else if (request?.serverNews) this.#waitForServer(load, request.serverNews);
    else this.#finish(load, { part: hasFailed ? 'failed' : 'answered' });
  }

  async #waitForServer(load: Load, coming: Promise<ServerNews>): Promise<void> {
    const news = await coming;
    // The user may have asked for something else since.
    if (this.#running === load) this.#finish(load, news);
  }

  #finish(load: Load, { part, page }: ServerNews): void {
    if (page) this.#showServerPage(load, page);
    this.#stop();
    this.#hasFailed = load.hasFailed || part === 'failed';
    this.#isEmptyKnown = !this.#hasFailed;
    if (part === 'failed' || part === 'missing') {
      if (load.isAnswered) this.#answeredBy = 'device';
      if (!load.hasFailed && (load.options.byUser || load.options.byPtr)) tellFailure(part);
    } else if (!load.isPage) {
      this.#answeredBy = 'server';
    }
    this.draw();
    this.#onEnd();
  }

  /** The collection takes it like any other answer. */
  #showServerPage({ options }: Load, page: ListPage): void {
    this.#list.collection.fetch({
      ...pick(options, 'offset', 'limit'),
      endpoint: answerWith(page),
      isReadAgain: true,
      message: null,
      [SERVER_NEWS]: true,
    });
  }

  #stop(): void {
    this.#running = undefined;
    this.#serverWait.end();
    for (const goOn of this.#waiting.splice(0)) goOn();
  }

  /** Nobody waits for the load any more. True when there is nothing to show for what the list asks. */
  giveUp(): boolean {
    const load = this.#running;
    if (!load) return false;
    this.#stop();
    this.#list.collection.abortFetchRequest();
    if (load.isAnswered) this.#answeredBy = 'device';
    this.draw();
    return !load.isPage && (!this.#list.collection.length || this.isOutdated);
  }

  // What the user sees of it

  /** The user is typing: another search starts in a moment. Without one, all is as it was. */
  expectSearch(isNear: boolean): void {
    if (isNear === this.#isSearchNear) return;
    this.#isSearchNear = isNear;
    this.draw();
  }

  /** Says that there are no records, or no longer says so. */
  setEmptyKnown(isKnown: boolean): void {
    this.#isEmptyKnown = isKnown;
    this.draw();
  }

  draw(): void {
    const { length } = this.#list.collection;
    showNotice(this.#list, length ? undefined : this.#getNotice());
    this.#list.findPart('.items').attr('aria-busy', String(this.isOutdated));
    this.#list.findPart('.show-more-btn').attr('aria-busy', String(this.isRunning));
    this.#list.findPart('.list-partial').toggleClass('hide', !length || !this.isPartial);
  }

  #getNotice(): ListNotice | undefined {
    if (this.#isSearchNear || this.isRunning) return 'list-loading';
    if (this.#hasFailed) return 'list-error';
    return this.#isEmptyKnown ? 'no-records-found' : undefined;
  }
}

/** The records on show stay as they are. */
function tellFailure(part: 'failed' | 'missing'): void {
  const isMissing = part === 'missing';
  app.alert.show('network_error', {
    level: isMissing ? 'warning' : 'error',
    messages: app.lang.get(isMissing ? 'WARN_MOBILE_INTERNET_UNAVAILABLE' : 'ERR_MOBILE_LIST_NOT_LOADED'),
    autoClose: true,
  });
}
