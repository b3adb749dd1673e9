import type { Area } from '../../ui/areas/area';
import { EditView } from '../edit/edit-view';
import { TasksEditView } from '../edit/tasks-edit-view';
import { SelectionListView } from '../pickers/selection-list-view';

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
};
export default forms;
