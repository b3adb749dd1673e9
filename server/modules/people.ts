/*
 * Holds the fields that describe a person, as a group for other modules to spread into their own
 * fields. The full name isn't stored: it is put together from the salutation, first name and last
 * name, which are fields of their own.
 */
import type { SampleField } from '../module-definition.ts';
import { emailFields, type Fields } from './shared-fields.ts';
import { texts } from './texts.ts';

/**
 * Each name here must also be a key of personFields, or the full name would refer to a missing
 * field.
 */
const nameParts = ['salutation', 'first_name', 'last_name'];
/**
 * Used for both name and full_name, so the two share one object and a change applies to both.
 * Sorting goes by last name, then by first name.
 */
const fullName: SampleField = {
  type: 'fullname',
  label: texts('Name'),
  fields: nameParts,
  group: 'last_name',
  sort_on: 'last_name',
  sort_on2: 'first_name',
  source: 'non-db',
};

/** A person's name, picture, job, phone numbers and email addresses. */
export const personFields: Fields = {
  name: fullName,
  full_name: fullName,
  salutation: { type: 'enum', label: texts('Title', 'Anrede'), options: 'salutation_dom' },
  first_name: { type: 'varchar', label: texts('First name', 'Vorname'), len: 100, unified_search: true },
  last_name: {
    type: 'varchar',
    label: texts('Last name', 'Nachname'),
    len: 100,
    required: true,
    unified_search: true,
  },
  picture: { type: 'image', label: texts('Picture', 'Bild') },
  title: { type: 'varchar', label: texts('Job title', 'Position'), len: 100 },
  department: { type: 'varchar', label: texts('Department', 'Abteilung'), len: 100 },
  phone_mobile: { type: 'phone', label: texts('Mobile', 'Mobil'), unified_search: true },
  phone_work: { type: 'phone', label: texts('Work phone', 'Telefon'), unified_search: true },
  ...emailFields,
};

/** The field for each letter in a user's name format. */
export const personNameFormat = { s: 'salutation', f: 'first_name', l: 'last_name', t: 'title' };
