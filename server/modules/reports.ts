import type { ModuleDefinition } from '../module-definition.ts';
import { operatorLabels } from './filter-operators.ts';
import { moduleNames } from './module-names.ts';
import { serviceSettings } from './settings.ts';
import { nameField, partFields } from './shared-fields.ts';
import { texts } from './texts.ts';

/** The saved reports. Their results are calculated when a user opens them. */
export const reports: ModuleDefinition = {
  name: 'Reports',
  ...moduleNames.Reports,
  fields: {
    ...partFields,
    ...nameField(texts('Name'), 255),
    module: { type: 'enum', label: texts('Module', 'Modul'), options: 'moduleList', readonly: true },
    report_type: { type: 'varchar', label: texts('Type', 'Art'), readonly: true },
  },
  views: {},
  subpanels: [],
  labels: operatorLabels,
  settings: serviceSettings('green', 'qicon-graph-lg'),
  tab: false,
};
