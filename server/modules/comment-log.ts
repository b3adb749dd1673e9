import type { ModuleDefinition } from '../module-definition.ts';
import { subjects } from './activities.ts';
import { moduleNames } from './module-names.ts';
import { serviceSettings } from './settings.ts';
import { linkField, recordFields } from './shared-fields.ts';
import { texts } from './texts.ts';

/** Comments on records of other modules. */
export const commentLog: ModuleDefinition = {
  name: 'CommentLog',
  ...moduleNames.CommentLog,
  fields: {
    ...recordFields,
    entry: { type: 'text', label: moduleNames.CommentLog.singular, required: true },
    parent_type: { type: 'parent_type', label: texts('Module', 'Modul') },
    parent_id: { type: 'id', label: texts('Record', 'Datensatz') },
    ...Object.fromEntries(
      subjects.map(({ module, prefix, link }) => [
        link,
        linkField(module, `${prefix}_comments`, { link_type: 'one' }),
      ]),
    ),
  },
  views: {},
  subpanels: [],
  settings: serviceSettings('army', 'qicon-comment-lg'),
  tab: false,
};
