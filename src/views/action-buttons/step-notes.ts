import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { Drafts } from '../edit/drafts';

/**
 * What the app remembers of a button's steps until all have succeeded, for each user and record. It outlives the record's
 * screen, which the app closes for a sync or when the session ends.
 */
export class StepNotes<Kept> {
  readonly #notes = new Drafts<Kept>();
  readonly #start: () => Kept;

  constructor(start: () => Kept) {
    this.#start = start;
  }

  of({ module, id }: TarvoBean): Kept {
    const place = [app.user.get('id'), `${module} ${id}`] as const;
    const notes = this.#notes.take(...place) ?? this.#start();
    this.#notes.keep(...place, notes);
    return notes;
  }
}
