/*
 * Describes two modules that work together, the templates and the merges that use them. A merge
 * ties three records together: the template through `template_id`, the record that supplies the
 * values through the parent fields, and the result through `generated_document_id`. Status,
 * message and result are read-only, so users see how a merge went but can't set it. Neither module
 * has an edit screen, and merges have just a list. Both set `tab` to false and `visible` to true.
 */
import type { ModuleDefinition } from '../module-definition.ts';
import { parentFields } from './activities.ts';
import { moduleNames } from './module-names.ts';
import { serviceSettings } from './settings.ts';
import { fileFields, nameField, ownershipFields, recordFields, relateField } from './shared-fields.ts';
import { texts } from './texts.ts';
import { history, listView, recordView } from './views.ts';

/**
 * The label for both halves of the reference in a merge, the stored `template_id` and the field
 * `template` that is built on it. `relateField` gets the key `template_id` as text, so renaming
 * the ID field means changing that argument too.
 */
const template = moduleNames.DocumentTemplates.singular;

/** Templates for documents. A merge fills their gaps with the values of a record. */
export const documentTemplates: ModuleDefinition = {
  name: 'DocumentTemplates',
  ...moduleNames.DocumentTemplates,
  fields: {
    ...recordFields,
    ...nameField(texts('Name'), 255),
    ...fileFields,
    file_ext: { type: 'varchar', label: texts('File ending', 'Dateiendung'), len: 20, readonly: true },
    use_revisions: { type: 'bool', label: texts('Keeps versions', 'Mit Versionen'), default: false },
    label_merging: { type: 'bool', label: texts('Prints labels', 'Druckt Etiketten'), default: false },
    template_module: { type: 'enum', label: texts('For', 'Für'), options: 'moduleList' },
    ...ownershipFields,
  },
  views: {
    list: listView(
      ['name', 'date_modified', 'template_module', 'filename'],
      ['assigned_user_name', 'date_entered'],
      'name:asc',
    ),
    detail: recordView('name', 'filename', 'template_module', 'assigned_user_name', ...history),
  },
  subpanels: [],
  settings: serviceSettings('teal', 'qicon-copy-lg'),
  tab: false,
  visible: true,
};

/** The merges: each creates a document from a template, and has its result. */
export const documentMerges: ModuleDefinition = {
  name: 'DocumentMerges',
  ...moduleNames.DocumentMerges,
  fields: {
    ...recordFields,
    ...nameField(texts('Name'), 255),
    status: { type: 'enum', label: texts('Status'), options: 'merge_status_list', readonly: true },
    message: { type: 'varchar', label: texts('Message', 'Meldung'), len: 255, readonly: true },
    ...parentFields(),
    template_id: { type: 'id', label: template },
    template: relateField('template_id', 'DocumentTemplates', template),
    generated_document_id: { type: 'id', label: moduleNames.Documents.singular, readonly: true },
    ...ownershipFields,
  },
  views: {
    list: listView(
      ['name', 'status', 'parent_name', 'template', 'date_modified'],
      ['date_entered'],
      'date_modified:desc',
    ),
  },
  subpanels: [],
  labels: {
    LBL_MERGE_NOT_SUPPORTED: texts(
      'Merge not supported for this type of file.',
      'Für diese Art von Datei gibt es das nicht.',
    ),
    LBL_MERGE_REFRESH: texts(
      'The document is being made. Refresh this list to see how it goes.',
      'Das Dokument wird erstellt. Laden Sie die Liste neu, um zu sehen, wie weit es ist.',
    ),
  },
  settings: serviceSettings('pacific', 'qicon-contracts-lg'),
  tab: false,
  visible: true,
};
