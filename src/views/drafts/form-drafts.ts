import { compact, findLast, sortBy } from 'lodash-es';
import { logError } from '../../app/logger';
import { describeUser } from '../../app/navigation/navigation-history';
import { readSetting, writeSettings } from '../../app/stores/general-settings';
import { PerUser } from '../../app/stores/per-user';
import { untilIdle } from '../../app/utils/page';
import { app } from '../../framework/app';
import { fromPlain } from '../../framework/records/remembered-values';
import { answerInTime } from '../../framework/utils/answer-in-time';
import { membersOf } from '../../framework/utils/members';
import { releaseFiles } from '../edit/form-files';
import { asIfEntered } from './as-if-entered';
import { returnTo } from './draft-place';
import type { DraftStore } from './draft-store';
import type { KeptDraft } from './drafts';
import type { GuardedScreen } from './leave-guard';
import { canOpen, handOutClosedForms } from './lost-texts';
import { readTypedText } from './typed-text';

declare module '../../app/stores/settings-store' {
  interface GeneralSettings {
    /** The device has drafts of somebody. The first screen only waits for them if there are any. */
    hasDrafts?: boolean;
  }
}

declare module '../../framework/app' {
  interface Services {
    /** Undefined until the first form is needed. */
    drafts?: FormDrafts;
  }
}

/**
 * What the user has entered in forms and not saved: on the screens that are open, and on those that the app has closed. The
 * device has a copy of all of it, for the case that the app itself is closed. A draft ends when its record is saved, when
 * the user discards it, and when they sign out.
 */
export class FormDrafts extends PerUser<KeptDraft> {
  /** The screens on which the user can enter something now, the latest one last. */
  readonly #screens = new Set<GuardedScreen>();
  /** A browser stores none. */
  readonly #store?: DraftStore;
  /** The latest user who has had a form. Their screens return by themselves until somebody else signs in or the app is closed. */
  #user?: string;
  /** What the device has of a user. */
  #former?: { user: string; reading?: Promise<void>; isRead?: boolean };
  #writes = 0;
  readonly #alerts = new Map<string, KeptDraft[]>();

  constructor(store?: DraftStore) {
    super();
    this.#store = store;
  }

  /** A phone can close the app while it shows its camera or its files, without sending it to the background first. */
  init(): void {
    const isChooser = ({ target }: Event) => target instanceof HTMLInputElement && target.type === 'file';
    document.addEventListener('click', (event) => isChooser(event) && this.write(), true);
    // The form is still preparing the file. Links wait for that, too.
    const write = () => app.interruptions.admit(() => this.write());
    document.addEventListener('change', (event) => isChooser(event) && write());
    this.prepare();
  }

