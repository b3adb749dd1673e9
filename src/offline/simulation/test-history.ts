import {
  isEmpty,
  isEqual,
  map,
  mapValues,
  omit,
  pick,
  range,
  remove,
  some,
  sum,
  sumBy,
  uniq,
} from 'lodash-es';
import { expect, vi } from 'vitest';
import type { StoredRecord } from '../../../server/crm/record-store';
import type { RequestCallbacks, RequestHandle } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { getTimestamp } from '../../framework/utils';
import { listOf, membersOf, recordsOf } from '../../framework/utils/members';
import { CONFLICT, isFailed, isLinkRow, type LogRow, SyncActions } from '../sql/log-row';
import { attempt, KEPT, MODULES, MOST_WORK, START, settle, TestPhone } from './test-phone';
import { type Fault, TestServer } from './test-server';

/** One event of a history. The numbers choose among the existing records, so any number is valid. */
export interface Step {
  do: keyof typeof steps;
  a: number;
  b: number;
}

/** A change that the app reported as saved. */
interface Write {
  /** The changed record, or the two linked records. */
  ids: string[];
  /** For a value: the changed field, and a text that is unique in the history. */
  field?: string;
  text?: string;
  /** For other changes: the request that sends it to the server. */
  line?: string;
  isUndone?: boolean;
  /** The app has told the user that it is undone. */
  isTakenBack?: boolean;
}

interface KnownRecord {
  module: string;
  id: string;
  /** The deal for which a line item was made. The server may never have got it. */
  dealId?: string;
}

/** The text fields that are changed, by module. The first one is the name of the record. */
const FIELDS: Record<string, string[]> = {
  Accounts: ['name', 'phone_office', 'description'],
  Contacts: ['last_name', 'phone_mobile', 'description'],
  Notes: ['name', 'description'],
  CommentLog: ['entry'],
  Opportunities: ['name', 'description'],
  RevenueLineItems: ['name', 'description'],
  Quotes: ['name', 'description'],
  ProductBundles: ['name'],
  Products: ['name'],
  Meetings: ['name', 'description'],
};

/** Links through which records are created. */
const PATHS = [
  { module: 'Accounts', link: 'contacts', relatedModule: 'Contacts' },
  { module: 'Accounts', link: 'notes', relatedModule: 'Notes' },
  { module: 'Contacts', link: 'notes', relatedModule: 'Notes' },
];

/** Links in whose lists users open records that exist already. */
const LISTS = [
  ...PATHS,
  { module: 'Contacts', link: 'accounts', relatedModule: 'Accounts' },
  { module: 'Accounts', link: 'opportunities', relatedModule: 'Opportunities' },
  { module: 'Opportunities', link: 'revenuelineitems', relatedModule: 'RevenueLineItems' },
];

const [USER, COLLEAGUE] = ['user-sally', 'user-lin'];

const FAULTS: Fault[] = [
  { cut: 'before' },
  { cut: 'after' },
  { status: 503 },
  { status: 422 },
  { status: 403 },
  { page: 404 },
  { page: 403 },
  { page: 200 },
];

const RIGHTS = ['create', 'edit', 'delete', 'list', 'view', ''];

/** What every deal and line item needs. */
const SALE = { currency_id: 'sek', date_closed: '2026-06-01', sales_stage: 'Prospecting' };

const CLOSED = ['Closed Won', 'Closed Lost'];
const STAGES = ['Prospecting', 'Proposal', ...CLOSED];

const HOUR = 3600;

const SERIES = { repeat_type: 'Daily', repeat_interval: 1, repeat_count: 3 };

/** A user with a phone, a colleague at a desk, and everything that can go wrong between them. */
export class History {
  readonly server = new TestServer();
  /** The phone that the user has at hand. */
  phone!: TestPhone;
  /** The user's other phone. */
  #other?: TestPhone;
  readonly records: KnownRecord[] = [];
  readonly writes: Write[] = [];
  /** The last text that a colleague has written into each field, and the fields that the user has tried to change. */
  readonly theirs = new Map<string, string>();
  /** The tags that colleagues have given to records. Nobody removes any. */
  readonly theirTags: { id: string; text: string }[] = [];
  readonly touched = new Set<string>();
  /** All values that the user has seen or entered on each phone, or has decided to replace there. */
  readonly #seen = new Map<TestPhone, Set<unknown>>();
  /** Whether the user has last made the record a favorite, by its id. */
  readonly stars = new Map<string, boolean>();
  /** What the user has last chosen for each record, by its id: its owner, its file, and fields that stay empty. */
  readonly chosen = new Map<string, Attributes>();
  /** The amounts of deals that were entered without line items, by their id. */
  readonly enteredAmounts = new Map<string, number>();
  /**
   * Deals and line items whose new stage the app hasn't reported as saved yet. Until then, and after a crash until the next sync,
   * the phone may show the former one.
   */
  readonly unsavedStages = new Set<unknown>();
  /** Records that a phone gets only through a download, by module. */
  awaited = new Map<string, string[]>();
  /** Quotes whose last save was cut off when the phone died. The user saves again. */
  readonly halfSaved = new Set<string>();
  #awaitedByOther = new Map<string, string[]>();
  /** Requests of the app that are still unanswered. Requests from before a crash of the phone don't count. */
  openCalls = 0;
  /** How many of the server's requests were checked. */
  #checked = 0;
  #texts = 0;
  #ids = 0;

  /** Runs the steps, then checks the result. `disturb` can set up failures first. */
  static async play(list: Step[], disturb = (_history: History) => {}): Promise<History> {
    vi.setSystemTime(START);
    // An earlier history may have failed while offline.
    setNetwork('wifi');
    const history = new History();
    await history.#begin();
    disturb(history);
    for (const [index, step] of list.entries()) {
      await history.#take(step);
      await history.check(`after step ${index}`);
    }
    await history.#end();
    return history;
  }

  /** A new unique text that says who wrote it. */
  write(author = 'user'): string {
    this.#texts += 1;
    const text = `${author} ${this.#texts}`;
    if (author === 'user') this.see({ text });
    return text;
  }

  createId(): string {
    this.#ids += 1;
    // No id is part of another one.
    return `new-${this.#ids}.`;
  }

  makeItem(author?: string): { id: string; name: string; likely_case: number } {
    const id = this.createId();
    return { id, name: this.write(author), likely_case: 100 * this.#ids, ...SALE };
  }

  pick<Item>(items: Item[], number: number): Item | undefined {
    return items[number % items.length];
  }

  of(module: string): KnownRecord[] {
    return this.records.filter((record) => record.module === module);
  }

  async #begin(): Promise<void> {
    for (const module of ['Accounts', 'Accounts', 'Contacts', 'Notes']) {
      const id = `s${this.records.length}`;
      const values = { [nameOf(module)]: this.write('server'), assigned_user_id: USER };
      await this.server.act(`POST ${module}`, { id, ...values });
      this.records.push({ module, id });
    }
    this.phone = await TestPhone.create(this.server);
    await this.#readLists();
  }

