/*
 * Registers the views for editing calls and meetings and for showing and editing their recurrence.
 * Calls and Meetings share one edit view, and the two recurrence views are bound to no module.
 */
import type { Area } from '../../ui/areas/area';
import { CallsMeetingsEditView } from './calls-meetings-edit-view';
import { RecurrenceDetailView } from './recurrence-detail-view';
import { RecurrenceEditView } from './recurrence-edit-view';

const appointments: Area = {
  views: [
    { baseType: 'edit', module: 'Calls', cmp: CallsMeetingsEditView },
    { baseType: 'edit', module: 'Meetings', cmp: CallsMeetingsEditView },
    { baseType: 'recurrence-detail', cmp: RecurrenceDetailView },
    { baseType: 'recurrence-edit', cmp: RecurrenceEditView },
  ],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
};
export default appointments;
