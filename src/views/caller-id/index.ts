import type { Area } from '../../ui/areas/area';
import { CallerIdSettingsView } from './caller-id-settings-view';
import { CallerIdSetupView } from './caller-id-setup-view';
import './caller-id.css';

/** The screens for identifying callers. */
const callerIdScreens: Area = {
  views: [
    { baseType: 'callerid-settings', cmp: CallerIdSettingsView },
    { baseType: 'caller-id-setup', cmp: CallerIdSetupView },
  ],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
};
export default callerIdScreens;
