import { app } from '../../framework/app';
import type { Context } from '../../framework/records/context';
import { membersOf } from '../../framework/utils/members';
import type { ScreenData } from '../../ui/tarvo-view';
import type { UnsavedForm } from './unsaved-form';

/** What the form was opened with. */
interface Opening {
  context: Context;
  options: { data?: ScreenData };
}

/** Restores what the user had entered when the screen was closed, for example because the session expired. */
export class FormDraft {
  readonly #unsaved: UnsavedForm;
  /** The user and the screen. They identify the draft. */
  readonly #place: [userId: string | undefined, screen: string];
  #isTaken = false;

  constructor(unsaved: UnsavedForm, opening: Opening) {
    this.#unsaved = unsaved;
    const { module, id } = unsaved.record;
    const address = app.navigation.history.getCurrentUrl();
    // A picker can open a second form of the same kind on top of this one.
    const isOnTop = app.controller.layoutManager.isDynamicLayoutLoaded();
    const origin = id ? [] : listOrigin(opening);
    this.#place = [app.user.get('id'), [address, module, id, isOnTop, ...origin].join(' ')];
  }

  /** Enters the values of the draft and removes it. Returns whether there was one. */
  take(): boolean {
    if (this.#isTaken) return false;
    this.#isTaken = true;
    const draft = app.drafts.take(...this.#place);
    if (draft) this.#unsaved.enterDraft(draft);
    return draft !== undefined;
  }

  /** Stores what the user has entered until the same screen is opened again. */
  keep(): void {
    const draft = this.#unsaved.getDraft();
    if (draft) app.drafts.keep(...this.#place, draft);
  }
}

/**
 * Tells new records apart that begin on the same address. Otherwise, what was written to one person would appear in the
 * next mail, which goes to somebody else.
 */
function listOrigin({ context, options: { data } }: Opening): unknown[] {
  const { model, sourceModel, reply, replyAll, forward } = context.attributes;
  const people = Object.values(membersOf(data?.recipients)).flat();
  const records = [sourceModel, data?.sourceModel, ...people].map((each) => membersOf(each).id);
  return [model?.get('parent_id'), reply, replyAll, forward, data?.isArchiveCreate, ...records];
}
