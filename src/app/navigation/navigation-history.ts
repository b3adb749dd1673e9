import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { NavigationInitiator } from './navigation-initiator';
import { readAddress } from './screen-address';
import type { StepRecord } from './step-record';

/** The number of steps that a reload of the page keeps. */
const TRAIL_LENGTH = 20;

export interface HistoryChange {
  /** The present step gives way instead of staying behind the new one. */
  replaceCurrent?: boolean;
  /** This step and those after it are forgotten first. */
  cutFrom?: StepRecord;
}

/** The way of the user through the app. The browser's history only mirrors it. */
export class NavigationHistory {
  /** The steps behind the present one, the oldest first. */
  #steps: StepRecord[] = [];
  #current: StepRecord | null = null;
  /** The step that was on show last, whether it was kept or not. */
  #previous: StepRecord | null = null;

  /** Opens the address that the page was loaded with, and listens to the browser from now on. */
  start(): void {
    window.addEventListener('popstate', this.#onBrowserMove);
    this.clear();
    this.#steps = readTrail();
    if (!history.state) history.replaceState({}, '');
    app.controller.navigate(location.hash);
  }

  stop(): void {
    window.removeEventListener('popstate', this.#onBrowserMove);
    this.clear();
  }

  /** Makes a step the present one and shows its screen. */
  navigate(step: StepRecord, { replaceCurrent = false, cutFrom }: HistoryChange = {}): void {
    if (cutFrom) this.#forgetFrom(cutFrom);
    if (this.#current && !replaceCurrent) this.#steps.push(this.#current);
    // The same screen doesn't stand twice in a row.
    else if (this.#steps.at(-1)?.url === step.url) this.#steps.pop();
    this.#show(step);
  }

  /** Makes an earlier step the present one again, and forgets those after it. */
  goBackTo(step: StepRecord): void {
    this.#forgetFrom(step);
    this.#show(step);
  }

  getSteps(): StepRecord[] {
    return this.#steps;
  }

  getCurrentStep(): StepRecord | null {
    return this.#current;
  }

  /** The step behind the present one; with `includeSkipped` the one that was on show last, kept or not. */
  getPrevStep({ includeSkipped = false } = {}): StepRecord | undefined {
    return (includeSkipped ? this.#previous : this.#steps.at(-1)) ?? undefined;
  }

  /** With its "#"; empty before the first step. */
  getCurrentUrl(): string {
    return this.#current?.url ?? '';
  }

  getStepById(id?: number): StepRecord | undefined {
    return this.#steps.find((step) => step.id === id);
  }

  /** The number of steps, the present one included. */
  getLength(): number {
    return this.#steps.length + 1;
  }

  clear(): void {
    this.#steps = [];
    this.#current = null;
    this.#previous = null;
  }

  #forgetFrom(step: StepRecord): void {
    const index = this.#steps.indexOf(step);
    if (index >= 0) this.#steps.length = index;
  }

  #show(step: StepRecord): void {
    this.#previous = this.#current;
    this.#current = step;
    if (!step.updateUrlOnly) app.router.load(step);
    // Some steps only lead to another one.
    if (this.#current === step) this.#mirror();
  }

  /**
   * Shows the present address in the browser. Before it there is always another entry of the app, which catches the
   * browser's Back, so that the user never leaves the page by accident.
   */
  #mirror(): void {
    if (!this.#current || this.#current.stepDef?.isBrowsable === false) return;
    const { url } = this.#current;
    const trail = this.#steps.slice(-TRAIL_LENGTH).map((step) => step.url);
    if (history.state) history.pushState({ trail }, '', url);
    // An address that was typed has an entry, which the app takes over.
    else history.replaceState({ trail }, '', url);
  }

  #onBrowserMove = ({ state }: PopStateEvent): void => {
    const step = this.#current;
    // Entries of the app carry a state. Others are addresses that were typed, or links that nobody handled.
    if (state) app.controller.handleBackButton();
    else app.controller.navigate(location.hash);
    // The app has stayed where it was, and the browser is to show that.
    if (this.#current === step) this.#mirror();
  };
}

/** The steps behind the present one as they were before the page was loaded again. */
function readTrail(): StepRecord[] {
  const { trail } = membersOf(history.state);
  const urls = Array.isArray(trail) ? trail.map(String) : [];
  // New steps count up from 1.
  return urls.map((url, index) => ({
    ...readAddress(url),
    id: -index,
    initiator: NavigationInitiator.GENERIC,
  }));
}
