import { uniq, without } from 'lodash-es';
import { expect, vi } from 'vitest';
import { openMemoryDatabase } from '../../../../phone/memory-database';
import { RestClient } from '../../../framework/api/rest-client';
import { app } from '../../../framework/app';
import { createFileStore } from '../../../offline/storage/test-storage';
import { DraftStore } from '../../drafts/draft-store';
import { FormDrafts } from '../../drafts/form-drafts';
import { type EditView, getEditForm } from '../edit-view';
import { TestDevice } from './test-device';
import { type Entry, type Fault, SERVER, TestNetwork } from './test-network';

/** A single event. The numbers pick fields and the like, so any number works. */
export interface Step {
  do: keyof typeof steps;
  a: number;
  b: number;
}

const TEXTS = ['last_name', 'title', 'phone_work', 'description'];
const PICTURE = 'picture';

const FAULTS: Fault[] = [
  { cut: 'before' },
  { cut: 'after' },
  { isRepeated: true },
  { status: 401 },
  { status: 409 },
  { status: 412 },
  { status: 422 },
  { status: 500 },
  { status: 500, isDone: true },
  { status: 503 },
];

/** What the phone keeps when the app is closed. */
const database = openMemoryDatabase();
const files = createFileStore();

/** A tiny picture, uploaded under a unique name each time. */
const PIXEL = 'R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=';

/** A user with an open form, a colleague who edits the same record, and everything that can go wrong between them. */
export class FormHistory {
  readonly network = new TestNetwork();
  /**
   * What the user wants in a field but the app hasn't reported as saved, and the field's text when the form was opened.
   */
  readonly wanted = new Map<string, string>();
  readonly opened = new Map<string, string>();
  /** The user's answer to the next question. */
  isAgreeing = true;
  /** The texts that fields showed when the user typed. */
  readonly #seen = new Set<string>();
  /** Number of writes that the server had accepted at the last question about a colleague's change. */
  #askedAt = 0;
  /** Number of writes that have been checked. */
  #checked = 0;
  /** Messages that the app has shown since the last check. */
  words: string[] = [];
  readonly #heard: string[] = [];
  /** The session has ended or the app is reloading: the screens are closed. */
  isInterrupted = false;
  /** The last step was a tap on Save. */
  hasTappedSave = false;
  isNew = false;
  id = '';
  /** Set in offline mode: the device stores saved records and sends them later. */
  #device?: TestDevice;
  /** Values that the app has reported as saved. */
  readonly #promises = new Map<string, { text: string; isOriginal: boolean }>();
  /** Number of writes that the server had accepted when the app said "Saved", by field. */
  readonly #saved = new Map<string, number>();
  #texts = 0;
  static #histories = 0;
  readonly #number = ++FormHistory.#histories;

  /** With `isListed`, the device only knows the record from a list when the connection is lost. */
  static async play(
    list: Step[],
    { isNew = false, isOffline = false, isListed = false } = {},
  ): Promise<void> {
    const history = new FormHistory();
    history.isNew = isNew;
    try {
      await history.#begin(isOffline || isListed, isListed);
      for (const [index, step] of list.entries()) {
        await steps[step.do](history, step.a, step.b);
        await history.settle();
        await history.#check(`after step ${index}`);
      }
      await history.#end();
    } finally {
      history.#device?.stop();
    }
  }

  /** Returns a new, unique text. */
  write(author = 'user'): string {
    this.#texts += 1;
    return `${author} ${this.#number}-${this.#texts}`;
  }

  // The app

