import { app } from '../../framework/app';
import { LocalFileStore } from '../../plugins/local-file-store';
import { hasNativeBridge } from '../../plugins/native-bridge';
import { openDatabase } from '../../plugins/sql-database';
import type { Area } from '../../ui/areas/area';
import { DraftStore } from '../drafts/draft-store';
import { FormDrafts } from '../drafts/form-drafts';
import { handOutClosedForms } from '../drafts/lost-texts';
import { EditView } from '../edit/edit-view';
import { TasksEditView } from '../edit/tasks-edit-view';
import { SelectionListView } from '../pickers/selection-list-view';

export { answerMail } from '../actions/answer-mail';
export { createForPicker } from '../actions/create-for-picker';
export { duplicateRecord } from '../actions/duplicate-record';
export { editSeries } from '../actions/edit-series';
export { escalateRecord } from '../actions/escalate-record';
export { KeptData } from '../drafts/kept-data';
export { getEditForm } from '../edit/edit-view';
export { TakenValues } from '../edit/taken-values';
export { openStored } from './openings';

/**
 * The usual form of a record, and the list in which its related records are chosen. Areas with forms of their own build
 * on the same classes.
 */
const forms: Area = {
  views: [
    { baseType: 'edit', cmp: EditView },
    { baseType: 'edit', module: 'Tasks', cmp: TasksEditView },
    { baseType: 'selection-list', cmp: SelectionListView },
  ],
  start() {
    const drafts = new FormDrafts(hasNativeBridge() ? openDraftStore() : undefined);
    app.augment('drafts', drafts, true);
    const onReady = () => {
      // By now, the forms that can still open have returned and taken their drafts.
      handOutClosedForms();
      // Another user may have signed in.
      drafts.prepare();
    };
    app.events.on('app:sync:complete', () => app.events.once('app:view:ready', onReady));
  },
};
export default forms;

/** The records' database is missing without offline mode, and belongs to one user. That of the settings isn't encrypted. */
function openDraftStore(): DraftStore {
  const open = () => openDatabase({ name: 'drafts', encrypt: app.config.offline.dbEncryptionEnabled });
  return new DraftStore(open, new LocalFileStore('draftFiles'));
}
