import type { ModuleDefinition } from '../module-definition.ts';
import { moduleNames } from './module-names.ts';
import { nameField, recordFields } from './shared-fields.ts';
import { texts } from './texts.ts';

/** Screens with figures and lists, for the start page and for records of a module. */
export const dashboards: ModuleDefinition = {
  name: 'Dashboards',
  ...moduleNames.Dashboards,
  fields: {
    ...recordFields,
    ...nameField(texts('Name')),
    dashboard_module: { type: 'varchar', label: texts('Module', 'Modul') },
    view_name: { type: 'varchar', label: texts('Screen', 'Ansicht') },
    default_dashboard: { type: 'bool', label: texts('For everybody', 'Für alle') },
    metadata: { type: 'json', label: texts('Content', 'Inhalt') },
  },
  views: {},
  subpanels: [],
  tab: false,
  isBuiltIn: true,
};
