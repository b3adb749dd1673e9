import type { ModuleDefinition } from '../module-definition.ts';
import {
  addressFields,
  descriptionField,
  emailFields,
  linkField,
  ownershipFields,
  recordFields,
  relateField,
} from './shared-fields.ts';
import { texts } from './texts.ts';

export const contacts: ModuleDefinition = {
  name: 'Contacts',
  singular: texts('Contact', 'Kontakt'),
  plural: texts('Contacts', 'Kontakte'),
  fields: {
    ...recordFields,
    full_name: { type: 'fullname', label: texts('Name'), readonly: true },
    first_name: { type: 'varchar', label: texts('First name', 'Vorname'), len: 100 },
    last_name: { type: 'varchar', label: texts('Last name', 'Nachname'), len: 100, required: true },
    title: { type: 'varchar', label: texts('Job title', 'Position'), len: 100 },
    phone_mobile: { type: 'phone', label: texts('Mobile', 'Mobil') },
    phone_work: { type: 'phone', label: texts('Work phone', 'Telefon') },
    account_id: { type: 'id', label: texts('Account (ID)', 'Firma (ID)') },
    account_name: relateField(texts('Account', 'Firma'), 'Accounts', 'account_id', { link: 'accounts' }),
    ...emailFields,
    ...addressFields('primary_address'),
    ...descriptionField,
    ...ownershipFields,
    accounts: linkField(texts('Accounts', 'Firmen'), 'Accounts', 'accounts_contacts'),
  },
  views: {
    list: { panels: [{ fields: ['full_name', 'account_name', 'title'] }] },
    detail: { panels: [{ fields: ['full_name', 'title', 'account_name', 'phone_mobile', 'email'] }] },
    edit: {
      panels: [{ fields: ['first_name', 'last_name', 'title', 'account_name', 'phone_mobile', 'email'] }],
    },
  },
  subpanels: ['accounts'],
  labels: { LBL_PRIMARY_ADDRESS: texts('Address', 'Adresse') },
};
