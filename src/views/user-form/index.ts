/*
 * Makes `UsersEditView` the edit view of the `Users` module.
 */
import type { Area } from '../../ui/areas/area';
import { UsersEditView } from './users-edit-view';

const userForm: Area = { views: [{ baseType: 'edit', module: 'Users', cmp: UsersEditView }] };
export default userForm;