  async #readLists(): Promise<void> {
    this.phone.onWrite = (row) => this.#seeFormer(row);
    for (const { module } of this.records)
      await this.ask((callbacks) => app.api.records('read', module, {}, {}, callbacks));
  }

  /** The user goes on with the other phone. */
  async changePhone(): Promise<void> {
    const { phone, awaited } = this;
    phone.calm();
    phone.leave();
    [this.phone, this.#other] = [this.#other ?? (await TestPhone.create(this.server)), phone];
    [this.awaited, this.#awaitedByOther] = [this.#awaitedByOther, awaited];
    await this.restart();
    if (!this.#seen.has(this.phone)) await this.#readLists();
  }

  /** What waits on the phone that the user doesn't use now. */
  readOther(): Promise<LogRow[]> {
    return this.#other ? this.#other.readLog() : Promise.resolve([]);
  }

  async #take({ do: name, a, b }: Step): Promise<void> {
    passTime(20);
    await steps[name](this, a, b);
    await settle();
    if (this.phone.isDead) await this.restart();
    else if (this.phone.needsSync) await this.phone.sync();
    // The user signs in again when the app asks for it.
    if (!app.api.isAuthenticated()) this.phone.signIn();
    // The phone may have crashed again.
    if (this.phone.isDead) await this.restart();
  }

  async restart(): Promise<void> {
    this.openCalls = 0;
    this.phone.calm();
    // The phone may have crashed before it could tell about a change.
    for (const row of await this.phone.readLog()) this.#seeFormer(row);
    await this.phone.start();
    await settle();
  }

  /** Sends a request of the app. Returns the answer, or undefined if it failed or isn't answered yet. */
  async ask(send: (callbacks: RequestCallbacks) => RequestHandle, onSuccess?: (answer: Attributes) => void) {
    const { phone } = this;
    let answer: Attributes | undefined;
    this.openCalls += 1;
    let ends = 0;
    send({
      success: (data) => {
        answer = membersOf(data);
        onSuccess?.(membersOf(data));
      },
      error: () => {},
      complete: () => {
        ends += 1;
        expect(ends).toBe(1);
        if (this.phone === phone) this.openCalls -= 1;
      },
    });
    await settle();
    return answer;
  }

  /** Opens a record, as users do before they change it. */
  async open({ module, id }: KnownRecord): Promise<Attributes | undefined> {
    const read = (query = {}) =>
      this.ask((callbacks) => app.api.records('read', module, { id }, query, callbacks));
    const first = await read();
    // The device may have had only a part of the record. The form follows it when the server has sent the rest.
    const values = first?._is_whole === 0 ? await read({ skipServerSync: true }) : first;
    this.see(values);
    return values;
  }

  /**
   * Opens a record to change its values. If the device has it only in part, forms ask the server before they save. They have a
   * simulation of their own.
   */
  async openForm(record: KnownRecord): Promise<Attributes | undefined> {
    const values = await this.open(record);
    return values?._is_whole === 0 && app.network.type !== 'none' ? undefined : values;
  }

  choose(id: string, values: Attributes): void {
    this.chosen.set(id, { ...this.chosen.get(id), ...values });
  }

  /** Somebody changes these fields now. If that fails, either value may be right. */
  forget(id: string, fields: string[]): void {
    this.chosen.set(id, omit(this.chosen.get(id), fields));
  }

  see(values: Attributes = {}): void {
    const seen = this.#seen.get(this.phone) ?? new Set();
    this.#seen.set(this.phone, seen);
    for (const value of Object.values(values)) seen.add(value);
  }

  /** Forms follow what the device stores. */
  #seeFormer(row: LogRow): void {
    if (!isLinkRow(row)) this.see(mapValues(row._tx_updated_fields ?? {}, 'before'));
  }

  /** Presses a button of the oldest question about a conflict: 1 to discard, 2 to merge, 0 to close it. */
  async answerQuestion(button: number): Promise<void> {
    const question = this.phone.questions.shift();
    if (!question) return;
    const { records } = this.server.crm;
    const log = await this.phone.readLog();
    const ids = log.filter((row) => row._tx_error === CONFLICT).map((row) => row._tx_bean_id);
    // The answer is for all changes of the record's values.
    const contested = log.filter(
      (row) => row._tx_action === SyncActions.UPDATE && ids.includes(row._tx_bean_id),
    );
    if (button === 2)
      for (const row of contested) this.see(records.find(row._tx_bean_module, row._tx_bean_id));
    question.press(button);
    await settle();
    if (button !== 1) return;
    const left = JSON.stringify(await this.phone.readLog());
    for (const row of contested) this.#noteDiscarded(row, question.text, left);
  }

  /** The record keeps what colleagues have entered. A question can be about some fields only, which it names. */
  #noteDiscarded(row: LogRow, question: string, left: string): void {
    const { _tx_bean_module: module, _tx_bean_id: id } = row;
    this.chosen.delete(id);
    for (const write of this.writes) {
      const { field = '', text } = write;
      if (!text || !JSON.stringify(row).includes(`"${text}"`) || left.includes(`"${text}"`)) continue;
      const label = app.lang.get(app.metadata.getField({ module, name: field })?.vname ?? '', module);
      if (!question.startsWith(app.lang.get('ERR_MOBILE_CONFLICT')) && !question.includes(label)) continue;
      write.isUndone = true;
      this.touched.delete(`${id} ${field}`);
      this.theirs.set(`${id} ${field}`, String(this.server.crm.records.find(module, id)?.[field] ?? ''));
    }
  }

  /** Continues the download for some pages. */
  async download(pages: number): Promise<void> {
    const { bulkDownload } = this.phone.layers;
    bulkDownload.isOnHold = false;
    bulkDownload.start();
    for (const _page of range(pages)) {
      vi.advanceTimersByTime(app.config.offline.bulkLoad.requestDelay);
      await settle();
    }
  }

  /** The user has agreed to lose the unsent changes. */
  async giveUpWaiting(): Promise<void> {
    const left = await this.readOther();
    for (const write of this.writes) write.isUndone ||= !this.#isSafe(write, left);
    this.stars.clear();
    this.chosen.clear();
  }

  // Checks after every step

  async check(when: string): Promise<void> {
    expect(this.phone.work, `transactions ${when}`).toBeLessThan(MOST_WORK);
    this.phone.work = 0;
    this.#checkReplaced(when);
    const deleted = this.server.done.filter(({ method }) => method === 'DELETE');
    const back = this.records.filter(
      ({ module, id }) => this.#exists(id) && some(deleted, { path: `${module}/${id}` }),
    );
    expect(back, `deleted records that are back ${when}`).toEqual([]);
    const log = await this.phone.readLog();
    const all = [...log, ...(await this.readOther())];
    const lost = this.writes.filter((write) => !this.#isSafe(write, all));
    expect(lost, `lost ${when}`).toEqual([]);
    const kept = this.writes.filter((write) => write.isTakenBack && this.#isOnServer(write));
    expect(kept, `undone, but on the server ${when}`).toEqual([]);
    await this.#checkWaitingValues(log, when);
    await this.#checkWaitingLinks(log, when);
    await this.#checkShownTotals(log, when);
    await this.#checkShownQuotes(log, when);
    await this.#checkShownStages(log, when);
  }

  /**
   * The line items have the stages that they will have once the server gets the waiting changes, if it refuses none and nobody
   * else sells anything.
   */
  async #checkShownStages(log: LogRow[], when: string): Promise<void> {
    const { done } = this.server;
    const isSale = ({ path }: { path: string }) =>
      /Opportunities|RevenueLineItems|revenuelineitems/.test(path);
    if (log.some(isFailed) || done.some((each) => each.phone !== this.phone && isSale(each))) return;
    // A full phone can't store the server's answer, and shows the former stage until it has space and reads the line item again.
    if (this.phone.wasFull) return;
    const all = [...this.server.crm.records.all('RevenueLineItems')];
    const items = new Map(all.map((item): [string, Attributes] => [item.id, { ...item }]));
    for (const row of log) {
      if (isLinkRow(row)) continue;
      const { _tx_bean_id: id, _tx_related_id: opportunity_id, _tx_bean_module: module } = row;
      const values = mapValues(row._tx_updated_fields ?? {}, 'after');
      const { sales_stage_cascade: stage } = values;
      if (module === 'RevenueLineItems') items.set(id, { opportunity_id, ...items.get(id), ...values });
      const open = [...items.values()].filter((item) => !CLOSED.includes(String(item.sales_stage)));
      for (const item of open) if (stage && item.opportunity_id === id) item.sales_stage = stage;
    }
    // After a refusal, the phone no longer knows the deal, nor that a line item is in it. It reads the line item again later.
    const stored = await this.phone.readStored('RevenueLineItems');
    const isSaved = (item: Attributes) =>
      [item.id, item.opportunity_id].every((id) => !this.unsavedStages.has(id));
    const shown = stored.filter((item) => item.opportunity_id && isSaved(item));
    const wanted = shown.map(({ id, sales_stage }) => items.get(String(id))?.sales_stage ?? sales_stage);
    expect(map(shown, 'sales_stage'), `stages on the device ${when}`).toEqual(wanted);
  }

  /**
   * Nobody's work is replaced unseen, not even the user's own from another phone. Who has deleted a record doesn't mind what is
   * in it.
   */
  #checkReplaced(when: string): void {
    const { done } = this.server;
    for (const { path, replaced, phone } of done.slice(this.#checked)) {
      if (!phone || this.writes.some(({ line }) => line === `DELETE ${path}`)) continue;
      const seen = [...this.#seen].find(([each]) => each === phone)?.[1];
      const unseen = Object.values(replaced).filter(
        (text) => /^(colleague|user) /.test(String(text)) && !seen?.has(text),
      );
      expect(unseen, `values replaced in ${path} without a question ${when}`).toEqual([]);
    }
    this.#checked = done.length;
  }

  /** A change is safe if the server or the log has it, if the user has undone it, or if its record was deleted. */
  #isSafe(write: Write, log: LogRow[]): boolean {
    const { ids, text, line, isUndone } = write;
    if (isUndone || text === '' || ids.some((id) => this.#isGone(id) || this.isUnwanted(id))) return true;
    if (text)
      return this.#listNewer(write).some(
        (newer) => this.#hasArrived(newer) || JSON.stringify(log).includes(`"${newer}"`),
      );
    // If the server has refused the new record, it doesn't need to know about the deletion.
    if (line?.startsWith('DELETE') && ids.length === 1 && !this.#exists(ids[0])) return true;
    const isInLog = log.some((row) => ids.every((id) => [row._tx_bean_id, row._tx_related_id].includes(id)));
    // Guests of a series are also sent with its creation, or changed in all of its events.
    const isGuest = line?.includes(' Meetings/') && ids.length === 2;
    if (isGuest && this.#isLinked(ids) === line?.startsWith('POST')) return true;
    return isInLog || this.server.done.some((request) => `${request.method} ${request.path}` === line);
  }

  #isLinked([id = '', guest = '']: string[]): boolean {
    const { records, relations, schema } = this.server.crm;
    const meeting = records.find('Meetings', id);
    const link = schema.link('Meetings', 'contacts');
    return meeting !== undefined && some(relations.related(meeting, link), { id: guest });
  }

  /** A new record can be corrected before it is sent, so later values replace earlier ones. Returns a value with all later ones. */
  #listNewer({ ids, field, text }: Write): string[] {
    const later = this.writes.slice(this.writes.findIndex((write) => write.text === text));
    return later.flatMap((write) =>
      write.field === field && isEqual(write.ids, ids) ? (write.text ?? []) : [],
    );
  }

  #hasArrived(text: string): boolean {
    return this.server.done.some(
      ({ body, isByColleague }) => !isByColleague && JSON.stringify(body).includes(`"${text}"`),
    );
  }

  #isOnServer({ ids: [id], field = '', text }: Write): boolean {
    return KEPT.some((module) => text && this.server.crm.records.find(module, id)?.[field] === text);
  }

  #exists(id = ''): boolean {
    return MODULES.some((module) => this.server.crm.records.find(module, id));
  }

  /** The user has deleted the record. What a screen that was still open has saved since doesn't matter. */
  isUnwanted(id: string): boolean {
    const isDeletion = ({ ids, line, isUndone }: Write) =>
      !isUndone && ids.length === 1 && ids[0] === id && line?.startsWith('DELETE');
    return this.writes.some(isDeletion);
  }

  /** A new line item is lost with its deal, of which the user is told. */
  #isGone(id: unknown): boolean {
    const { module = '', dealId } = this.records.find((record) => record.id === id) ?? {};
    const record = [...this.server.crm.records.withDeleted(module)].find((each) => each.id === id);
    const isItem = module === 'RevenueLineItems' && String(id).startsWith('new-');
    return Boolean(record?.deleted) || (isItem && this.#isGone(record?.opportunity_id ?? dealId));
  }

  async #checkWaitingValues(log: LogRow[], when: string): Promise<void> {
    const waiting = new Map<string, Attributes>();
    for (const row of log) {
      if (isLinkRow(row) || !row._tx_updated_fields) continue;
      const values = waiting.get(row._tx_bean_id) ?? { _module: row._tx_bean_module };
      for (const [name, { after }] of Object.entries(row._tx_updated_fields)) values[name] = after;
      waiting.set(row._tx_bean_id, values);
    }
    for (const [id, { _module, ...values }] of waiting) {
      const [stored] = await this.phone.inspect((storage) =>
        storage.records.readRecordsByIds(String(_module), [id]),
      );
      const texts = Object.fromEntries(
        Object.entries(values).filter(([name]) => FIELDS[String(_module)]?.includes(name)),
      );
      expect(stored, `the device shows what waits ${when}`).toMatchObject(texts);
    }
  }

  async #checkWaitingLinks(log: LogRow[], when: string): Promise<void> {
    const pairs = new Map<string, LogRow>();
    for (const row of log) {
      const { _tx_bean_id: id, _tx_related_id: relatedId } = row;
      if (row._tx_action !== SyncActions.UPDATE) {
        if (relatedId) pairs.set(`${relatedId} ${id}`, row);
        continue;
      }
      // A form may have chosen another partner since.
      const isMoved = some(
        ['opportunity_id', 'account_id'],
        (name) => name in (row._tx_updated_fields ?? {}),
      );
      for (const pair of isMoved ? [...pairs.keys()] : []) if (pair.endsWith(` ${id}`)) pairs.delete(pair);
    }
    for (const row of pairs.values()) {
      const { _tx_bean_id: relatedId, _tx_related_module: module, _tx_related_id: id, _tx_link: link } = row;
      // After a refused change, later ones may have changed the link.
      if (!module || !id || !link || isFailed(row)) continue;
      await this.phone.inspect(async ({ records }) => {
        const ends = [records.read(module, id), records.read(row._tx_bean_module, relatedId)];
        if ((await Promise.all(ends)).includes(undefined)) return;
        const shown = await records.readRelated({ module, id, link }, relatedId);
        const isLinked = row._tx_action !== SyncActions.UNLINK;
        expect(Boolean(shown), `the device shows the link that waits ${when}`).toBe(isLinked);
      });
    }
  }

  /**
   * A deal is worth as much as its line items: those that wait to be sent, as the device shows them, and the others, as the
   * server had them when the device has read the deal. If it doesn't know all of them, the device can leave out the total.
   */
  async #checkShownTotals(log: LogRow[], when: string): Promise<void> {
    const isWaiting = (id: unknown) => log.some((row) => row._tx_bean_id === id && changesTotals(row));
    const deals = await this.phone.readStored('Opportunities');
    const stored = await this.phone.readStored('RevenueLineItems', 'TRUE');
    const shown = stored.filter(({ _deleted }) => !_deleted);
    // Until the server reports the conflict, the device doesn't know that a colleague has changed the line item, too.
    const isUnaware = ([id, { date }]: [string, { date: number }]) =>
      isWaiting(id) &&
      !some(log, { _tx_bean_id: id, _tx_error: CONFLICT }) &&
      stored.some((item) => item.id === id && Date.parse(String(item.date_modified)) < date);
    const marks = await this.phone.readStored('_to_be_synced', 'TRUE');
    for (const { id, amount, date_modified } of deals) {
      // The phone couldn't tell which line items the server's total included, and has yet to read the deal again.
      const isToBeRead = some(marks, { bean_id: id });
      if (isToBeRead && some(this.server.listVersions(String(id)), 'isByColleague')) continue;
      const [known = { items: {} }, ...later] = this.server.listVersions(String(id), String(date_modified));
      // The device may have added some of the colleague's line items already.
      if (some(later, 'isByColleague') || Object.entries(known.items).some(isUnaware)) continue;
      const own = shown.filter((item) => item.opportunity_id === id);
      const waiting = own.filter((item) => isWaiting(item.id));
      const totals = [known, ...later].map(({ items }) => {
        const others = Object.entries(items).filter(([item]) => !isWaiting(item));
        return sum([...map(waiting, 'likely_case'), ...map(others, '1.worth')]);
      });
      const isKnown = !later.length && Object.keys(known.items).every((item) => some(own, { id: item }));
      // Users enter the amount of a deal without line items.
      const entered = this.enteredAmounts.get(String(id));
      const hadItems = this.server.listVersions(String(id)).some(({ items }) => !isEmpty(items));
      const isWaitingAlone = !log.some((row) => row._tx_bean_module === 'RevenueLineItems');
      const isEntered = entered !== undefined && !own.length && !hadItems && isWaitingAlone;
      const expected = isEntered ? [entered] : totals;
      const isOpen = amount === null && !isKnown;
      if (expected[0] && !isOpen) expect(expected, `${id} on the device ${when}`).toContain(amount);
    }
  }

  /** The totals of a quote and its groups are those of the line items that the device shows, while one of them waits. */
  async #checkShownQuotes(log: LogRow[], when: string): Promise<void> {
    const [quotes = [], groups = [], items = []] = await Promise.all(
      ['Quotes', 'ProductBundles', 'Products'].map((name) => this.phone.readStored(name)),
    );
    for (const { id, subtotal } of quotes) {
      const own = groups.filter((group) => group.quote_id === id);
      const parts = own.map((group) => items.filter((item) => item.bundle_id === group.id));
      const isWaiting = parts
        .flat()
        .some((item) => log.some((row) => row._tx_bean_id === item.id && changesTotals(row)));
      // A line item that was hidden when the phone asked for it leaves the phone, but still counts.
      const isHidden = [...this.server.crm.records.all('Products')].some(
        (item) => item.quote_id === id && !some(items, { id: item.id }) && !this.isUnwanted(item.id),
      );
      if (!isWaiting || isHidden || this.halfSaved.has(String(id))) continue;
      const totals = parts.map((some) => sumBy(some, worthOf));
      const shown = [subtotal, ...map(own, 'subtotal')];
      expect(shown, `totals of ${id} on the device ${when}`).toEqual([sum(totals), ...totals]);
    }
  }

  // Checks at the end

  /** With a good connection and some time, the phone and the server end up with the same data. */
  async #end(): Promise<void> {
    Object.assign(this.server, { fault: undefined, blockedId: undefined, isReachable: true });
    setNetwork('wifi');
    this.server.setRights();
    this.server.release();
    // The first phone also gets what the other one has sent.
    for (const _turn of this.#other ? [1, 2] : []) {
      await this.#exchangeAll();
      await this.changePhone();
    }
    await this.#exchangeAll();
    await this.#checkPhone();
    this.#checkServer();
    await this.#checkRefused();
    if (this.#other) {
      await this.changePhone();
      await this.#exchangeAll();
      await this.#checkPhone();
      this.#other.close();
    }
    this.phone.close();
  }

  /** The phone sends and gets everything. */
  async #exchangeAll(): Promise<void> {
    this.phone.setFull(false);
    this.phone.calm();
    await settle();
    await this.phone.sync();
    for (const _round of range(8)) {
      this.phone.work = 0;
      passTime(200);
      if (this.phone.layers.bulkDownload.state.queue.length) await this.download(20);
      await this.phone.layers.syncManager.sync();
      await settle();
      if (this.phone.needsSync) await this.phone.sync();
      this.phone.layers.push.questions.askAgain();
      await settle();
      while (this.phone.questions.length) await this.answerQuestion(2);
    }
    this.unsavedStages.clear();
  }

  async #checkPhone(): Promise<void> {
    await this.check('at the end');
    expect(this.openCalls, 'open calls').toBe(0);
    await this.#checkLog();
    if (!this.#other) this.#checkOrder();
    await this.#checkStars();
    await this.#checkChosen();
    await this.#checkSeries();
    await this.#checkDevice();
    await this.#checkDeals();
    await this.#checkDownload();
  }

  /** All changes that remain were refused, or depend on a refused one. */
  async #checkLog(): Promise<void> {
    const log = await this.phone.readLog();
    if (!this.#hasLosses) expect(log.filter(lacksValue), 'changes that lack a required value').toEqual([]);
    const missing: string[] = [];
    const needsMissing = (row: LogRow) => missing.some((id) => JSON.stringify(row).includes(`"${id}"`));
    // A record only goes to a colleague when the user has dealt with its refused changes.
    const isOfRefused = ({ _tx_bean_id: id, _tx_updated_fields: changes }: LogRow) =>
      Object.keys(changes ?? {}).join() === 'assigned_user_id' &&
      log.some((row) => isFailed(row) && [row._tx_bean_id, row._tx_related_id].includes(id));
    const stuck = log.filter((row) => {
      const isExplained = isFailed(row) || needsMissing(row) || isOfRefused(row);
      if (isExplained && row._tx_action === SyncActions.CREATE) missing.push(row._tx_bean_id);
      return !isExplained;
    });
    expect(stuck, 'changes that are never sent').toEqual([]);
  }

  /** Whether a deal or an account may be gone. Then its new line items, deals and quotes need another one. */
  get #hasLosses(): boolean {
    const hasDeletions = this.server.done.some(({ method }) => method === 'DELETE');
    return hasDeletions || this.writes.some(({ isUndone }) => isUndone);
  }

  /** What was refused is accepted when the cause is gone, unless something that it names was deleted or undone. */
  async #checkRefused(): Promise<void> {
    const { records } = this.server.crm;
    for (const module of KEPT) for (const record of records.all(module)) record._acl = undefined;
    for (const { _tx_bean_module: module, _tx_bean_id: id } of await this.phone.readLog())
      await this.phone.layers.storage.log.tryAgain({ module, id });
    await this.#exchangeAll();
    const log = await this.phone.readLog();
    const deleted = KEPT.flatMap((module) =>
      [...records.withDeleted(module)].filter((record) => record.deleted),
    );
    // The user may not delete accounts.
    const unwanted = log.filter(
      (row) => row._tx_action === SyncActions.DELETE && row._tx_bean_module === 'Accounts',
    );
    const reasons = [...map(deleted, 'id'), ...map(unwanted, '_tx_bean_id')];
    const isExplained = (row: LogRow) => {
      const isLeft =
        (this.#hasLosses && lacksValue(row)) || reasons.some((id) => JSON.stringify(row).includes(`"${id}"`));
      // A new quote waits with its line items until the user chooses another account.
      if (isLeft && row._tx_action === SyncActions.CREATE) reasons.push(row._tx_bean_id);
      return isLeft;
    };
    const left = log.filter((row) => !isExplained(row));
    expect(left, 'changes that are refused for good').toEqual([]);
  }

  #checkOrder(): void {
    const { done } = this.server;
    const indexOf = (text = '') =>
      done.findLastIndex(({ body }) => JSON.stringify(body).includes(`"${text}"`));
    const values = this.writes.filter(({ text, isUndone }) => text && !isUndone);
    for (const [index, write] of values.entries()) {
      const earlier = values
        .slice(0, index)
        .filter(({ field, ids }) => field === write.field && isEqual(ids, write.ids));
      for (const { text } of earlier) {
        if (indexOf(write.text) < 0) continue;
        expect(indexOf(text), `${text} came after ${write.text}`).toBeLessThanOrEqual(indexOf(write.text));
      }
    }
  }

  /** Each new record exists once, and fields that only colleagues have changed have their values. */
  #checkServer(): void {
    const { crm } = this.server;
    for (const module of KEPT) {
      // The other events of a series have its name, too.
      const isOther = ({ id, repeat_type }: StoredRecord) => repeat_type && !id.startsWith('new-');
      const all = [...crm.records.withDeleted(module)].filter((record) => !isOther(record));
      const names = all.map((record) => String(record[nameOf(module)]));
      expect(names, 'records that are there twice').toEqual(uniq(names));
    }
    for (const { module, id } of this.records) {
      const record = crm.records.find(module, id);
      for (const field of FIELDS[module] ?? []) {
        const theirs = this.theirs.get(`${id} ${field}`);
        if (!record || !theirs || this.touched.has(`${id} ${field}`)) continue;
        expect(record[field]).toBe(theirs);
      }
      const own = this.writes.filter(
        ({ ids, field, text = '', isUndone }) =>
          field === 'tag' && ids.includes(id) && !isUndone && this.#hasArrived(text),
      );
      const given = [...this.theirTags.filter((tag) => tag.id === id), ...own].map(({ text }) => text);
      if (record)
        expect(map(listOf(record.tag), 'name'), `tags of ${id}`).toEqual(expect.arrayContaining(given));
    }
  }

  /** Refused stars remain in the log. */
  async #checkStars(): Promise<void> {
    const log = JSON.stringify([await this.phone.readLog(), await this.readOther()]);
    const { marks } = this.server.crm;
    for (const { module, id } of this.records) {
      const star = this.stars.get(id);
      if (star === undefined || this.#isGone(id) || log.includes(`"${id}"`)) continue;
      expect(marks.marked('my_favorite', 'user-sally', module).has(id), `the star of ${id}`).toBe(star);
    }
  }

  async #checkChosen(): Promise<void> {
    const log = JSON.stringify([await this.phone.readLog(), await this.readOther()]);
    const given = this.records.filter(({ id }) => this.chosen.has(id) && !log.includes(`"${id}"`));
    for (const { module, id } of given) {
      const record = this.server.crm.records.find(module, id);
      if (record) expect(record, `what was chosen for ${id}`).toMatchObject(this.chosen.get(id) ?? {});
    }
  }

  /** Each series has all of its events once. Somebody who was invited later may only come to the first. */
  async #checkSeries(): Promise<void> {
    const log = JSON.stringify([await this.phone.readLog(), await this.readOther()]);
    const { records, relations, schema } = this.server.crm;
    const listGuests = (event: StoredRecord) =>
      map(relations.related(event, schema.link('Meetings', 'contacts')), 'id').sort();
    for (const { id } of this.of('Meetings')) {
      const first = records.find('Meetings', id);
      if (!first?.repeat_type || log.includes(`"${id}"`)) continue;
      const others = [...records.all('Meetings')].filter(({ repeat_parent_id }) => repeat_parent_id === id);
      const [guests] = others.map(listGuests);
      expect(others.map(listGuests), `the later guests of ${id}`).toEqual([guests, guests]);
    }
  }

  async #checkDevice(): Promise<void> {
    const { storage } = this.phone.layers;
    const { crm } = this.server;
    // Records with remaining changes may differ from the server.
    const log = JSON.stringify(await this.phone.readLog());
    const isNamed = (id: unknown) => log.includes(`"${id}"`);
    for (const { module, id } of this.records) {
      const [stored] = await storage.records.readRecordsByIds(module, [id]);
      if (!stored || isNamed(id)) continue;
      const record = crm.records.find(module, id);
      // What only a list has shown isn't all that the server has.
      const known = FIELDS[module]?.filter((name) => stored._is_whole || stored[name] !== null);
      const read = (source: Attributes | undefined) => known?.map((name) => source?.[name] || '');
      const expected = { id, texts: read(record) };
      expect({ id, texts: read(stored) }, 'the device has what the server has').toEqual(expected);
    }
    for (const { module, id } of this.of('Accounts')) {
      const record = crm.records.find(module, id);
      if (!record) continue;
      const path = { id, link: 'contacts' };
      await this.ask((callbacks) => app.api.relationships('read', module, path, { max_num: 100 }, callbacks));
      const stored = await storage.records.listRelated({ module, ...path }, { max_num: 100 });
      const related = crm.relations.related(record, crm.schema.link(module, 'contacts'));
      const list = (records: Attributes[]) => {
        const ids = records.map((each) => String(each.id));
        return { id, contacts: ids.filter((each) => !isNamed(each)).sort() };
      };
      expect(list(stored), 'the device has the same links').toEqual(list(related));
    }
  }

  /** A deal is worth as much as its line items. Without any, it has the amount that the user has entered. */
  async #checkDeals(): Promise<void> {
    const log = JSON.stringify(await this.phone.readLog());
    const { records } = this.server.crm;
    const items = [...records.all('RevenueLineItems')];
    for (const { id } of this.of('Opportunities')) {
      const deal = records.find('Opportunities', id);
      const own = items.filter((item) => item.opportunity_id === id);
      if (!deal || [deal, ...own].some((record) => log.includes(`"${record.id}"`))) continue;
      const expected = own.length
        ? sumBy(own, (item) => Number(item.likely_case))
        : this.enteredAmounts.get(id);
      // When the server has lost all line items of a deal, nobody remembers what was entered before.
      if (own.length || Number(deal.amount))
        expect(Number(deal.amount), `${id} on the server`).toBe(expected ?? 0);
      const [stored] = await this.phone.layers.storage.records.readRecordsByIds('Opportunities', [id]);
      if (stored) expect(Number(stored.amount), `${id} on the device`).toBe(Number(deal.amount));
    }
  }

  async #checkDownload(): Promise<void> {
    const { storage, bulkDownload } = this.phone.layers;
    expect(bulkDownload.state.queue, 'what is left of the download').toEqual([]);
    for (const [module, ids] of this.awaited) {
      // The server may have refused the download. After a deletion the next page starts too late and skips a record.
      const isWhole = bulkDownload.state.status[module]?.status === 200;
      const hasDeletions = [...this.server.crm.records.withDeleted(module)].some(({ deleted }) => deleted);
      // A record that was hidden when the phone asked for it leaves the phone until the user opens it again.
      if (!isWhole || hasDeletions || this.server.restricted.has(module)) continue;
      const stored = await storage.records.readRecordsByIds(module, ids);
      expect(stored.map(({ id }) => id).sort(), 'all records are downloaded').toEqual(ids);
    }
  }
}

