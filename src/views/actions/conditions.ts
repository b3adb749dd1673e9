import { isEmpty } from 'lodash-es';
import { supportsFavorite } from '../../app/utils/modules';
import { canCreateModule } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView } from '../../ui/record-actions/record-action';
import { isSearchModule } from '../filters/ready-filters';
import { canCopyAmounts } from './copy-amounts';

/** The fields that the user may read, and that no rule hides. */
export function getVisibleFields(
  view: ActionView,
  record: TarvoBean,
  fields: FieldDefinition[],
): FieldDefinition[] {
  const isHidden = (name?: string) => Boolean(name && view.getFieldState?.(record, name).isHidden);
  return record.getAccessibleFields(fields).filter(({ name, group }) => !isHidden(name) && !isHidden(group));
}

/** Lists of several modules don't know which records are favorites. */
export function canMarkFavorite({ module = '' }: ActionView, record: TarvoBean): boolean {
  return !isSearchModule(module) && supportsFavorite(record);
}

export function canEdit(_view: ActionView, record: TarvoBean): boolean {
  return isEditActionVisible(record);
}

export function isEditActionVisible(record: TarvoBean): boolean {
  return record.hasEditAccess() && app.acl.hasAccessToModel('view', record);
}

export function canUnlink(list: ActionView, record: TarvoBean): boolean {
  const { unlinkVisible, relateFields, relationship } = list;
  return Boolean(unlinkVisible) && record.hasUnlinkAccess(relateFields, relationship ?? {});
}

export function isSentMail({ module, attributes }: TarvoBean): boolean {
  return module === 'Emails' && attributes.state === 'Archived';
}

/** A draft has no sender to reply to. */
export function canBeAnswered(_view: ActionView, record: TarvoBean): boolean {
  return isSentMail(record) && app.acl.hasAccess('create', 'Emails');
}

export function canEscalate(_view: ActionView, { module }: TarvoBean): boolean {
  return (
    Boolean(app.metadata.getModule(module, 'isEscalatable')) && app.acl.hasAccess('create', 'Escalations')
  );
}

export function canDuplicate(_view: ActionView, record: TarvoBean): boolean {
  const isOffered = !app.config.modules.nonDuplicatableModules.includes(record.module);
  return isOffered && canCreateModule(record.module) && canCopyAmounts(record);
}

/** Record pickers have their own action for creating a record. */
export function canCreateInList(list: ActionView, { module }: Pick<TarvoBean, 'module'>): boolean {
  return !list.isPicker && canCreateModule(module);
}

/** Some modules only have records to choose from. Their form has no fields, so it would save an empty record. */
export function canCreateInPicker(list: ActionView, { module }: Pick<TarvoBean, 'module'>): boolean {
  const hasForm = !isEmpty(app.metadata.getViewFields({ module, view: 'edit' }));
  return Boolean(list.isPicker) && canCreateModule(module) && hasForm;
}
