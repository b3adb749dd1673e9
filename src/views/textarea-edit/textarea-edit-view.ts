/*
 * Edits one text field of a parent record in a textarea. The context names the field and the
 * record. Rendering fills in the record's text and starts tracking changes, after which
 * `setValue()` can put in a different text. Saving hands the text to listeners of `save` and
 * doesn't write to the record itself.
 */
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { toggleKeyboardOverlayFix } from '../../app/utils/keyboard-overlay-fix';
import { stripLastEmptyStrings } from '../../app/utils/plain-text';
import { app } from '../../framework/app';
import { getFieldLabel } from '../../framework/components/field-settings';
import type { Attributes } from '../../framework/records/model';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';
import { EditedValues } from '../edit/edited-values';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'textarea-edit': typeof TextareaEditView;
  }
}

/** The screen for one long text of a record. */
export class TextareaEditView extends StaticView {
  override _stringType = 'textarea-edit';
  override className = 'view__textarea-edit';
  editElTag = 'textarea';
  readonly #edited = new EditedValues(this);

  override initialize(options: TarvoViewOptions): void {
    toggleKeyboardOverlayFix({ isEnabled: true, inputSelector: this.editElTag });
    super.initialize(options);
  }

  /** The name of the record's field. */
  get #name(): string {
    return String(this.context.get('fieldName'));
  }

  get label(): string {
    const { parentModel } = this.context.attributes;
    // The name comes last, so that it is there even without a field definition.
    return getFieldLabel(
      { ...parentModel?.getFieldDefinition(this.#name), name: this.#name },
      parentModel?.module,
    );
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.$(this.editElTag).val(String(this.context.get('parentModel')?.get(this.#name) ?? ''));
    // Has to follow the filling, so that the record's own text is the starting point.
    this.#edited.begin();
  }

  /** For the code that opens the screen. A text that differs from the record's counts as a change. */
  setValue(text: string): void {
    const isReadOnly = Boolean(this.context.get('isReadOnly'));
    const $text = this.$(this.editElTag).val(text).prop('readonly', isReadOnly);
    // Only an empty, editable text gets the focus. An existing one can be read first.
    if (text || isReadOnly) return;
    $text.trigger('focus');
    window.scrollTo(0, 0);
  }

  getValue(): string {
    return String(this.$(this.editElTag).val() ?? '');
  }

  getValues(): Attributes {
    return { [this.#name]: stripLastEmptyStrings(this.getValue()) };
  }

  onHeaderSaveClick(): boolean {
    this.save();
    return true;
  }

  save(): void {
    // Comes before `goBack()`, so that the changes are already kept when the screen is left.
    this.#edited.keepChanges();
    this.trigger('save', this.getValues()[this.#name]);
    // Closing is the default: only an explicit `false` keeps the screen open.
    if (this.options.initOptions?.shouldCloseOnSave !== false) app.controller.goBack();
  }

  onBeforeLeave(question: LeaveQuestion): void {
    this.#edited.leaveGuard.answer(question);
  }

  protected override _dispose(): void {
    // Undoes the call in `initialize()`, so that the fix doesn't outlast this screen.
    toggleKeyboardOverlayFix({ isEnabled: false });
    super._dispose();
  }
}
