import type { ModuleDefinition } from '../module-definition.ts';
import { moduleNames } from './module-names.ts';
import { serviceSettings } from './settings.ts';
import { nameField, ownershipFields, recordFields } from './shared-fields.ts';
import { texts } from './texts.ts';
import { listView } from './views.ts';

/** Calendars show the records of a module as events. Each names the fields with the start and end. */
export const calendars: ModuleDefinition = {
  name: 'Calendar',
  ...moduleNames.Calendar,
  fields: {
    ...recordFields,
    ...nameField(texts('Name')),
    calendar_module: { type: 'enum', label: texts('Module', 'Modul'), options: 'moduleList', required: true },
    event_start: { type: 'varchar', label: texts('Starts', 'Beginn'), len: 100, required: true },
    event_end: { type: 'varchar', label: texts('Ends', 'Ende'), len: 100 },
    color: { type: 'varchar', label: texts('Color', 'Farbe'), len: 7 },
    ...ownershipFields,
  },
  views: { list: listView(['name', 'date_modified', 'calendar_module'], [], 'name:asc') },
  subpanels: [],
  labels: {
    LBL_CALENDAR_ADD_CALENDAR: texts('Add Calendar', 'Kalender hinzufügen'),
    LBL_CALENDAR_ALREADY_ADDED: texts('Calendar was already added', 'Dieser Kalender ist schon dabei'),
    LBL_CALENDAR_IS_SELECTED: texts('{{calendar}} is selected', 'Ausgewählt: {{calendar}}'),
    LBL_NO_USER_SELECTED: texts('Please select a User or Team', 'Bitte wählen Sie eine Person oder ein Team'),
    LBL_NO_CALENDAR_SELECTED: texts('Please select a calendar', 'Bitte wählen Sie einen Kalender'),
    LBL_SAVE_USER_CALENDARS_ERROR: texts(
      'Failed to save Calendars.',
      'Die Kalender konnten nicht gespeichert werden.',
    ),
  },
  settings: serviceSettings('coral', 'qicon-calendar-lg'),
  tab: false,
  visible: true,
};
