import type { ModuleDefinition } from '../module-definition.ts';
import { moduleNames } from './module-names.ts';
import { recordFields } from './shared-fields.ts';
import { texts } from './texts.ts';

/** The phones that the server can send notifications to. */
export const mobileDevices: ModuleDefinition = {
  name: 'MobileDevices',
  ...moduleNames.MobileDevices,
  fields: {
    ...recordFields,
    device_id: {
      type: 'varchar',
      label: texts('Address for notifications', 'Adresse für Mitteilungen'),
      required: true,
    },
    device_platform: { type: 'varchar', label: texts('System'), required: true },
  },
  views: {},
  subpanels: [],
  tab: false,
  isBuiltIn: true,
  isPrivate: true,
};

/** Pictures in formatted texts, which refer to them by address. */
export const embeddedFiles: ModuleDefinition = {
  name: 'EmbeddedFiles',
  ...moduleNames.EmbeddedFiles,
  fields: {
    ...recordFields,
    name: { type: 'name', label: texts('Name'), len: 255 },
    embedded_image: { type: 'file', label: texts('Picture', 'Bild') },
    file_mime_type: { type: 'varchar', label: texts('File type', 'Dateityp'), readonly: true },
    file_size: { type: 'int', label: texts('File size', 'Dateigröße'), readonly: true },
  },
  views: {},
  subpanels: [],
  tab: false,
  isBuiltIn: true,
};
