import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView, RecordAction } from '../../ui/record-actions/record-action';
import { type InnerListOptions, InnerListView } from '../../views/list/inner-list-view';
import { getText } from './signature-texts';

/** The documents that the user selected for a new envelope. This list never loads anything from the server. */
export class DocumentsToSignView extends InnerListView {
  override noRecordsTemplate = 'documents-to-sign-none';
  override isPtrEnabled = false;
  override isPaginationEnabled = false;

  override initialize(options: InnerListOptions): void {
    const exclude: RecordAction = {
      name: 'docusign_exclude',
      types: ['context-menu'],
      label: getText('LBL_DOCUSIGN_EXCLUDE_DOC'),
      iconKey: 'actions.delete',
      handler: (_list: ActionView, document: TarvoBean) => this.collection.remove(document),
    };
    super.initialize(Object.assign(options, { contextMenuActions: [exclude] }));
  }

  override async loadData(): Promise<void> {}

  clear(): void {
    this.collection.reset();
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.setNoRecLabelVisible(!this.collection.length);
  }
}
