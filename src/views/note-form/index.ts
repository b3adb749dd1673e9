import type { Area } from '../../ui/areas/area';
import { NotesEditView } from './notes-edit-view';

const noteForm: Area = {
  views: [{ baseType: 'edit', module: 'Notes', cmp: NotesEditView }],
  templates: {},
};
export default noteForm;