  async #begin(isOffline: boolean, isListed: boolean): Promise<void> {
    app.api = new RestClient({
      http: this.network.http,
      defaultErrorHandler: (error) => app.error.handleHttpError(error),
    });
    await this.#signIn();
    if (isOffline) this.#device = await TestDevice.start();
    this.#startDrafts().clear(app.user.get('id'));
    app.controller.clean({ disposeAll: true });
    this.#listen();
    app.controller.navigate('Contacts');
    if (!this.isNew) {
      const values = Object.fromEntries(TEXTS.map((field) => [field, this.write('server')]));
      const { id } = await this.network.act(await colleague(), 'POST', 'Contacts', values);
      this.id = String(id);
    }
    if (isListed) {
      const filter = [{ id: this.id }];
      await app.data.createBeanCollection('Contacts').fetchAsync({ filter, fields: ['name'] });
      this.connect(false);
    }
    await this.open();
  }

  /** Only a device that stores records can be used without a connection. */
  connect(isConnected: boolean): void {
    if (!this.#device || this.network.isCut !== isConnected) return;
    this.network.isCut = !isConnected;
    app.network.type = isConnected ? 'wifi' : 'none';
    app.events.trigger('network:changed');
  }

  #startDrafts(): FormDrafts {
    app.drafts = new FormDrafts(new DraftStore(() => database, files));
    return app.drafts;
  }

  /** The phone closes the app in the background, and the user starts it again. Nobody can stop what the network still holds. */
  async restart(): Promise<void> {
    if (this.network.held) return;
    await app.drafts?.write();
    // The forms don't get the chance to keep anything else.
    app.drafts = undefined;
    app.controller.clean({ disposeAll: true });
    this.isInterrupted = true;
    await this.#startDrafts().comeBack();
    await this.open();
  }

  async #signIn(): Promise<void> {
    app.api.takeTokens({ access_token: await signIn('max') });
    // After a session ends, the app asks for the server's version again.
    app.api.serverUrl = SERVER;
  }

  /** Records the messages and questions that the user sees. */
  #listen(): void {
    const { alert, dialogs } = app;
    const show = Object.getPrototypeOf(alert).show.bind(alert);
    alert.show = (key, options) => {
      const shown = show(key, options);
      if (shown && options?.level !== 'load') this.words.push([options?.messages].flat().join(' '));
      return shown;
    };
    dialogs.showAlert = async (message, options) => {
      this.words.push(message);
      options?.callback?.();
    };
    dialogs.showConfirm = async (message, options) => {
      this.words.push(message);
      options?.callback?.(this.isAgreeing ? 2 : 1);
      const isOfUnseen = options?.buttonLabels?.includes(app.lang.get('LBL_MOBILE_KEEP_OWN'));
      const isOfOthers = isOfUnseen || message.startsWith(app.lang.get('ERR_MOBILE_CONFLICT'));
      if (isOfOthers) this.#askedAt = this.network.entries.length;
      // The user discards the texts by leaving or by choosing the colleague's version.
      const isLeaving = [
        app.lang.get('LBL_MOBILE_UNSAVED_TEXT'),
        app.lang.get('LBL_MOBILE_HALF_SAVED_TEXT'),
      ].includes(message);
      if (this.isAgreeing === isLeaving) this.#giveUp(isOfUnseen ? message : undefined);
      return this.isAgreeing;
    };
    const interrupt = () => {
      this.isInterrupted = true;
      app.controller.clean({ disposeAll: true });
    };
    app.router.login = interrupt;
    Object.assign(app.tarvo, { _hasAskedForSync: false, syncApp: interrupt });
  }

  /** The user no longer wants their texts in the fields that a question names, or in any. */
  #giveUp(question?: string): void {
    for (const field of [...TEXTS, PICTURE]) {
      const label = app.lang.get(
        app.metadata.getField({ module: 'Contacts', name: field })?.vname ?? '',
        'Contacts',
      );
      if (question && !question.includes(label)) continue;
      this.wanted.delete(field);
      this.#promises.delete(field);
    }
  }

  get form(): EditView | undefined {
    return getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
  }

  /** Opens the form if it isn't open. It shows what the user had entered when it was closed. */
  async open(): Promise<void> {
    if (this.form) return;
    if (this.isInterrupted) await this.#signIn();
    this.isInterrupted = false;
    app.tarvo._hasAskedForSync = false;
    app.controller.navigate(this.isNew ? 'Contacts/create' : `Contacts/${this.id}/edit`);
    await this.settle();
    for (const field of TEXTS) {
      if (!this.wanted.has(field)) this.opened.set(field, this.getInput(field)?.value ?? '');
    }
  }

  getInput(field: string): HTMLInputElement | null {
    return this.form?.el.querySelector(`[name="${field}"]`) ?? null;
  }

  /** The user can tap Save while the cursor is still in the field. */
  type(field: string, text: string, isLeft = true): void {
    const input = this.getInput(field);
    if (!input || input.closest('[inert]')) return;
    this.#seen.add(input.value);
    input.focus();
    input.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true }));
    input.select();
    document.execCommand('insertText', false, text);
    if (isLeft) input.blur();
    this.wanted.set(field, text);
  }

  async choosePicture(): Promise<void> {
    const { form } = this;
    const input = form?.el.querySelector<HTMLInputElement>('.input_upload');
    if (!input || input.closest('[inert]')) return;
    // The app converts every picture to JPEG.
    const name = `${this.write()}.jpg`;
    const bytes = Uint8Array.from(atob(PIXEL), (letter) => letter.charCodeAt(0));
    const files = new DataTransfer();
    files.items.add(new File([bytes], name, { type: 'image/gif' }));
    input.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    input.files = files.files;
    input.dispatchEvent(new Event('change', { bubbles: true }));
    this.wanted.set(PICTURE, name);
    await expect.poll(() => form?.getChosenFile(PICTURE)?.fileData.name, { interval: 2 }).toBe(name);
  }

  tapSave(): void {
    const { el } = app.controller.layoutManager.getRecordLayout() ?? {};
    const button = el?.querySelector<HTMLElement>('.header__btn--save:not(.disabled)');
    button?.click();
    this.hasTappedSave = button !== null;
  }

  /** Waits until the app is idle. */
  async settle(): Promise<void> {
    for (let quietTurns = 0; quietTurns < 4; quietTurns++) {
      await new Promise((resolve) => setTimeout(resolve, 1));
      if (!this.network.isQuiet) quietTurns = 0;
    }
  }

  // What must be true at any time

  #getEntries(field: string): Entry[] {
    return this.network.entries.filter((entry) => entry.field === field && entry.id === this.id);
  }

  /** Restoring the old text isn't a change, so the colleague's change stays. */
  #isTheirs(field: string, value: string): boolean {
    return this.wanted.get(field) === this.opened.get(field) && value.startsWith('colleague');
  }

  /** The user has seen every text of the colleague that they replace, or was asked about it. */
  #checkColleague(when: string): void {
    const { entries } = this.network;
    for (const [index, { id, field, value, isByColleague }] of entries.entries()) {
      if (index < this.#checked || isByColleague || !TEXTS.includes(field)) continue;
      const former = entries
        .slice(0, index)
        .findLastIndex((entry) => entry.id === id && entry.field === field);
      const theirs = entries[former];
      const isLost = theirs?.isByColleague && theirs.value !== value && !this.#seen.has(theirs.value);
      if (isLost)
        expect(this.#askedAt, `${theirs.value} is replaced without a question ${when}`).toBeGreaterThan(
          former,
        );
    }
    this.#checked = entries.length;
  }

  async #check(when: string): Promise<void> {
    this.#checkColleague(when);
    const { words, hasTappedSave } = this;
    Object.assign(this, { words: [], hasTappedSave: false });
    this.#heard.push(...words);
    // A form that closes by itself has saved everything, or says that it hasn't. The session can end right after that.
    const hasLeft = !this.isInterrupted || !/\/(create|edit)$/.test(location.hash);
    if (!this.form && hasLeft) this.#onClosed(when);
    if (!this.form || this.network.held === 'all') return;
    // A save with a file first reads the record again.
    if (hasTappedSave && !this.network.held) expect(words, `what the user hears ${when}`).not.toEqual([]);
    for (const field of TEXTS.filter((name) => this.wanted.has(name))) {
      const shown = this.getInput(field)?.value ?? '';
      if (!this.#isTheirs(field, shown))
        expect(shown, `${field} in the form ${when}`).toBe(this.wanted.get(field));
    }
  }

  #onClosed(when: string): void {
    if (this.isNew && this.wanted.has('last_name')) {
      this.id = location.hash.split('/')[1] ?? '';
      this.isNew = false;
    }
    for (const [field, text] of this.wanted) {
      this.#promises.set(field, { text, isOriginal: text === this.opened.get(field) });
    }
    this.wanted.clear();
    if (this.#device) return;
    this.#checkPromises(when);
    this.#checkScreen(when);
  }

  /**
   * The server has everything that was reported as saved, exactly once. A rejected change stays in the log, where the
   * user can find it. For a rejected file, the user has seen a message.
   */
  #checkPromises(when: string, log = ''): void {
    for (const [field, { text, isOriginal }] of this.#promises) {
      const entries = this.#getEntries(field);
      const stored = entries.at(-1);
      const own = entries.findLast(({ isByColleague }) => !isByColleague)?.value;
      const isTheirs = isOriginal && stored?.isByColleague;
      const isRefused = text && [log, ...this.#heard].some((words) => words.includes(text));
      if (!isTheirs && !isRefused) {
        expect(own ?? stored?.value ?? '', `${field} is saved ${when}`).toBe(text);
      }
      const ids = uniq(this.network.entries.filter(({ value }) => value === text).map(({ id }) => id));
      if (text) expect(ids.length, `records with ${text} ${when}`).toBeLessThan(2);
      this.#saved.set(field, entries.length);
    }
    this.#promises.clear();
  }

  /** No screen falls back to the values from before the save. */
  #checkScreen(when: string): void {
    const { model } = app.controller.layoutManager.getRecordLayout() ?? {};
    if (model?.id !== this.id) return;
    for (const [field, count] of this.#saved) {
      const entries = this.#getEntries(field);
      if (!count || !model.has(field) || !TEXTS.includes(field)) continue;
      const known = entries.slice(count - 1).map(({ value }) => value);
      expect(known, `${field} on the screen ${when}`).toContain(model.get(field));
    }
  }

  /** With a good connection, everything the user wants reaches the server. */
  async #end(): Promise<void> {
    this.network.fault = undefined;
    this.connect(true);
    this.network.release();
    this.isAgreeing = true;
    await this.settle();
    await this.#check('when all is calm');
    for (let attempt = 0; attempt < 4 && this.wanted.size; attempt++) {
      await this.open();
      // The last name is required.
      if (this.isNew && !this.wanted.get('last_name')) this.type('last_name', this.write());
      this.tapSave();
      await this.settle();
      await this.#check(`after attempt ${attempt}`);
    }
    expect([...this.wanted], 'what is never saved').toEqual([]);
    await this.#sendAll();
  }

  /** The device sends its waiting changes. After a rejection it pauses first. */
  async #sendAll(): Promise<void> {
    if (!this.#device) return;
    for (let round = 0; round < 4; round++) {
      vi.setSystemTime(Date.now() + 200_000);
      await this.#device.layers.syncManager.sync();
      await this.settle();
    }
    vi.useRealTimers();
    this.#checkColleague('by the device');
    this.#checkPromises('by the device', await this.#device.readLog());
  }
}

