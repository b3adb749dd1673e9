import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { stripHttpPrefix } from '../../framework/utils/urls';
import { logError } from '../logger';
import type { OpenAgain } from '../screens/screen-options';
import { NavigationInitiator } from './navigation-initiator';
import { readAddress } from './screen-address';
import { getStartScreen } from './start-screen';
import type { StepRecord } from './step-record';

/** Number of steps that survive a reload of the page. */
const TRAIL_LENGTH = 20;

export interface HistoryChange {
  /** Replaces the current step instead of keeping it in the history. */
  replaceCurrent?: boolean;
  /** First removes this step and all later ones. */
  cutFrom?: StepRecord;
}

interface OpenedScreen extends Pick<StepRecord, 'url' | 'data'> {
  user: string;
  /** How to open the screens on top of it again, from bottom to top. Set from when the app closes them until all are open. */
  openings?: OpenAgain[];
  /** The user has entered something there that isn't saved. */
  isUnfinished?: boolean;
  /** The app was closed there, and opens the screen in place of the start screen. */
  isFirst?: boolean;
}

/** The history of screens that the user has opened. The browser's history only mirrors it. */
export class NavigationHistory {
  /** The steps before the current one, oldest first. */
  #steps: StepRecord[] = [];
  #current: StepRecord | null = null;
  /** The step that was shown before the current one, even if it isn't in the history. */
  #previous: StepRecord | null = null;
  /** The address of a screen that can't be opened, while the user is told why. */
  #refusedUrl?: string;
  /** The screen that was opened last. It opens as before when the same user signs in again. */
  #opened?: OpenedScreen;

