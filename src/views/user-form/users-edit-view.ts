import { app } from '../../framework/app';
import { EditView, type EditViewOptions } from '../edit/edit-view';

/** The form for users, mostly for the user's own profile. */
export class UsersEditView extends EditView {
  /** An identity service manages the users, and limits what can be edited here. */
  isIdmInstance = false;

  override initialize(options: EditViewOptions): void {
    this.isIdmInstance = Boolean(app.loginManager.getSetting('isIdm'));
    super.initialize(options);
    if (this.model) this.listenTo(this.model, 'change:attachment_list', this._onChangeAttachmentList);
  }

  override onAfterShow(): void {
    super.onAfterShow();
    if (!this.isIdmInstance) return;
    app.alert.show('UserEditView-readonly-mode', {
      level: 'warning',
      messages: app.lang.get('LBL_IDM_USER_PROFILE_READONLY'),
      autoClose: true,
      closeable: true,
    });
  }

  /** Called after a file was stored or deleted. The main menu shows the picture, too. */
  _onChangeAttachmentList(): void {
    if (this.model?.id !== app.user.get('id')) return;
    this.propagateComponentAction({
      name: 'user:picture:change',
      options: { pictureId: String(this.model?.get('picture') ?? '') },
    });
  }

  /** Reloads the current user's data after a save. If that fails, the error is reported, but the save still counts. */
  override async _saveModel(fields: string[]): Promise<undefined> {
    await super._saveModel(fields);
    await new Promise((resolve) => app.user.load(resolve));
    // It names the user.
    app.tarvo.mainMenu?.render();
  }
}
