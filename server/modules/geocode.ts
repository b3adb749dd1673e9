/*
 * Defines the records that hold a map position for a record of another module. The module and the
 * id are kept in two separate fields, parent_type and parent_id, and it takes both to identify the
 * record. Name, assigned user and address are plain text fields here, not relations.
 */
import type { ModuleDefinition } from '../module-definition.ts';
import { moduleNames } from './module-names.ts';
import { serviceSettings } from './settings.ts';
import { recordFields } from './shared-fields.ts';
import { texts } from './texts.ts';

/**
 * Gives latitude and longitude the same format. Six decimals of a degree of latitude are about 11
 * centimetres.
 */
const degrees = (label: ReturnType<typeof texts>) => ({ type: 'float', label, precision: 6 });

/** The positions of other modules' records on the map. */
export const geocode: ModuleDefinition = {
  name: 'Geocode',
  ...moduleNames.Geocode,
  fields: {
    ...recordFields,
    parent_type: { type: 'varchar', label: texts('Module', 'Modul') },
    parent_id: { type: 'id', label: texts('Record', 'Datensatz') },
    parent_name: { type: 'varchar', label: texts('Name') },
    parent_user_name: { type: 'varchar', label: texts('Assigned to', 'Zuständig') },
    latitude: degrees(texts('Latitude', 'Breite')),
    longitude: degrees(texts('Longitude', 'Länge')),
    address: { type: 'varchar', label: texts('Address', 'Adresse') },
    postalcode: { type: 'varchar', label: texts('Postal code', 'Postleitzahl') },
    country: { type: 'varchar', label: texts('Country', 'Land') },
    status: { type: 'varchar', label: texts('Status') },
    geocoded: { type: 'bool', label: texts('Found', 'Gefunden') },
  },
  views: {},
  subpanels: [],
  settings: serviceSettings('ocean', 'qicon-map-pin'),
  tab: false,
};
