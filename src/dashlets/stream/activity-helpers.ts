import Handlebars from 'handlebars/runtime';
import { app } from '../../framework/app';
import { toBlock } from '../../framework/components/helpers/condition-helpers';
import { escapeHtml } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';
import {
  getLinkedModules,
  type RecordReference,
  readReference,
  writeSentence,
} from '../../ui/template-helpers/activity-sentence';

/** Helpers that describe what users have done with records. */
export const activityHelpers = {
  activityItem,
  isActivityItemValid: toBlock(isActivityItemValid),
  labeledFields,
};

interface Activity {
  type: string;
  object?: RecordReference;
  /** The record that was linked to the object, or unlinked from it. */
  subject?: RecordReference;
  /** The changed fields by name. */
  changes: object;
}

function readActivity(activity: unknown): Activity {
  const { activity_type, data } = membersOf(activity);
  const { object, subject, changes } = membersOf(data);
  return {
    type: String(activity_type ?? ''),
    object: readReference(object),
    subject: readReference(subject),
    changes: membersOf(changes),
  };
}

/** The sentence for an activity, if the activity is valid. */
function activityItem(activity: unknown): Handlebars.SafeString {
  const { type, object, subject, changes } = readActivity(activity);
  const module = object?.module ?? '';
  const sentence = writeSentence(type, {
    record: refer(object),
    module: escapeHtml(app.lang.getModuleName(module)),
    changes: escapeHtml(labeledFields(changes, module)),
    relatedRecord: refer(subject),
  });
  return new Handlebars.SafeString(sentence);
}

/** The name of a record, as a link if the user has access to its module. */
function refer(record?: RecordReference): string {
  if (!record) return '';
  const { module, id, name } = record;
  const isLinked = getLinkedModules().includes(module);
  return isLinked
    ? `<a href="#${escapeHtml(`${module}/${id}`)}">${escapeHtml(name)}</a>`
    : `<span class="module-name">${escapeHtml(name)}</span>`;
}

/** Whether the activity has all the data that its sentence needs. */
function isActivityItemValid(activity: unknown): boolean {
  const { type, object, subject } = readActivity(activity);
  const isAboutLink = type === 'link' || type === 'unlink';
  const isValid = Boolean(
    type &&
      object &&
      (!isAboutLink || subject) &&
      (type !== 'update' || app.metadata.getModule(object.module, 'fields')),
  );
  if (!isValid) app.logger.error('Activity item is not valid');
  return isValid;
}

/** The labels of the changed fields. A field that the module doesn't know keeps its name. */
function labeledFields(changes: object | undefined, module: string): string {
  const labels = Object.keys(changes ?? {}).map((name) => {
    const { vname = name } = app.metadata.getField({ module, name }) ?? {};
    return app.lang.get(vname, module);
  });
  return labels.join(', ');
}