const lacksValue = (row: LogRow) => row._tx_error_code === 'missing_parameter';

const nameOf = (module: string) => FIELDS[module]?.[0] ?? '';

function setNetwork(type: 'wifi' | 'none'): void {
  Object.assign(app, { network: { type } });
}

function passTime(seconds: number): void {
  vi.setSystemTime(Date.now() + seconds * 1000);
}

/** All kinds of events, by name. */
const steps = {
  // The user

  async create(history: History, a: number, b: number): Promise<void> {
    const module = history.pick(MODULES, a) ?? '';
    const id = history.createId();
    const text = history.write();
    const values: Attributes = { id, [nameOf(module)]: text };
    const child =
      b % 3 === 2 && module === 'Accounts'
        ? { id: history.createId(), last_name: history.write() }
        : undefined;
    if (child) values.contacts = { create: [child] };
    history.records.push({ module, id });
    await history.ask(
      (callbacks) => app.api.records('create', module, values, {}, callbacks),
      () => {
        history.writes.push({ ids: [id], field: nameOf(module), text });
        if (!child) return;
        history.records.push({ module: 'Contacts', id: child.id });
        history.writes.push({ ids: [child.id], field: 'last_name', text: child.last_name });
      },
    );
  },

  async createRelated(history: History, a: number, b: number): Promise<void> {
    const path = history.pick(PATHS, a);
    const owner = path && history.pick(history.of(path.module), b);
    if (!owner || !(await history.open(owner))) return;
    const id = history.createId();
    const field = nameOf(path.relatedModule);
    const text = history.write();
    history.records.push({ module: path.relatedModule, id });
    const assigned_user_id = b > 5 ? COLLEAGUE : USER;
    const target = { id: owner.id, link: path.link, related: { id, [field]: text, assigned_user_id } };
    await history.ask(
      (callbacks) => app.api.relationships('create', owner.module, target, {}, callbacks),
      () => {
        history.writes.push({ ids: [id], field, text });
        history.choose(id, { assigned_user_id });
      },
    );
  },

  /** Creates a meeting, or a series of three. */
  async meet(history: History, a: number): Promise<void> {
    const id = history.createId();
    const name = history.write();
    const times = { date_start: '2026-03-10T10:00:00Z', date_end: '2026-03-10T11:00:00Z' };
    const values = { id, name, ...times, ...(a % 3 && SERIES) };
    history.records.push({ module: 'Meetings', id });
    await history.ask(
      (callbacks) => app.api.records('create', 'Meetings', values, {}, callbacks),
      () => history.writes.push({ ids: [id], field: 'name', text: name }),
    );
  },

  /** Moves a meeting to another day, with all events of its series. */
  async postpone(history: History, a: number, b: number): Promise<void> {
    const meeting = history.pick(history.of('Meetings'), a);
    const seen = meeting && (await history.openForm(meeting));
    if (!seen) return;
    const { module, id } = meeting;
    const day = `2026-03-${11 + b}`;
    const times = { date_start: `${day}T10:00:00Z`, date_end: `${day}T11:00:00Z` };
    history.forget(id, Object.keys(times));
    const query = seen.repeat_type ? { all_recurrences: true } : {};
    const options = { headers: { 'X-TIMESTAMP': String(seen.date_modified ?? '') } };
    const isWaitingThere = some(await history.readOther(), { _tx_bean_id: id });
    await history.ask(
      (callbacks) => app.api.records('update', module, { id, ...times }, query, callbacks, options),
      () => {
        if (!isWaitingThere) history.choose(id, times);
      },
    );
  },

  /** Invites a contact to a meeting, or no longer does. */
  async invite(history: History, a: number, b: number): Promise<void> {
    const [meeting, guest] = [history.of('Meetings'), history.of('Contacts')].map((some) =>
      history.pick(some, a),
    );
    await changeLink(history, [meeting, guest], b % 3 ? 'create' : 'delete');
  },

  /** Creates a deal together with its line items. */
  async sell(history: History, a: number, b: number): Promise<void> {
    const account = history.pick(history.of('Accounts'), a);
    if (!account || !(await history.open(account))) return;
    const deal = {
      id: history.createId(),
      name: history.write(),
      account_id: account.id,
      ...SALE,
    };
    const items = range(b % 3).map(() => history.makeItem());
    const amount = sumBy(items, 'likely_case') || 5000;
    const values = { ...deal, amount, ...(items.length && { revenuelineitems: { create: items } }) };
    if (!items.length) history.enteredAmounts.set(deal.id, amount);
    history.records.push({ module: 'Opportunities', id: deal.id });
    await history.ask(
      (callbacks) => app.api.records('create', 'Opportunities', values, {}, callbacks),
      () => {
        history.writes.push({ ids: [deal.id], field: 'name', text: deal.name });
        for (const { id, name } of items) {
          history.records.push({ module: 'RevenueLineItems', id, dealId: deal.id });
          history.writes.push({ ids: [id], field: 'name', text: name });
        }
      },
    );
  },

  async sellMore(history: History, a: number): Promise<void> {
    const deal = history.pick(history.of('Opportunities'), a);
    if (!deal || !(await history.open(deal))) return;
    const item = history.makeItem();
    history.records.push({ module: 'RevenueLineItems', id: item.id, dealId: deal.id });
    const target = { id: deal.id, link: 'revenuelineitems', related: item };
    await history.ask(
      (callbacks) => app.api.relationships('create', 'Opportunities', target, {}, callbacks),
      () => history.writes.push({ ids: [item.id], field: 'name', text: item.name }),
    );
  },

  async price(history: History, a: number, b: number): Promise<void> {
    const item = await findItem(history, a, b);
    if (!item) return;
    await saveThroughList(history, item, { id: item.id, likely_case: 1000 * (b + 1) });
  },

  /** Changes the stage of a deal and of its open line items. */
  async advance(history: History, a: number, b: number): Promise<void> {
    const deal = history.pick(history.of('Opportunities'), a);
    const seen = deal && (await history.openForm(deal));
    const stage = history.pick(STAGES, b);
    if (!seen || seen.sales_stage === stage) return;
    const values = { id: deal.id, sales_stage: stage, sales_stage_cascade: stage };
    const options = { seen: { ...seen, sales_stage_cascade: '' } };
    history.unsavedStages.add(deal.id);
    await history.ask(
      (callbacks) => app.api.records('update', deal.module, values, {}, callbacks, options),
      () => history.unsavedStages.delete(deal.id),
    );
  },

  async advanceItem(history: History, a: number, b: number): Promise<void> {
    const item = await findItem(history, a, b >> 2);
    if (!item) return;
    const { id } = item;
    const values = { id, sales_stage: history.pick(STAGES, b) };
    history.unsavedStages.add(id);
    await saveThroughList(history, item, values, undefined, () => history.unsavedStages.delete(id));
  },

  /** Moves a line item to another deal. */
  async resell(history: History, a: number, b: number): Promise<void> {
    const item = await findItem(history, a, b);
    const deal = history.pick(history.of('Opportunities'), b);
    if (!item || !deal || !(await history.open(deal))) return;
    const values = { id: item.id, opportunity_id: deal.id };
    await history.ask((callbacks) => app.api.records('update', item.module, values, {}, callbacks));
  },

  /** Creates a quote with a group of line items. */
  async offer(history: History, a: number, b: number): Promise<void> {
    const account = history.pick(history.of('Accounts'), a);
    if (!account || !(await history.open(account))) return;
    const describe = () => ({ id: history.createId(), name: history.write(), currency_id: 'sek' });
    const [quote, group] = [describe(), describe()];
    history.records.push({ module: 'Quotes', id: quote.id });
    const items = range((b % 3) + 1).map((index) => ({
      ...describe(),
      ...{ quote_id: quote.id, quantity: 1, discount_price: 10 * (index + 1), subtotal: 10 * (index + 1) },
    }));
    const subtotal = sumBy(items, 'subtotal');
    const groups = [{ ...group, subtotal, products: { create: items } }];
    const shown = { date_quote_expected_closed: '2026-06-01', billing_account_id: account.id };
    const values = { ...quote, ...shown, subtotal, product_bundles: { create: groups } };
    await history.ask(
      (callbacks) => app.api.records('create', 'Quotes', values, {}, callbacks),
      () => {
        for (const { id } of items) history.records.push({ module: 'Products', id });
        for (const { id, name } of [quote, group, ...items])
          history.writes.push({ ids: [id], field: 'name', text: name });
      },
    );
  },

  /** Offers more of a line item. Without a network, the form also saves the new totals of its group and quote. */
  async haggle(history: History, a: number, b: number): Promise<void> {
    const quote = history.pick(history.of('Quotes'), a);
    const [group] = listContent((quote && (await history.open(quote)))?.bundles);
    const items = listContent(group?.product_bundle_items);
    const item = history.pick(items, b);
    if (!quote || !group || !item) return;
    item.quantity = b + 2;
    const changed = { id: String(item.id), quantity: item.quantity };
    const subtotal = sumBy(items, worthOf);
    const changes: [module: string, values: Attributes][] =
      app.network.type === 'none'
        ? [
            ['Quotes', { id: quote.id, subtotal }],
            ['ProductBundles', { id: String(group.id), subtotal }],
            ['Products', { ...changed, subtotal: worthOf(item) }],
          ]
        : [['Products', changed]];
    for (const [module, values] of changes)
      await history.ask((callbacks) => app.api.records('update', module, values, {}, callbacks));
    if (history.phone.isDead) history.halfSaved.add(quote.id);
    else history.halfSaved.delete(quote.id);
  },

  async edit(history: History, a: number, b: number): Promise<void> {
    const record = history.pick(history.records, a);
    if (!record) return;
    const { module, id } = record;
    const seen = await history.openForm(record);
    if (!seen) return;
    const [all = [], chosen = ''] = [FIELDS[module], history.pick(FIELDS[module] ?? [], b)];
    // Some forms change several fields at once.
    const values = Object.fromEntries((b > 8 ? all : [chosen]).map((field) => [field, history.write()]));
    for (const field of Object.keys(values)) history.touched.add(`${id} ${field}`);
    history.forget(id, Object.keys(values));
    const options = { headers: { 'X-TIMESTAMP': String(seen.date_modified ?? '') } };
    // Until the app reports success, the phone may lose them when it dies. It can also have stored them already.
    const writes = Object.entries(values).map(
      ([field, text]): Write => ({ ids: [id], field, text, isUndone: true }),
    );
    history.writes.push(...writes);
    await history.ask(
      (callbacks) => app.api.records('update', module, { id, ...values }, {}, callbacks, options),
      () => {
        // If the deletion of the record is undone later, this doesn't come back either.
        for (const write of writes) write.isUndone = history.isUnwanted(id);
      },
    );
  },

  /** Empties a field that isn't required. */
  async clear(history: History, a: number, b: number): Promise<void> {
    const record = history.pick(history.records, a);
    const field = history.pick(FIELDS[record?.module ?? '']?.slice(1) ?? [], b);
    const seen = record && field ? await history.openForm(record) : undefined;
    if (!record || !field || !seen?.[field]) return;
    const { module, id } = record;
    history.touched.add(`${id} ${field}`);
    history.forget(id, [field]);
    const isWaitingThere = some(await history.readOther(), { _tx_bean_id: id });
    const options = { headers: { 'X-TIMESTAMP': String(seen.date_modified ?? '') } };
    await history.ask(
      (callbacks) => app.api.records('update', module, { id, [field]: '' }, {}, callbacks, options),
      () => {
        history.writes.push({ ids: [id], field, text: '' });
        if (!isWaitingThere) history.choose(id, { [field]: '' });
      },
    );
  },

  /** Gives a note another file. */
  async attach(history: History, a: number): Promise<void> {
    const note = history.pick(history.of('Notes'), a);
    if (!note || !(await history.openForm(note))) return;
    const { module, id } = note;
    history.forget(id, ['filename']);
    const isWaitingThere = some(await history.readOther(), { _tx_bean_id: id });
    const filename = `${history.createId()}txt`;
    const upload = { fieldName: 'filename', fileData: { name: filename, binary: new Blob([filename]) } };
    await history.ask(
      (callbacks) => app.api.file('create', { module, id, field: 'filename' }, upload, callbacks),
      () => {
        if (!isWaitingThere) history.choose(id, { filename });
      },
    );
  },

  /** Changes a record that was opened from the list of another one: a text, the owner, or both. */
  async editRelated(history: History, a: number, b: number): Promise<void> {
    const record = history.pick(
      history.records.filter(({ module }) => some(LISTS, { relatedModule: module })),
      a,
    );
    const seen = record && (await history.openForm(record));
    if (!seen) return;
    const { module, id } = record;
    const text = b % 3 ? history.write() : '';
    const owner = b % 3 === 1 ? '' : b % 4 ? COLLEAGUE : USER;
    const field = nameOf(module);
    const values = { id, ...(text && { [field]: text }), ...(owner && { assigned_user_id: owner }) };
    if (text) history.touched.add(`${id} ${field}`);
    history.forget(id, Object.keys(values));
    const isUndone = history.isUnwanted(id);
    await saveThroughList(history, record, values, seen, () => {
      if (text) history.writes.push({ ids: [id], field, text, isUndone });
      if (owner) history.choose(id, { assigned_user_id: owner });
    });
  },

  /** Chooses another account for a contact, perhaps in a form that was opened from the present one. */
  async move(history: History, a: number, b: number): Promise<void> {
    const [account, contact] = pickPair(history, a, b);
    if (!account || !contact || !(await history.open(account))) return;
    const seen = await history.openForm(contact);
    if (seen) await saveThroughList(history, contact, { id: contact.id, account_id: account.id }, seen);
  },

  /** The user tries to send a refused change again. */
  async again({ phone }: History, a: number): Promise<void> {
    const failed = (await phone.readLog()).filter(isFailed);
    const { _tx_bean_module: module = '', _tx_bean_id: id } = failed[a % failed.length] ?? {};
    if (id) await attempt(phone.layers.storage.log.tryAgain({ module, id }));
  },

  /** Adds a tag to those that the form shows. */
  async tag(history: History, a: number): Promise<void> {
    const record = history.pick(
      history.records.filter(({ module }) => MODULES.includes(module)),
      a,
    );
    const seen = record && (await history.openForm(record));
    if (!seen) return;
    const { module, id } = record;
    const text = history.write();
    const values = { id, tag: [...listOf(seen.tag), { name: text }] };
    // A colleague may have added a tag since the device has answered.
    const options = { headers: { 'X-TIMESTAMP': String(seen.date_modified ?? '') }, seen };
    await history.ask(
      (callbacks) => app.api.records('update', module, values, {}, callbacks, options),
      () => history.writes.push({ ids: [id], field: 'tag', text }),
    );
  },

  async comment(history: History, a: number): Promise<void> {
    const record = history.pick(history.of('Accounts'), a);
    if (!record || !(await history.open(record))) return;
    const { module, id } = record;
    const text = history.write();
    // The app sets the date of a comment itself, so that the comment can be sorted.
    const now = getTimestamp();
    const comment = { id: history.createId(), entry: text, date_entered: now, date_modified: now };
    const values = { id, commentlog_link: { create: [comment] } };
    await history.ask(
      (callbacks) => app.api.records('update', module, values, {}, callbacks),
      () => history.writes.push({ ids: [comment.id, id], field: 'entry', text }),
    );
  },

  async delete(history: History, a: number): Promise<void> {
    const record = history.pick(history.records, a);
    if (!record) return;
    const { module, id } = record;
    const seen = await history.open(record);
    if (!seen) return;
    const rows = await history.phone.readLog();
    await history.ask(
      (callbacks) => app.api.records('delete', module, { id }, {}, callbacks),
      () => {
        // Earlier changes of the record no longer matter.
        for (const write of history.writes) if (write.ids.includes(id)) write.isUndone = true;
        history.writes.push({ ids: [id], line: `DELETE ${module}/${id}` });
      },
    );
    // A new deal that the server has refused takes its line items with it.
    const left = await history.phone.readLog();
    const isPart = (row: LogRow) => row._tx_action === SyncActions.CREATE && row._tx_related_id === id;
    for (const row of rows.filter(isPart))
      if (isFailedNew(rows, id) && !some(left, { _tx_uid: row._tx_uid }))
        noteUndone(history, row, left, true);
  },

  async link(history: History, a: number, b: number): Promise<void> {
    await changeLink(history, pickPair(history, a, b), 'create');
  },

  async unlink(history: History, a: number, b: number): Promise<void> {
    await changeLink(history, pickPair(history, a, b), 'delete');
  },

  async favorite(history: History, a: number, b: number): Promise<void> {
    const record = history.pick(history.records, a);
    if (!record || !(await history.open(record))) return;
    const { module, id } = record;
    const isStar = b % 2 === 0;
    // If the phone dies now, either may be right. The same goes for a star that waits on the other phone.
    history.stars.delete(id);
    const isWaitingThere = some(await history.readOther(), { _tx_bean_id: id });
    await history.ask(
      (callbacks) => app.api.favorite(module, id, isStar, callbacks),
      () => {
        if (!isWaitingThere) history.stars.set(id, isStar);
      },
    );
  },

  async unfollow(history: History, a: number): Promise<void> {
    const record = history.pick(history.records, a);
    if (!record || !(await history.open(record))) return;
    await history.ask((callbacks) => app.api.follow(record.module, record.id, false, callbacks));
  },

  async undo(history: History, a: number): Promise<void> {
    const { phone } = history;
    const rows = await phone.readLog();
    const row = history.pick(rows, a);
    if (!row || phone.layers.syncManager.isSyncing()) return;
    const isTakenBack = await attempt(phone.layers.push.undo(row._tx_uid));
    // If the phone crashed during the undo, the change may or may not be undone.
    const left = await phone.readLog();
    const isWaiting = (other: LogRow) => left.some(({ _tx_uid }) => _tx_uid === other._tx_uid);
    if (!phone.isDead && !isTakenBack) return;
    // A new deal takes its line items with it.
    const parts = rows.filter((other) => other._tx_action === SyncActions.CREATE && !isWaiting(other));
    for (const undone of uniq([row, ...parts])) noteUndone(history, undone, left, isTakenBack);
  },

  async answer(history: History, a: number): Promise<void> {
    await history.answerQuestion(a % 3);
  },

  /** The user comes back to the app after a long time. */
  async resume({ phone }: History): Promise<void> {
    phone.layers.push.questions.askAgain();
  },

  async readRecord(history: History, a: number): Promise<void> {
    const record = history.pick(history.records, a);
    if (record)
      await history.ask((callbacks) =>
        app.api.records('read', record.module, { id: record.id }, {}, callbacks),
      );
  },

  async readList(history: History, a: number, b: number): Promise<void> {
    const path = history.pick(PATHS, a);
    const owner = path && history.pick(history.of(path.module), b);
    if (!owner) return;
    const target = { id: owner.id, link: path.link };
    await history.ask((callbacks) => app.api.relationships('read', owner.module, target, {}, callbacks));
  },

  // A colleague

  /** Creates a record with all fields, which the phone only sees in a list. */
  async theirCreate(history: History, a: number): Promise<void> {
    const module = history.pick(MODULES, a) ?? '';
    const fields = FIELDS[module] ?? [];
    const id = history.createId();
    const values = Object.fromEntries(fields.map((field) => [field, history.write('colleague')]));
    const tag = history.write('colleague');
    await history.server.act(`POST ${module}`, { id, ...values, tag: [{ name: tag }] });
    for (const field of fields) history.theirs.set(`${id} ${field}`, String(values[field]));
    history.theirTags.push({ id, text: tag });
    history.records.push({ module, id });
    const query = { fields: nameOf(module), max_num: 100 };
    const list = await history.ask((callbacks) => app.api.records('read', module, {}, query, callbacks));
    for (const record of listOf(list?.records)) history.see(record);
  },

  async theirTag(history: History, a: number): Promise<void> {
    const record = history.pick(
      history.records.filter(({ module }) => MODULES.includes(module)),
      a,
    );
    const present = record && history.server.crm.records.find(record.module, record.id);
    if (!present) return;
    const text = history.write('colleague');
    const tag = [...listOf(present.tag), { name: text }];
    const answer = await history.server.act(`PUT ${record.module}/${record.id}`, { tag });
    if (answer) history.theirTags.push({ id: record.id, text });
  },

  async theirEdit(history: History, a: number, b: number): Promise<void> {
    const record = history.pick(history.records, a);
    const field = record && history.pick(FIELDS[record.module] ?? [], b);
    if (!record || !field) return;
    const text = history.write('colleague');
    history.forget(record.id, [field]);
    const answer = await history.server.act(`PUT ${record.module}/${record.id}`, { [field]: text });
    if (answer) history.theirs.set(`${record.id} ${field}`, text);
  },

  /** Changes the price of a line item, or adds another one to its deal. */
  async theirSale(history: History, a: number, b: number): Promise<void> {
    const item = history.pick(history.of('RevenueLineItems'), a);
    const deal = history.pick(history.of('Opportunities'), a);
    if (item && b % 2) {
      await history.server.act(`PUT RevenueLineItems/${item.id}`, { likely_case: 70 * (b + 1) });
    } else if (deal) {
      const added = history.makeItem('colleague');
      await history.server.act(`POST Opportunities/${deal.id}/link/revenuelineitems`, added);
    }
  },

  async theirDelete(history: History, a: number): Promise<void> {
    const record = history.pick(history.records, a);
    if (record) await history.server.act(`DELETE ${record.module}/${record.id}`);
  },

  /** Gives a contact or a line item to another record. */
  async theirMove(history: History, a: number, b: number): Promise<void> {
    const [moved, owner, field] =
      a % 2
        ? [history.of('Contacts'), history.of('Accounts'), 'account_id']
        : [history.of('RevenueLineItems'), history.of('Opportunities'), 'opportunity_id'];
    const [record, target] = [history.pick(moved, a >> 1), history.pick(owner, b)];
    if (record && target)
      await history.server.act(`PUT ${record.module}/${record.id}`, { [field]: target.id });
  },

  /** An administrator takes a right away from the user, or gives it back. */
  async theirRights(history: History, a: number, b: number): Promise<void> {
    const [module = '', right = ''] = [history.pick(MODULES, a), history.pick(RIGHTS, b)];
    history.server.setRights(right ? { [module]: { [right]: 'no' } } : {});
  },

  /** From now on, the user may only edit their own records, or all again. */
  async theirOwn(history: History, a: number): Promise<void> {
    const rights = { edit: 'owner', delete: 'owner' } as const;
    history.server.setRights(a % 3 ? Object.fromEntries(MODULES.map((module) => [module, rights])) : {});
  },

  /** An administrator closes a field to the user, or opens it again. */
  async theirLock(history: History, a: number, b: number): Promise<void> {
    const record = history.pick(history.records, a);
    const stored = record && history.server.crm.records.find(record.module, record.id);
    if (stored) stored._acl = b % 3 ? { fields: { description: { write: 'no' } } } : undefined;
  },

  async theirLink(history: History, a: number, b: number): Promise<void> {
    const [account, contact] = pickPair(history, a, b);
    const method = a % 2 ? 'POST' : 'DELETE';
    if (account && contact)
      await history.server.act(`${method} Accounts/${account.id}/link/contacts/${contact.id}`);
  },

  // The network

  async network(history: History, a: number): Promise<void> {
    history.server.isReachable = a % 2 === 0;
    setNetwork(a % 2 === 0 ? 'wifi' : 'none');
  },

  async fault(history: History, a: number, b: number): Promise<void> {
    const fault = history.pick(FAULTS, a);
    if (fault) history.server.fault = { in: b % 6, fault };
  },

  /** A proxy blocks all requests for one record. */
  async block(history: History, a: number, b: number): Promise<void> {
    history.server.blockedId = b % 2 ? undefined : history.pick(history.records, a)?.id;
  },

  /** The server carries out one of the next requests, but its answer is lost together with the connection. */
  async lose(history: History, a: number): Promise<void> {
    const onMeet = () => setNetwork('none');
    history.server.fault = { in: a % 3, fault: { cut: 'after' }, onMeet };
  },

  async hold(history: History, a: number, b: number): Promise<void> {
    const release = () => history.server.release({ isReversed: b % 2 === 0 });
    if (a % 3 === 0) history.server.isHolding = true;
    else if (a % 3 === 1) release();
    else history.phone.interruption = { in: b, happen: release };
  },

  // The phone

  async death(history: History, a: number, b: number): Promise<void> {
    history.phone.death = { in: a % 8, when: b % 2 ? 'after' : 'before' };
  },

  async otherPhone(history: History): Promise<void> {
    await history.changePhone();
  },

  async switchOff(history: History): Promise<void> {
    // The app learns from the server that offline mode was disabled.
    if (!history.server.isReachable) return;
    await history.phone.switchOffAndOn();
    history.openCalls = 0;
  },

  async lend(history: History, a: number, b: number): Promise<void> {
    // Signing in needs a connection.
    if (!history.server.isReachable) return;
    const isAgreed = a % 2 === 0;
    const { layers } = history.phone;
    const wasAsked = await history.phone.lend({ isAgreed, isForced: b % 2 === 0 });
    // While changes are being sent, the user is still signed in.
    if (history.phone.layers !== layers) history.openCalls = 0;
    if (wasAsked && isAgreed) await history.giveUpWaiting();
  },

  async full(history: History, a: number): Promise<void> {
    history.phone.setFull(a % 2 === 0);
  },

  async clock(history: History): Promise<void> {
    passTime(-HOUR);
    history.server.lead += HOUR * 1000;
  },

  // Time

  async tick(history: History): Promise<void> {
    passTime(200);
    await attempt(history.phone.layers.syncManager.sync());
  },

  async token(history: History): Promise<void> {
    history.phone.expireToken();
  },

  async metadata(history: History, a: number): Promise<void> {
    // New metadata is rare, and slow to test.
    if (a % 4) return;
    const name = `extra_${a}_c`;
    history.server.metadata.addField('Accounts', { name, type: 'varchar', label: 'Extra' });
  },

  /** Starts a download or continues it. The next steps interrupt it. */
  async download(history: History, a: number, b: number): Promise<void> {
    const { bulkDownload } = history.phone.layers;
    const { server, awaited } = history;
    const [order] = bulkDownload.state.queue[0]?.modules ?? [];
    const module = order?.name ?? history.pick(MODULES, a) ?? '';
    const ids = awaited.get(module) ?? range(5).map((index) => `${module}-${index}`);
    if (!awaited.has(module)) {
      awaited.set(module, ids);
      for (const id of ids)
        await server.act(`POST ${module}`, { id, [nameOf(module)]: history.write('colleague') });
    }
    if (order) {
      await server.act(`PUT ${module}/${history.pick(ids, a)}`, { description: history.write('colleague') });
    } else {
      bulkDownload.enqueue({ name: 'complete', modules: [{ name: module, limit: 1000, pageSize: 2 }] });
    }
    await history.download(b % 4);
    if (b > 8) await attempt(bulkDownload.stop());
  },

  /** Removes as many records as allowed. Downloaded records have to be downloaded again. */
  async cleanUp(history: History, a: number): Promise<void> {
    const { storage, bulkDownload } = history.phone.layers;
    if (bulkDownload.state.queue.length) return;
    const module = history.pick(MODULES, a) ?? '';
    const modules = [{ moduleName: module, recordsCount: 5000 }];
    bulkDownload.update({ status: {} });
    await attempt(storage.space.compact({ modules, expirationDate: '2027-01-01T00:00:00+00:00' }));
  },
};

