/*
 * Bundles the long-text screen's view with its templates as an area, and loads its styles.
 */
import './textarea-edit.css';
import type { Area } from '../../ui/areas/area';
import { TextareaEditView } from './textarea-edit-view';

const textareaEdit: Area = {
  views: [{ baseType: 'textarea-edit', cmp: TextareaEditView }],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
};
export default textareaEdit;
