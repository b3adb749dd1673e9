import { htmlEntitiesToString } from '../../app/utils/markup';
import { HttpError } from '../../framework/api/http-error';
import type { RequestMethod } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { RecordAction } from '../record-actions/record-action';
import { recordActionManager } from '../record-actions/record-action-manager';
import { type HeaderOptions, HeaderView } from './header-view';

declare module '../component-registry' {
  interface ViewTypes {
    headerEdit: typeof HeaderEditView;
  }
}

const SAVE = 'click .header__btn--save:not(.disabled)';
const CANCEL = 'click .header__btn--cancel:not(.disabled)';

/** The header of screens that edit a record: save, cancel, and other actions for the record. */
export class HeaderEditView extends HeaderView {
  /** An existing record can be saved once it is loaded, if the user may change it. */
  #canSave = false;
  #isSyncing = false;
  /** The record can reload at any time. A tap on Save during a reload takes effect when it is done. */
  #isReading = false;
  #isSaveWanted = false;
  #moreActions: RecordAction[] = [];

  override initialize(options: HeaderOptions): void {
    super.initialize(options);
    const isDynamic = app.controller.layoutManager.isDynamicLayoutLoaded();
    this.#canSave = isDynamic || Boolean(this.context.get('create'));
  }

  override events(own?: DomEvents): DomEvents {
    return {
      [SAVE]: this.onSaveClick,
      [CANCEL]: this.onCancelClick,
      'click .header__btn--save.disabled': () => {
        this.#isSaveWanted = this.#isReading;
      },
      'click .header__btn--caret': this.onCaretClick,
      ...own,
    };
  }

  override bindDataChange(): void {
    const { model } = this;
    if (!model) return;
    this.listenTo(model, 'data:sync:start', (method: RequestMethod) => {
      this.#isReading = method === 'read';
      this.#isSaveWanted = false;
      this.#update(true);
    });
    this.listenTo(model, 'data:sync:abort', () => this.#update(false));
    this.listenTo(model, 'sync', () => {
      this.onModelRead();
      // Let the form apply the loaded values first.
      if (this.#isSaveWanted) setTimeout(() => this.$('.header__btn--save:not(.disabled)').trigger('click'));
      this.#isSaveWanted = false;
    });
    this.listenTo(model, 'data:sync:error', (method: RequestMethod, _options, error: unknown) => {
      // After a failed read, only a record that was loaded before can be saved.
      const isThere = method !== 'read' || this.#canSave;
      this.#update(false, isThere && this.#hasAccess() && !isMissing(method, error));
    });
  }

  #hasAccess(): boolean {
    return !this.model?.id || this.model.hasEditAccess();
  }

  /** The record is loaded. Allows saving if the user may edit it. */
  protected onModelRead(): void {
    this.#update(false, this.#hasAccess());
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#update();
  }

  #update(isSyncing = this.#isSyncing, canSave = this.#canSave): void {
    this.#isSyncing = isSyncing;
    this.#canSave = canSave;
    this.#moreActions = this.getMoreActions();
    const hasMore = this.#moreActions.length > 0;
    this.$('.header__save-container').toggleClass('hide', !canSave);
    this.$('.header__btn--save').toggleClass('header__btn__save--combined', hasMore);
    this.setButtonVisible({ caret: hasMore });
    this.enableButton('save', !isSyncing && !this._saveBtnDisabled);
    this.enableButton('cancel', !isSyncing);
  }

  /** The actions in the menu beside the save button. */
  protected getMoreActions(): RecordAction[] {
    return recordActionManager.getEditViewActions({ view: this, model: this.model });
  }

  protected getActionLabel({ label = '' }: RecordAction): string {
    return htmlEntitiesToString({ stringToTransform: app.lang.get(label, this.module) });
  }

  onSaveClick(): void {
    this.sendAction({ name: 'header:save:click' });
  }

  onCancelClick(): void {
    this.sendAction({ name: 'header:cancel:click' });
  }

  /** Shows the other actions for the record. */
  onCaretClick(): void {
    const actions = this.#moreActions;
    const labels = actions.map((action) => this.getActionLabel(action));
    if (!labels.length) return;
    app.dialogs.showActionSheet(labels, {
      title: app.lang.get('LBL_SELECT_ACTION_LABEL'),
      onSelectCb: (index) =>
        this.sendAction({ name: 'header:additional:action', options: { action: actions[index]?.handler } }),
    });
  }
}

/** Whether a failed request means that there is no record to save. For a new one, something else is missing. */
function isMissing(method: RequestMethod, error: unknown): boolean {
  if (method === 'create') return false;
  if (!(error instanceof HttpError)) return method === 'read';
  const { isGone, isNotStored, isForbidden } = error;
  return isGone || Boolean(isNotStored) || (method === 'read' && isForbidden);
}