const isFailedNew = (rows: LogRow[], id: string) =>
  rows.some((row) => row._tx_action === SyncActions.CREATE && row._tx_bean_id === id && isFailed(row));

function noteUndone(history: History, row: LogRow, left: LogRow[], isTakenBack?: boolean): void {
  history.stars.delete(row._tx_bean_id);
  history.chosen.delete(row._tx_bean_id);
  const isNew = row._tx_action === SyncActions.CREATE;
  // The record can't be used from now on, and no waiting change may refer to it.
  if (isNew) remove(history.records, ({ id }) => id === row._tx_bean_id);
  if (isNew && !left.some(({ _tx_uid }) => _tx_uid === row._tx_uid)) {
    expect(JSON.stringify(left)).not.toContain(`"${row._tx_bean_id}"`);
  }
  const values = isLinkRow(row) ? [] : map(row._tx_updated_fields, 'after');
  for (const write of history.writes) {
    // Other records can show the name of this one.
    const isOfRow = write.ids.includes(row._tx_bean_id);
    const isValue = isOfRow && write.text && JSON.stringify(values).includes(`"${write.text}"`);
    const isOther =
      !write.text && write.ids.every((id) => [row._tx_bean_id, row._tx_related_id].includes(id));
    if (isValue || isOther || (isNew && write.ids.includes(row._tx_bean_id)))
      Object.assign(write, { isUndone: true, isTakenBack });
  }
}

