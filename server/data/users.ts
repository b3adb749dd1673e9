import type { SampleRecord } from '../module-definition.ts';

/** What a user may do in one module. Only "no" denies. */
export interface ModuleAccess {
  [action: string]: 'yes' | 'no' | Record<string, FieldAccess> | undefined;
  fields?: Record<string, FieldAccess>;
}

export interface FieldAccess {
  read?: 'no';
  write?: 'no';
  create?: 'no';
}

/** Someone who can sign in: a record of the module Users, and what only the server knows of them. */
export interface SampleUser extends SampleRecord {
  user_name: string;
  full_name: string;
  /** Never leaves the server. */
  password: string;
  /** Answered with the user's own profile only. */
  preferences: Record<string, unknown>;
  /** Module name to what the user may do there, answered with the user's own profile only. */
  acl: Record<string, ModuleAccess>;
}

const preferences = {
  language: 'en_us',
  datepref: 'Y-m-d',
  timepref: 'H:i',
  decimal_separator: '.',
  number_grouping_separator: ',',
  decimal_precision: 2,
  default_locale_name_format: 'f l',
  currency_id: '-99',
};

export const users: SampleUser[] = [
  {
    id: 'user-sally',
    user_name: 'sally',
    password: 'sally',
    first_name: 'Sally',
    last_name: 'Brandt',
    full_name: 'Sally Brandt',
    type: 'user',
    preferences,
    acl: { Accounts: { delete: 'no' } },
  },
];
