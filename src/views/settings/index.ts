import type { Area } from '../../ui/areas/area';
import { NotificationSettingsView } from './notification-settings-view';
import { SettingsView } from './settings-view';
import './settings.css';

/** The user's settings. */
const settings: Area = {
  views: [
    { baseType: 'settings', cmp: SettingsView },
    { baseType: 'notification-settings', cmp: NotificationSettingsView },
  ],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
};
export default settings;
