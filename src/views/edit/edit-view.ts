import type { FieldDefinitions, ViewField } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import type { SaveOptions } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { RecordView, type RecordViewOptions } from '../record/record-view';
import type { SaveOutcome, SaveStep, SaveStop } from './save-chain';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    edit: typeof EditView;
  }
}

export interface EditViewOptions extends RecordViewOptions {
  /** False: what is entered is checked, but sent by somebody else. */
  serverSync?: boolean;
  /** False for a view that scrolls together with others. */
  hasScrollWrapper?: boolean;
}

export interface SaveRequest {
  /** The caller itself tells the user how the save ended, and goes on. */
  skipResultHandling?: boolean;
}

/** The screen on which a record is created or changed. */
export class EditView extends RecordView {
  declare options: EditViewOptions;
  override _stringType = 'edit';
  isCreate = false;
  isReadOnly = false;
  hasScrollWrapper = true;
  serverSync = true;
  /** Whoever opened the screen closes it after a save. */
  skipNavigationAfterSave = false;
  /** The names of the parent's fields are part of every save. */
  _sendParentId = false;
  relationshipFields: ViewField[] = [];

  override isEditView(): boolean {
    return true;
  }

  override getDataView(): string {
    return 'edit';
  }

  /** Saves the record. The extra fields go along with every save that sends anything. */
  async save(_extraFields: string[] = [], _request: SaveRequest = {}): Promise<SaveOutcome> {
    return { result: 'unchanged' };
  }

  /** The steps of a save in their order. A module's own screen adds to them. */
  _getSavingTasks(_extraFields: string[]): SaveStep[] {
    return [];
  }

  /** Names of the fields that a save sends. */
  getFieldsToSave(): string[] {
    return [];
  }

  getFieldsToValidate(): FieldDefinitions {
    return {};
  }

  async _validateRecord(): Promise<SaveStop | undefined> {
    return undefined;
  }

  getModelSaveOptions(_fields: string[]): SaveOptions<TarvoBean> {
    return {};
  }

  handleSaveSuccess(): void {}

  handleSaveError(_outcome: SaveOutcome): void {}

  /** Which fields of the layout the screen shows. */
  canDisplay(_field: ViewField): boolean {
    return true;
  }

  /** Fills a new record from the one that it belongs to. */
  _populateParentInfo(_parent: Attributes, _parentModule: string, _link: string): void {}

  hasUnsavedChanges(): boolean {
    return false;
  }
}