const worthOf = ({ quantity, discount_price }: Attributes) => Number(quantity) * Number(discount_price);

/** The records of a list in an answer of the server or the device. */
const listContent = (list: unknown) => (Array.isArray(list) ? listOf(list) : recordsOf(list));

/** Whether a change of a line item, other than of its name, affects what its deal or quote is worth. */
function changesTotals(row: LogRow): boolean {
  const isOfItem = [SyncActions.CREATE, SyncActions.DELETE].some((action) => action === row._tx_action);
  const changes = Object.keys(row._tx_updated_fields ?? {});
  return (
    isOfItem ||
    isLinkRow(row) ||
    changes.some((name) => ['likely_case', 'opportunity_id', 'quantity'].includes(name))
  );
}

/** Opens a line item from the list of its deal. */
async function findItem(history: History, a: number, b: number): Promise<KnownRecord | undefined> {
  const deal = history.pick(history.of('Opportunities'), a);
  if (!deal || !(await history.open(deal))) return undefined;
  const target = { id: deal.id, link: 'revenuelineitems' };
  const list = await history.ask((callbacks) =>
    app.api.relationships('read', deal.module, target, {}, callbacks),
  );
  const item = history.pick(listOf(list?.records), b);
  const record = { module: 'RevenueLineItems', id: String(item?.id) };
  if (!item || !(await history.open(record))) return undefined;
  // The app closes the screen of a record that the user may no longer see.
  const isKept = some(await history.phone.readStored(record.module), { id: record.id, _deleted: 0 });
  return isKept ? record : undefined;
}

