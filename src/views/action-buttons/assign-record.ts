import { app } from '../../framework/app';
import { OWNER_FIELDS } from '../../framework/records/assigned-user';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionHandler } from './action-buttons';
import { demandAccess } from './action-failure';
import { refresh, saveUnseen, tellOfSuccess } from './save-values';

export function canAssign(model: TarvoBean): boolean {
  return (
    model.hasEditAccess() && OWNER_FIELDS.every((field) => app.acl.hasAccessToModel('edit', model, field))
  );
}

/** Assigns a record to a user. */
export const assignRecord: ActionHandler = async ({ id, name }, { model, run, step }) => {
  demandAccess(canAssign(model));
  await saveUnseen(model, { assigned_user_id: id, assigned_user_name: name }, run.seen);
  step.text = tellOfSuccess(model.id, 'LBL_ASSIGN_SUCCESS', { userName: name });
  await refresh(model);
};
