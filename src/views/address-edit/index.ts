import './fields/street/street.css';
import type { Area } from '../../ui/areas/area';
import { AddressEditView } from './address-edit-view';
import { StreetField } from './fields/street/street-field';

const addressEdit: Area = {
  views: [{ baseType: 'address-edit', cmp: AddressEditView }],
  fields: [{ baseType: 'street', cmp: StreetField }],
  templates: import.meta.glob('./**/*.hbs', { eager: true, import: 'default' }),
};
export default addressEdit;
