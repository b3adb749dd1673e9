import type { Area } from '../../ui/areas/area';
import { SettingsView } from './settings-view';
import './settings.css';

const settings: Area = {
  views: [{ baseType: 'settings', cmp: SettingsView }],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
};
export default settings;
