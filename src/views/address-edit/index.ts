import type { Area } from '../../ui/areas/area';
import { AddressEditView } from './address-edit-view';

const addressEdit: Area = {
  views: [{ baseType: 'address-edit', cmp: AddressEditView }],
  templates: import.meta.glob('./*.hbs', { eager: true, import: 'default' }),
};
export default addressEdit;
