import { pick } from 'lodash-es';
import { askEither } from '../../app/utils/ask-either';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { findUndone } from '../../framework/records/record-versions';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { KeptData } from '../drafts/kept-data';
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

/** What is known of a run, as plain data. */
interface RunData {
  steps: Record<string, ButtonStep>;
  /** The fields that the steps have set, as they were before and as the server has stored them. */
  before: Attributes;
  saved: Attributes;
  lastTap: number;
}

/**
 * The run of a button on a record. It ends when all steps have succeeded: after a failure, another tap goes on with the
 * rest, and neither creates nor changes anything twice. The app keeps it like a draft, so it outlives the record's screen
 * and the app itself.
 */
export class ButtonRun {
  static readonly #running = new Set<RunData>();

  /** The server's version as the user saw it when they tapped the button, with what its steps have saved. */
  seen: Attributes;
  readonly #kept?: KeptData<RunData>;
  readonly #data: RunData;

  constructor(seen: Attributes = {}, kept?: KeptData<RunData>) {
    this.seen = seen;
    this.#kept = kept;
    this.#data = kept?.get() ?? { steps: {}, before: {}, saved: {}, lastTap: 0 };
  }

  /** Returns the run that a failure or the end of the app has interrupted, or a new one. */
  static find(buttonId: string, { module, id }: TarvoBean): ButtonRun {
    return new ButtonRun({}, new KeptData(`button ${module} ${id} ${buttonId}`, module));
  }

  get isRunning(): boolean {
    return ButtonRun.#running.has(this.#data);
  }

  /** Another tap is ignored meanwhile. The run is kept as long as another tap has to know something of it. */
  async during(work: () => Promise<void>): Promise<void> {
    ButtonRun.#running.add(this.#data);
    this.#kept?.keep(this.#data);
    await work().finally(() => ButtonRun.#running.delete(this.#data));
    const steps = Object.values(this.#data.steps);
    const isUnfinished = steps.some(({ isDone, newId, sent }) => isDone || newId || sent);
    if (isUnfinished) app.drafts?.write();
    else this.#kept?.end();
  }

  finish(): void {
    this.#data.steps = {};
  }

  getStep(id: string): ButtonStep {
    const { steps } = this.#data;
    const step = steps[id] ?? {};
    steps[id] = step;
    return step;
  }

  /** Notes the version before a step has set some fields, and everything that this has changed on the server. */
  noteSave(fields: string[], before: Attributes, effects: Attributes): void {
    const data = this.#data;
    // The server may also have calculated what an earlier step had set.
    const news = pick(effects, [...fields, ...Object.keys(data.saved)]);
    data.before = { ...pick(before, fields), ...data.before };
    data.saved = { ...data.saved, ...pick(before, fields), ...news };
  }

  /**
   * Finds out which steps are left. Somebody may have undone what the finished ones have done, for example given a record
   * back. Then the button begins again, with all of its steps, and also if it has no rest. Returns false if the user doesn't
   * want to go on.
   */
  async resume(model: TarvoBean, seen: Attributes, hasRest: boolean): Promise<boolean> {
    const { before, saved, steps } = this.#data;
    const server = await readValues(model, Object.keys(saved));
    const versions = { own: saved, server, seen: [before] };
    const isUndone = findUndone(versions, (name) => model.getFieldDefinition(name)?.type).length > 0;
    const isRestWanted = hasRest && !isUndone && (await this.#askForRest());
    if (isRestWanted === undefined) return false;
    this.#data.lastTap = Date.now();
    if (!isRestWanted) {
      for (const step of Object.values(steps)) step.isDone = false;
      Object.assign(this.#data, { before: {}, saved: {} });
      await refresh(model);
    }
    this.seen = { ...seen, ...server };
    return true;
  }

  /** After a while, the same tap can be about something new: a case that was opened again needs another letter. */
  async #askForRest(): Promise<boolean | undefined> {
    const { steps, lastTap } = this.#data;
    const isBegun = Object.values(steps).some(({ isDone }) => isDone);
    if (!isBegun || Date.now() - lastTap < RETRY_TIME) return true;
    const buttonLabels = ['LBL_MOBILE_BUTTON_REPEAT', 'LBL_MOBILE_BUTTON_REST'].map((label) =>
      app.lang.get(label),
    );
    return askEither(app.lang.get('LBL_MOBILE_BUTTON_UNFINISHED'), { buttonLabels, safeButton: 0 });
  }
}
