/*
 * Defines posts and the comments on them as two modules, joined by the `activity_comments`
 * relationship. Both are marked as built in, stay out of the main menu, and have neither views nor
 * subpanels.
 */
import type { ModuleDefinition } from '../module-definition.ts';
import { parentFields } from './activities.ts';
import { moduleNames } from './module-names.ts';
import { linkField, recordFields } from './shared-fields.ts';
import { texts } from './texts.ts';

/**
 * Used by both modules, so a change affects posts and comments alike.
 */
const data = { type: 'json', label: texts('Content', 'Inhalt') };

/** Posts by colleagues, and their changes to records. */
export const activityStream: ModuleDefinition = {
  name: 'Activities',
  ...moduleNames.Activities,
  fields: {
    ...recordFields,
    activity_type: { type: 'varchar', label: texts('Type', 'Art'), default: 'post' },
    data,
    comment_count: { type: 'int', label: texts('Comments', 'Kommentare'), readonly: true, default: 0 },
    last_comment: { type: 'json', label: texts('Last comment', 'Letzter Kommentar'), readonly: true },
    ...parentFields('record_type_display'),
    comments: linkField('Comments', 'activity_comments'),
  },
  views: {},
  subpanels: [],
  tab: false,
  isBuiltIn: true,
};

/**
 * The `activity` link has `link_type: 'one'`, and `parent_id` has no type field beside it, unlike
 * the set from `parentFields`.
 */
export const streamComments: ModuleDefinition = {
  name: 'Comments',
  ...moduleNames.Comments,
  fields: {
    ...recordFields,
    data,
    parent_id: { type: 'id', label: moduleNames.Activities.singular },
    activity: linkField('Activities', 'activity_comments', { link_type: 'one' }),
  },
  views: {},
  subpanels: [],
  tab: false,
  isBuiltIn: true,
};
