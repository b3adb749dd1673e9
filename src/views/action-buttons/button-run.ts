import { pick } from 'lodash-es';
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

/**
 * The run of a button on a record. It ends when all steps have succeeded: after a failure, another tap goes on with the
 * rest, and neither creates nor changes anything twice. It outlives the record's screen, which the app closes for a sync
 * or when the session ends.
 */
export class ButtonRun {
  static readonly #runs = new Drafts<ButtonRun>();

  /** The server's version as the user saw it when they tapped the button, with what its steps have saved. */
  seen: Attributes;
  readonly #steps = new Map<string, ButtonStep>();
  /** The fields that the steps have set, as they were before and as the server has stored them. */
  #before: Attributes = {};
  #saved: Attributes = {};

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
   * Somebody may have undone what the finished steps have done, for example given a record back. Then the button begins
   * again, with all of its steps.
   */
  async resume(model: TarvoBean, seen: Attributes): Promise<void> {
    const server = await readValues(model, Object.keys(this.#saved));
    const versions = { own: this.#saved, server, seen: [this.#before] };
    if (findUndone(versions, (name) => model.getFieldDefinition(name)?.type).length) {
      for (const step of this.#steps.values()) step.isDone = false;
      [this.#before, this.#saved] = [{}, {}];
      await refresh(model);
    }
    this.seen = { ...seen, ...server };
  }
}

const getPlace = (buttonId: string, { module, id }: TarvoBean) =>
  [app.user.get('id'), `${module} ${id} ${buttonId}`] as const;