  /** Makes the first copy for a user as fast as all others: the phone may close the app right after it. */
  async prepare(): Promise<void> {
    await untilIdle();
    if (this.#store) await this.#read(this.#store).catch(logError);
  }

  enter(screen: GuardedScreen): void {
    this.#user = describeUser();
    this.#screens.add(screen);
  }

  /** The device gets what the screen has kept, or learns that nothing is left of it. */
  leave(screen: GuardedScreen): void {
    if (this.#screens.delete(screen)) this.write();
  }

  /** Whether the user has a form or a text open, or types somewhere else, such as in a search box. */
  get isWriting(): boolean {
    const hasText = [...this.#screens].some(({ takesNoText }) => !takesNoText);
    return hasText || Boolean(document.activeElement?.matches(':read-write'));
  }

  onAppPause(): void {
    this.write();
  }

  /**
   * Copies everything to the device, with the text that is being typed. Never rejects, and doesn't let people wait for a
   * device that doesn't answer.
   */
  async write(): Promise<void> {
    if (!this.#store) return;
    try {
      if (!this.#hasRead) await this.#read(this.#store);
      await this.#replace(this.#store, describeUser(), this.#collect());
    } catch (error) {
      logError('Failed to store what the user is writing. ', error);
    }
  }

  async #replace(store: DraftStore, user: string, drafts: Map<string, KeptDraft>): Promise<void> {
    const hadDrafts = readSetting('hasDrafts');
    if (!drafts.size && !hadDrafts) return;
    if (!hadDrafts) writeSettings({ hasDrafts: true });
    this.#writes += 1;
    const number = this.#writes;
    const hasDrafts = await answerInTime(store.replace(user, drafts));
    if (!hasDrafts && number === this.#writes) writeSettings({ hasDrafts });
  }

  /** The user can copy these texts from an alert, also when the app was closed before they have done so. */
  keepWhileShown(alert: string, drafts: KeptDraft[]): void {
    this.#alerts.set(alert, drafts);
  }

  get #shown(): [screen: string, draft: KeptDraft][] {
    const shown = [...this.#alerts].filter(([key]) => app.alert.get(key));
    return shown.flatMap(([key, drafts]) =>
      drafts.map((draft, index) => [`${key} ${index}`, draft] as const),
    );
  }

  /** Those of closed forms come first. A form that hasn't loaded its record yet still has its draft here. */
  #collect(): Map<string, KeptDraft> {
    const screens = [...this.#screens];
    const editors = screens.map((screen) => () => compact([screen.describeChanges?.()]));
    const describe = () => screens.map((screen) => screen.describeDraft?.());
    const open = screens.length ? asIfEntered([readTypedText, ...editors], describe) : [];
    const drafts = [...this.#shown, ...this.getAll(app.user.get('id')), ...compact(open)];
    return new Map(drafts.filter(([, { place, opening }]) => !place || opening));
  }

  /**
   * After a start or a sign-in, gives the user back what the app still had when it was closed. The latest form opens in place
   * of the start screen.
   */
  async comeBack(): Promise<void> {
    if (!this.#store || this.#user === describeUser()) return;
    this.#user = describeUser();
    await this.#read(this.#store);
    app.events.once('app:view:ready', handOutClosedForms);
    const drafts = [...this.getAll(app.user.get('id')).values()];
    for (const { module, newId, files } of drafts)
      if (newId) await releaseFiles(module, newId, new Map(files).keys());
    const last = findLast(drafts, canOpen);
    if (!last) return;
    const { address } = last;
    const data = last.data ? membersOf(fromPlain(last.data)) : undefined;
    const above = drafts.filter((draft) => draft.address === address);
    const openings = sortBy(above, 'place').flatMap(({ opening, place = 0 }) =>
      opening ? returnTo({ opening, place }) : [],
    );
    app.navigation.history.resume({ url: address, data, openings });
  }

  /** Somebody else is signing in, so the app forgets the address of the closed screens. The forms return as after a restart. */
  forgetScreens(): void {
    this.#user = undefined;
  }

  /** Whether the user has left forms at an address that their server may have had before. */
  async hasAt(siteUrl: string): Promise<boolean> {
    return Boolean(await this.#store?.has(describeUser(undefined, siteUrl)));
  }

  /** The user's server has a new address. What they have written for it before returns here. */
  async followServer(siteUrl: string): Promise<void> {
    await this.#store?.move(describeUser(undefined, siteUrl), describeUser());
    this.#former = undefined;
  }

  get #hasRead(): boolean {
    return this.#former?.user === describeUser() && Boolean(this.#former.isRead);
  }

  /** If a large file takes too long, the drafts come back later: each waits for its form. */
  async #read(store: DraftStore): Promise<void> {
    const user = describeUser();
    if (this.#former?.user !== user) {
      this.#former = { user };
      this.#former.reading = this.#bringBack(store, this.#former);
    }
    if (this.#former.reading) await answerInTime(this.#former.reading);
  }

  /**
   * Brings back what the device has of the user, once: what they have saved or discarded since must not return. What is still
   * in memory is newer.
   */
  async #bringBack(store: DraftStore, former: { user: string; isRead?: boolean }): Promise<void> {
    const id = app.user.get('id');
    try {
      const drafts = await store.read(former.user);
      // The user can also have signed out.
      if (former !== this.#former) return;
      former.isRead = true;
      for (const [screen, draft] of drafts) {
        if (!this.has(id, screen)) this.keep(id, screen, draft);
      }
      // The phone can have closed the app before it had stored this.
      if (drafts.size) writeSettings({ hasDrafts: true });
    } catch (error) {
      if (former === this.#former) this.#former = undefined;
      throw error;
    }
  }

  /** The user has signed out. */
  async clear(userId: string | undefined): Promise<void> {
    const user = describeUser(userId);
    this.#former = { user, isRead: true };
    this.takeAll(userId, () => true);
    if (this.#store) await this.#replace(this.#store, user, new Map()).catch(logError);
  }
}
