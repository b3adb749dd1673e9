import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { KeptData } from '../drafts/kept-data';

/** What the app remembers of a step until the button has run to its end. */
export interface ButtonStep {
  isDone?: boolean;
  /** What the user has read when it was done. */
  text?: string;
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

/** What is known of a run, as plain data. */
interface RunData {
  steps: Record<string, ButtonStep>;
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
    this.#data = kept?.get() ?? { steps: {} };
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
}