function pickPair(history: History, a: number, b: number): (KnownRecord | undefined)[] {
  return [history.pick(history.of('Accounts'), a), history.pick(history.of('Contacts'), b)];
}

async function changeLink(
  history: History,
  [owner, contact]: (KnownRecord | undefined)[],
  method: 'create' | 'delete',
): Promise<void> {
  if (!owner || !contact || !(await history.open(owner)) || !(await history.open(contact))) return;
  const path = { id: owner.id, link: 'contacts' };
  const list = await history.ask((callbacks) =>
    app.api.relationships('read', owner.module, path, {}, callbacks),
  );
  const records: Attributes[] = (list?.records as Attributes[]) ?? [];
  const isLinked = records.some(({ id }) => id === contact.id);
  if (!list || isLinked === (method === 'create')) return;
  const target = { ...path, relatedId: contact.id, related: {} };
  const verb = method === 'create' ? 'POST' : 'DELETE';
  await history.ask(
    (callbacks) => app.api.relationships(method, owner.module, target, {}, callbacks),
    () => {
      const ids = [owner.id, contact.id];
      for (const write of history.writes) if (isEqual(write.ids, ids)) write.isUndone = true;
      history.writes.push({ ids, line: `${verb} ${owner.module}/${owner.id}/link/contacts/${contact.id}` });
    },
  );
}

/** Saves a form through the list from which it was opened, if the record is in any. */
async function saveThroughList(
  history: History,
  { module, id }: KnownRecord,
  related: Attributes & { id: string },
  seen?: Attributes,
  onSuccess?: () => void,
): Promise<void> {
  const options = seen && { headers: { 'X-TIMESTAMP': String(seen.date_modified ?? '') }, seen };
  const lists = LISTS.filter(({ relatedModule }) => relatedModule === module).flatMap((path) =>
    history.of(path.module).map((owner) => ({ ...path, id: owner.id })),
  );
  for (const path of lists) {
    const list = await history.ask((callbacks) =>
      app.api.relationships('read', path.module, path, {}, callbacks),
    );
    if (!some(listOf(list?.records), { id })) continue;
    const target = { ...pick(path, 'id', 'link'), relatedId: id, related };
    await history.ask(
      (callbacks) => app.api.relationships('update', path.module, target, {}, callbacks, options),
      onSuccess,
    );
    return;
  }
  await history.ask(
    (callbacks) => app.api.records('update', module, related, {}, callbacks, options),
    onSuccess,
  );
}

export const stepNames = Object.keys(steps) as Step['do'][];
