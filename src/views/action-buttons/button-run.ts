import { pick } from 'lodash-es';
import { askEither } from '../../app/utils/ask-either';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { findUndone } from '../../framework/records/record-versions';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { Drafts } from '../edit/drafts';
import { readValues, refresh } from './save-values';

/** What the app remembers of a step until the button has run to its end. */
export interface ButtonStep {
  isDone?: boolean;
  /**
   * The id of the record that the step creates. The server may have stored it although its answer was lost, so the next
   * attempt uses the same one.
   */
  newId?: string;
  /**
   * The values of a save without an answer. The server may have them. If they were calculated again, a text that is added
   * to another one would be there twice.
   */
  sent?: Attributes;
}

/** Who taps again this soon after a failure wants the rest, in milliseconds. Later, the app asks. */
const RETRY_TIME = 10 * 60_000;

/**
 * The run of a button on a record. It ends when all steps have succeeded: after a failure, another tap goes on with the
 * rest, and neither creates nor changes anything twice. It outlives the record's screen, which the app closes for a sync
 * or when the session ends.
 */
export class ButtonRun {
  static readonly #runs = new Drafts<ButtonRun>();

  isRunning = false;
  /** The server's version as the user saw it when they tapped the button, with what its steps have saved. */
  seen: Attributes;
  readonly #steps = new Map<string, ButtonStep>();
  /** The fields that the steps have set, as they were before and as the server has stored them. */
  #before: Attributes = {};
  #saved: Attributes = {};
  #lastTap = 0;

  constructor(seen: Attributes = {}) {
    this.seen = seen;
  }

  /** Returns the run that a failure has interrupted. */
  static find(...button: [buttonId: string, model: TarvoBean]): ButtonRun | undefined {
    const [user, place] = getPlace(...button);
    return ButtonRun.#runs.getAll(user).get(place);
  }

  /** Goes on with an interrupted run, or starts one. */
  static start(...button: [buttonId: string, model: TarvoBean]): ButtonRun {
    const run = ButtonRun.find(...button) ?? new ButtonRun();
    ButtonRun.#runs.keep(...getPlace(...button), run);
    return run;
  }

  static end(...button: [buttonId: string, model: TarvoBean]): void {
    ButtonRun.#runs.take(...getPlace(...button));
  }

  getStep(id: string): ButtonStep {
    const step = this.#steps.get(id) ?? {};
    this.#steps.set(id, step);
    return step;
  }

  /** Notes the version before a step has set some fields, and everything that this has changed on the server. */
  noteSave(fields: string[], before: Attributes, effects: Attributes): void {
    // The server may also have calculated what an earlier step had set.
    const news = pick(effects, [...fields, ...Object.keys(this.#saved)]);
    this.#before = { ...pick(before, fields), ...this.#before };
    this.#saved = { ...this.#saved, ...pick(before, fields), ...news };
  }

  /**
   * Finds out which steps are left. Somebody may have undone what the finished ones have done, for example given a record
   * back. Then the button begins again, with all of its steps. Returns false if the user doesn't want to go on.
   */
  async resume(model: TarvoBean, seen: Attributes): Promise<boolean> {
    const server = await readValues(model, Object.keys(this.#saved));
    const versions = { own: this.#saved, server, seen: [this.#before] };
    const isUndone = findUndone(versions, (name) => model.getFieldDefinition(name)?.type).length > 0;
    const isRestWanted = !isUndone && (await this.#askForRest());
    if (isRestWanted === undefined) return false;
    this.#lastTap = Date.now();
    if (!isRestWanted) {
      for (const step of this.#steps.values()) step.isDone = false;
      [this.#before, this.#saved] = [{}, {}];
      await refresh(model);
    }
    this.seen = { ...seen, ...server };
    return true;
  }

  /** After a while, the same tap can be about something new: a case that was opened again needs another letter. */
  async #askForRest(): Promise<boolean | undefined> {
    const isBegun = [...this.#steps.values()].some(({ isDone }) => isDone);
    if (!isBegun || Date.now() - this.#lastTap < RETRY_TIME) return true;
    const buttonLabels = ['LBL_MOBILE_BUTTON_REPEAT', 'LBL_MOBILE_BUTTON_REST'].map((label) =>
      app.lang.get(label),
    );
    return askEither(app.lang.get('LBL_MOBILE_BUTTON_UNFINISHED'), { buttonLabels, safeButton: 0 });
  }
}

const getPlace = (buttonId: string, { module, id }: TarvoBean) =>
  [app.user.get('id'), `${module} ${id} ${buttonId}`] as const;
