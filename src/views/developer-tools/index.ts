/*
 * Bundles the developer screens with their styles and templates into one area. The templates are
 * collected from this folder at build time, so a new one needs no entry.
 */
import type { Area } from '../../ui/areas/area';
import { ErrorEmulationView } from './error-emulation-view';
import { OfflineSettingsView } from './offline-settings-view';
import '../offline/offline.css';
import './developer-tools.css';

const developerTools: Area = {
  views: [
    { baseType: 'offlineSettings', cmp: OfflineSettingsView },
    { baseType: 'errorEmulation', cmp: ErrorEmulationView },
  ],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
};
export default developerTools;
