import { app } from '../app';
import type { Attributes } from './model';

/** The fields that name the owner of a record: the user to whom it is assigned. */
export const OWNER_FIELDS = ['assigned_user_id', 'assigned_user_name'];

/** The values of these fields in the user's own records. */
export function getOwnOwner(): Attributes {
  return { assigned_user_id: app.user.id, assigned_user_name: app.user.get('full_name') };
}
