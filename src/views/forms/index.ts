import { app } from '../../framework/app';
import type { Area } from '../../ui/areas/area';
import { Drafts } from '../edit/drafts';
import { EditView } from '../edit/edit-view';
import { handOutClosedForms } from '../edit/lost-texts';
import { TasksEditView } from '../edit/tasks-edit-view';
import { SelectionListView } from '../pickers/selection-list-view';

export { answerMail } from '../actions/answer-mail';
export { createForPicker, duplicateRecord, editSeries } from '../actions/dynamic-forms';
export { escalateRecord } from '../actions/escalate-record';
export { getEditForm } from '../edit/edit-view';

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
    app.augment('drafts', new Drafts());
    // By then, the forms that can still open have returned and taken their drafts.
    app.events.on('app:sync:complete', () => app.events.once('app:view:ready', handOutClosedForms));
  },
};
export default forms;
