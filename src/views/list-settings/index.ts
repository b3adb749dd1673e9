import Handlebars from 'handlebars/runtime';
import type { Area } from '../../ui/areas/area';
import { badgeHelpers } from './badge-helpers';
import { ListSettingsEditView } from './list-settings-edit-view';
import './list-settings.css';

/** The screen for arranging the fields of list items. */
const listSettings: Area = {
  views: [{ baseType: 'list-settings-edit', cmp: ListSettingsEditView }],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
  start: () => Handlebars.registerHelper(badgeHelpers),
};
export default listSettings;