  /** Opens the address that the page was loaded with, and starts listening to the browser. */
  start(): void {
    window.addEventListener('popstate', this.#onBrowserMove);
    this.restore();
    if (!history.state) history.replaceState({}, '');
    app.router.refresh();
  }

  stop(): void {
    window.removeEventListener('popstate', this.#onBrowserMove);
    this.clear();
  }

  /** Starts with the steps of the same user before a reload, a sync or a new sign-in. */
  restore(): void {
    const known = new Map(this.#steps.map(({ url, openings }) => [url, openings]));
    this.clear();
    // The lists on top of a screen have no address, so they only return if the app has gone on.
    this.#steps = readTrail().map((step) => ({ ...step, openings: known.get(step.url) }));
  }

  /** Makes a step the current one and shows its screen. */
  navigate(step: StepRecord, { replaceCurrent = false, cutFrom }: HistoryChange = {}): void {
    if (cutFrom) this.#forgetFrom(cutFrom);
    if (this.#current && !replaceCurrent) this.#steps.push(this.#current);
    // Don't keep the same screen twice in a row.
    else if (this.#steps.at(-1)?.url === step.url) this.#steps.pop();
    this.#show(step);
  }

  /** Returns to an earlier step and removes all later ones. */
  goBackTo(step: StepRecord): void {
    this.#forgetFrom(step);
    this.#show(step);
  }

  /** The app was closed while the user was writing there. Back then leads to the start screen. */
  resume(opened: Pick<OpenedScreen, 'url' | 'data' | 'openings'>): void {
    this.#opened = { ...opened, user: describeUser(), isUnfinished: true, isFirst: true };
    const { trail, wasShown } = membersOf(history.state);
    const way = readTrail().length ? trail : [`#${getStartScreen()}`];
    // A phone can report a link so early that its screen is open already. It follows, too.
    history.replaceState({ trail: way, wasShown: wasShown && !this.#current }, '');
  }

  getSteps(): StepRecord[] {
    return this.#steps;
  }

  getCurrentStep(): StepRecord | null {
    return this.#current;
  }

  /**
   * Returns the previous step in the history. With `includeSkipped`, returns the step shown last, even if it isn't in
   * the history.
   */
  getPrevStep({ includeSkipped = false } = {}): StepRecord | undefined {
    return (includeSkipped ? this.#previous : this.#steps.at(-1)) ?? undefined;
  }

  /** Includes the "#". Empty before the first step. */
  getCurrentUrl(): string {
    return this.#current?.url ?? '';
  }

  /** Returns the data that the user has last opened a screen with. */
  getData(url: string): StepRecord['data'] {
    return this.#findOpened(url)?.data;
  }

  /** The app closes the screen, and with it others on top that have no address. They return together. */
  keepOpenings(shown: OpenAgain[]): void {
    if (!this.#opened) return;
    // The app may close the screen again before all of them have returned.
    const missing = this.#opened.openings?.slice(shown.length) ?? [];
    this.#opened = { ...this.#opened, openings: [...shown, ...missing] };
  }

  /** The address is that of a link that waits for the user to sign in, and not of a screen that they have seen. */
  get hasLink(): boolean {
    return !membersOf(history.state).wasShown;
  }

  /** The app has closed the screens, and has yet to open them again. */
  get isReturning(): boolean {
    return this.#opened?.openings !== undefined;
  }

  /** Called when a screen closes with something that the user hasn't saved. */
  noteUnfinished(): void {
    if (this.#opened?.openings) this.#opened.isUnfinished = true;
  }

  /**
   * Lets a screen return that was closed before its work was saved, which has failed since. If the app has closed the others,
   * too, it returns with them. Otherwise, returns false.
   */
  returnLater(openAgain: OpenAgain): boolean {
    this.#opened?.openings?.push(openAgain);
    this.noteUnfinished();
    return this.isReturning;
  }

  /** The user has left something unfinished on a closed screen, to which they return when they sign in again. */
  get hasUnfinished(): boolean {
    return Boolean(this.#findOpened(this.#opened?.url)?.isUnfinished);
  }

  /** Returns the closed screen where the user has left something unfinished, if another one would open in its place. */
  getUnfinished(next: string): Pick<StepRecord, 'url' | 'data'> | undefined {
    const { url = '', data, isUnfinished, isFirst } = this.#findOpened(this.#opened?.url) ?? {};
    // After signing out, the user begins at the start screen.
    const isReplaced = (next.length > 1 || isFirst) && next !== url;
    return isUnfinished && isReplaced ? { url, data } : undefined;
  }

  /**
   * Opens the screens on top of the current one again, after the app has closed them or the user has come back. If one fails,
   * the others still open.
   */
  async openAgain(): Promise<void> {
    const opened = this.#opened;
    for (const open of opened?.openings ?? this.#current?.openings ?? []) {
      try {
        await open();
      } catch (error) {
        logError('Failed to open a screen again', error);
      }
      // The screen was closed meanwhile, or will be as soon as the user agrees to sync.
      if (this.#opened !== opened || app.tarvo._hasAskedForSync) return;
    }
    if (opened) Object.assign(opened, { openings: undefined, isUnfinished: false });
  }

  #findOpened(url?: string): OpenedScreen | undefined {
    const opened = this.#opened;
    return opened?.url === url && opened?.user === describeUser() ? opened : undefined;
  }

  getStepById(id?: number): StepRecord | undefined {
    return this.#steps.find((step) => step.id === id);
  }

  /** Number of steps, including the current one. */
  getLength(): number {
    return this.#steps.length + 1;
  }

  clear(): void {
    this.#steps = [];
    this.#current = null;
    this.#previous = null;
  }

  /**
   * Removes the address of a closed screen, to which the app would return, possibly after a reload. Keeps the address of
   * a link that waits for the user to sign in.
   */
  forgetAddress(): void {
    if (this.#current && this.hasLink) return;
    this.clear();
    history.replaceState({}, '', '#');
  }

  /**
   * Shows an address in the browser although its screen can't be opened. A link to the screen below would not be a change
   * otherwise, and the browser wouldn't report it.
   */
  showRefused(url?: string): void {
    this.#refusedUrl = url;
    this.#mirror();
  }

  #forgetFrom(step: StepRecord): void {
    const index = this.#steps.indexOf(step);
    if (index >= 0) this.#steps.length = index;
  }

  #show(step: StepRecord): void {
    this.#previous = this.#current;
    this.#current = step;
    if (!step.updateUrlOnly) {
      // Without signing in, the user only comes past here on the way back to their screens.
      if (app.api.isAuthenticated()) {
        const { openings, isUnfinished } = this.#findOpened(step.url) ?? {};
        const { url, data } = step;
        this.#opened = { url, data, user: describeUser(), openings, isUnfinished };
      }
      app.router.load(step);
    }
    // Some steps redirect to another one, which has already updated the browser.
    if (this.#current === step) this.#mirror();
  }

  /**
   * Shows the current address in the browser. Always keeps another entry of the app before it. That entry catches the
   * browser's Back button, so that the user doesn't leave the page by accident.
   */
  #mirror(): void {
    if (!this.#current || this.#current.stepDef?.isBrowsable === false) return;
    const urls = [...this.#steps, this.#current].map((step) => step.url);
    if (this.#refusedUrl) urls.push(this.#refusedUrl);
    const url = urls.pop();
    const isWaiting = this.#current.updateUrlOnly;
    const { wasShown } = membersOf(history.state);
    // The user was there before, and returns after signing in again.
    const isKnown = isWaiting && wasShown && url === location.hash;
    const state = isKnown ? history.state : { trail: urls.slice(-TRAIL_LENGTH), wasShown: !isWaiting };
    if (history.state) history.pushState(state, '', url);
    // A typed address already has an entry in the browser's history. Reuse it.
    else history.replaceState(state, '', url);
  }

  #onBrowserMove = ({ state }: PopStateEvent): void => {
    const step = this.#current;
    // Entries of the app have a state. Others come from a typed address, or from a link that the app didn't handle.
    if (state) app.controller.handleBackButton();
    else app.controller.openFromOutside(location.hash);
    // The app stayed on its screen, so restore the address in the browser.
    if (this.#current === step) this.#mirror();
  };
}

/** Users of different servers can have the same id. A server that begins to use HTTPS is still the same. */
export function describeUser(id = app.user.get('id'), siteUrl = app.config.siteUrl): string {
  return stripHttpPrefix(`${siteUrl} ${id}`);
}

/** Reads the earlier steps, which the browser keeps with the current one. */
function readTrail(): StepRecord[] {
  const { trail } = membersOf(history.state);
  const urls = Array.isArray(trail) ? trail.map(String) : [];
  // New steps have ids from 1 up, so these count down from 0.
  return urls.map((url, index) => ({
    ...readAddress(url),
    id: -index,
    initiator: NavigationInitiator.GENERIC,
  }));
}
