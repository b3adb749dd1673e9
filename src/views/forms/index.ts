import type { Area } from '../../ui/areas/area';
import { EditView } from '../edit/edit-view';
import { TasksEditView } from '../edit/tasks-edit-view';

export { getEditForm } from '../edit/edit-view';

/** The usual form of a record. Areas with forms of their own build on the same classes. */
const forms: Area = {
  views: [
    { baseType: 'edit', cmp: EditView },
    { baseType: 'edit', module: 'Tasks', cmp: TasksEditView },
  ],
};
export default forms;
