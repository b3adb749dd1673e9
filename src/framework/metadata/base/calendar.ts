import type { ModuleMetadata } from '../metadata-types';
import { COMMON_FILTERS, defineFilter, defineFilters } from './filters';
import { defineFields, getRecordFields } from './record-fields';
import { defineRecentView } from './views';

/** Calendars that show the records of a module as events. Most fields contain the name of a field of that module. */
export const calendar: ModuleMetadata = {
  _hash: 'CalendarHash',
  fields: {
    ...getRecordFields('Calendar'),
    ...defineFields({
      calendar_module: { type: 'module-enum', vname: 'LBL_CALENDAR_MODULE', required: true },
      calendar_type: { type: 'multienum', options: 'calendar_type_list' },
      calendar_filter: { type: 'filter' },
      color: { type: 'colorpicker' },
      subject: { type: 'field-enum' },
      event_start: { type: 'field-enum', required: true },
      event_end: { type: 'field-enum' },
      duration_minutes: { type: 'field-enum' },
      duration_hours: { type: 'field-enum' },
      duration_days: { type: 'field-enum' },
      dblclick_event: { type: 'field-enum' },
      allow_create: { type: 'bool' },
      allow_update: { type: 'bool' },
      allow_delete: { type: 'bool' },
      event_tooltip_template: { type: 'htmleditable' },
      day_event_template: { type: 'htmleditable' },
      week_event_template: { type: 'htmleditable' },
      month_event_template: { type: 'htmleditable' },
      agenda_event_template: { type: 'htmleditable' },
      timeline_event_template: { type: 'htmleditable' },
      schedulermonth_event_template: { type: 'htmleditable' },
      ical_event_template: { type: 'htmleditable' },
    }),
  },
  views: {
    list: defineRecentView(
      'name',
      'calendar_module',
      'team_name',
      'assigned_user_name',
      'date_modified',
      'date_entered',
    ),
  },
  layouts: {},
  filters: defineFilters(
    ['name', 'calendar_module', 'assigned_user_name', 'date_modified', 'date_entered'],
    [
      ...COMMON_FILTERS,
      defineFilter('available_calendars', 'LBL_CALENDAR_AVAILABLE_CALENDARS', { calendar_module: '' }),
    ],
  ),
};
