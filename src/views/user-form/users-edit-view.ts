import { app } from '../../framework/app';
import { EditView, type EditViewOptions } from '../edit/edit-view';

/** The form for users: most of all one's own profile. */
export class UsersEditView extends EditView {
  /** Users are kept by an identity service, which has a say in what can be changed here. */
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

  /** The main menu shows the picture as well. */
  _onChangeAttachmentList(): void {
    const pictureId = this.model?.get('picture');
    const isOwn = this.model?.id === app.user.get('id');
    if (!isOwn || !this.model?.hasChanged('picture')) return;
    this.propagateComponentAction({
      name: 'user:picture:change',
      options: { pictureId: String(pictureId ?? '') },
    });
  }

  /** The app goes on with the user as the server has them now. What can't be read has been reported, and is saved. */
  override async _saveModel(fields: string[]): Promise<undefined> {
    await super._saveModel(fields);
    await new Promise((resolve) => app.user.load(resolve));
  }
}
