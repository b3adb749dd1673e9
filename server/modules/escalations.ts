/*
 * Declares the definition of the Escalations module as one object that is built once, when the
 * module loads. Groups of shared fields are spread in around the status and source fields declared
 * here; where keys coincide, the later entry wins, so the order of the spreads matters.
 */
import type { ModuleDefinition } from '../module-definition.ts';
import { parentFields } from './activities.ts';
import { moduleNames } from './module-names.ts';
import { serviceSettings } from './settings.ts';
import { descriptionField, nameField, ownershipFields, recordFields } from './shared-fields.ts';
import { texts } from './texts.ts';
import { listView, recordView } from './views.ts';

/**
 * Feeds both the detail and the edit view, so a field added here appears in both. The list view
 * names its own columns.
 */
const profile = ['name', 'parent_name', 'source', 'status', 'description', 'assigned_user_name'];

/** An escalation: a record needs the attention of a manager. */
export const escalations: ModuleDefinition = {
  name: 'Escalations',
  ...moduleNames.Escalations,
  fields: {
    ...recordFields,
    ...nameField(texts('Reason', 'Grund'), 255),
    ...parentFields(),
    status: { type: 'enum', label: texts('Status'), options: 'escalation_status_dom', default: 'New' },
    source: { type: 'enum', label: texts('Asked by', 'Ausgelöst durch'), options: 'escalation_source_dom' },
    ...descriptionField,
    ...ownershipFields,
  },
  views: {
    list: listView(['name', 'date_entered', 'parent_name', 'status'], [], 'date_entered:desc'),
    detail: recordView(...profile),
    edit: recordView(...profile),
  },
  subpanels: [],
  settings: serviceSettings('red', 'qicon-warning-circle-lg'),
  tab: false,
};
