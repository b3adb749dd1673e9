import { toggleKeyboardOverlayFix } from '../../app/utils/keyboard-overlay-fix';
import { stripLastEmptyStrings } from '../../app/utils/plain-text';
import { app } from '../../framework/app';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'textarea-edit': typeof TextareaEditView;
  }
}

/**
 * A screen for editing one long text of a record. The app's own forms edit texts in place; extensions open this
 * screen.
 */
export class TextareaEditView extends StaticView {
  override _stringType = 'textarea-edit';
  override className = 'view__textarea-edit';
  editElTag = 'textarea';

  override initialize(options: TarvoViewOptions): void {
    toggleKeyboardOverlayFix({ isEnabled: true, inputSelector: this.editElTag });
    super.initialize(options);
  }

  setValue(text: string): void {
    const isReadOnly = Boolean(this.context.get('isReadOnly'));
    const $text = this.$(this.editElTag).val(text).prop('readonly', isReadOnly);
    if (text || isReadOnly) return;
    $text.trigger('focus');
    window.scrollTo(0, 0);
  }

  getValue(): string {
    return String(this.$(this.editElTag).val() ?? '');
  }

  onHeaderSaveClick(): boolean {
    this.save();
    return true;
  }

  save(): void {
    const text = stripLastEmptyStrings(this.getValue());
    this.context.get('parentModel')?.set(String(this.context.get('fieldName')), text);
    this.trigger('save', text);
    if (this.options.initOptions?.shouldCloseOnSave !== false) app.controller.goBack();
  }

  protected override _dispose(): void {
    toggleKeyboardOverlayFix({ isEnabled: false });
    super._dispose();
  }
}