async function signIn(name: string): Promise<string> {
  const body = JSON.stringify({ grant_type: 'password', username: name, password: name });
  const answer = await fetch(`${SERVER}/oauth2/token`, { method: 'POST', body });
  return (await answer.json()).access_token;
}

let colleagueToken: Promise<string> | undefined;

function colleague(): Promise<string> {
  colleagueToken ??= signIn('teresa');
  return colleagueToken;
}

const pick = <Item>(items: Item[], number: number): Item | undefined => items[number % items.length];

/** All possible events, by name. */
const steps = {
  async type(history: FormHistory, a: number, b: number): Promise<void> {
    await history.open();
    history.type(pick(TEXTS, a) ?? '', history.write(), b % 2 === 0);
  },

  async setBack(history: FormHistory, a: number): Promise<void> {
    await history.open();
    // The last name is required.
    const field = pick(without([...history.wanted.keys()], 'last_name', PICTURE), a) ?? 'title';
    history.type(field, history.opened.get(field) ?? '');
  },

  async choose(history: FormHistory): Promise<void> {
    await history.open();
    await history.choosePicture();
  },

  async save(history: FormHistory, a: number, b: number): Promise<void> {
    history.isAgreeing = b % 4 !== 0;
    history.tapSave();
    if (a % 3 === 0) history.tapSave();
  },

  async leave(history: FormHistory, a: number): Promise<void> {
    history.isAgreeing = a % 2 === 0;
    app.controller.goBack();
  },

  async end(history: FormHistory): Promise<void> {
    await history.restart();
  },

  async news(history: FormHistory): Promise<void> {
    if (history.form?._modelBackup) history.form.loadData({ forceFetch: true });
  },

  async colleague(history: FormHistory, a: number): Promise<void> {
    if (!history.id) return;
    const values = { [pick(TEXTS, a) ?? '']: history.write('colleague') };
    await history.network.act(await colleague(), 'PUT', `Contacts/${history.id}`, values);
  },

  /** The colleague saves while the server stores a picture. */
  async race(history: FormHistory, a: number): Promise<void> {
    history.network.duringUpload = () => steps.colleague(history, a);
  },

  async fault(history: FormHistory, a: number, b: number): Promise<void> {
    const fault = pick(FAULTS, a);
    if (fault) history.network.fault = { in: b % 2, fault };
  },

  async connection(history: FormHistory, a: number): Promise<void> {
    history.connect(a % 2 === 0);
  },

  async hold(history: FormHistory, a: number): Promise<void> {
    const held = pick(['all', 'reads'] as const, a);
    if (a % 4 < 2) history.network.held = held;
    else history.network.release();
  },
};

export const stepNames = Object.keys(steps) as Step['do'][];
