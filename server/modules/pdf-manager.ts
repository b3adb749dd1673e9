import type { ModuleDefinition } from '../module-definition.ts';
import { moduleNames } from './module-names.ts';
import { serviceSettings } from './settings.ts';
import { recordFields } from './shared-fields.ts';
import { texts } from './texts.ts';

/** Layouts for printing records of other modules. */
export const pdfManager: ModuleDefinition = {
  name: 'PdfManager',
  ...moduleNames.PdfManager,
  fields: {
    ...recordFields,
    name: { type: 'name', label: texts('Name'), len: 255, required: true },
    base_module: { type: 'varchar', label: texts('For', 'Für'), len: 100 },
    published: { type: 'varchar', label: texts('In use', 'In Gebrauch'), len: 3, default: 'yes' },
  },
  views: {},
  subpanels: [],
  settings: serviceSettings('army', 'qicon-document-lg'),
  tab: false,
};
