import type { ModuleDefinition } from '../module-definition.ts';
import {
  addressFields,
  descriptionField,
  emailFields,
  linkField,
  ownershipFields,
  recordFields,
} from './shared-fields.ts';
import { texts } from './texts.ts';

export const accounts: ModuleDefinition = {
  name: 'Accounts',
  singular: texts('Account', 'Firma'),
  plural: texts('Accounts', 'Firmen'),
  fields: {
    ...recordFields,
    name: { type: 'name', label: texts('Name'), len: 150, required: true, unified_search: true },
    account_type: { type: 'enum', label: texts('Type', 'Art'), options: 'account_type_dom' },
    industry: { type: 'enum', label: texts('Industry', 'Branche'), options: 'industry_dom' },
    phone_office: { type: 'phone', label: texts('Office phone', 'Telefon'), unified_search: true },
    website: { type: 'url', label: texts('Website', 'Webseite') },
    ...emailFields,
    ...addressFields('billing_address'),
    ...addressFields('shipping_address'),
    ...descriptionField,
    ...ownershipFields,
    contacts: linkField(texts('Contacts', 'Kontakte'), 'Contacts', 'accounts_contacts'),
  },
  views: {
    list: { panels: [{ fields: ['name', 'billing_address_city', 'phone_office'] }] },
    detail: { panels: [{ fields: ['name', 'phone_office', 'website', 'email', 'billing_address_street'] }] },
    edit: { panels: [{ fields: ['name', 'phone_office', 'website', 'email', 'billing_address_street'] }] },
  },
  subpanels: ['contacts'],
  labels: {
    LBL_BILLING_ADDRESS: texts('Billing address', 'Rechnungsadresse'),
    LBL_SHIPPING_ADDRESS: texts('Delivery address', 'Lieferadresse'),
  },
};
