import type { SampleRecord } from '../module-definition.ts';
import { emailAddress } from './records/addresses.ts';

export interface FieldAccess {
  read?: 'no';
  write?: 'no';
  create?: 'no';
}

/**
 * The rights of a user in one module. "no" denies an action, and "owner" allows to edit or delete only records that are
 * assigned to the user. Clients see the latter in the rights of each record.
 */
export interface ModuleAccess {
  [action: string]: 'yes' | 'no' | 'owner' | Record<string, FieldAccess> | undefined;
  fields?: Record<string, FieldAccess>;
}

/** A user who can sign in: a record of the module Users, and data that isn't part of the record. */
export interface SampleUser extends SampleRecord {
  user_name: string;
  full_name: string;
  /** Never sent to clients. */
  password: string;
  /** Only sent with the user's own profile. */
  preferences: Record<string, unknown>;
  /** The user's rights by module name, only sent with the user's own profile. */
  acl: Record<string, ModuleAccess>;
  /** The accounts from which the user can send emails: id to the sender that recipients see. */
  mail_accounts?: Record<string, string>;
  /** The user has accepted cookies on an earlier visit, and isn't asked again. */
  cookie_consent?: boolean;
}

const english = {
  language: 'en_us',
  datepref: 'd/m/Y',
  timepref: 'H:i',
  // The sample runs on the user's machine.
  timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
  decimal_separator: '.',
  number_grouping_separator: ',',
  decimal_precision: 2,
  default_locale_name_format: 'f l',
  currency_id: '-99',
  currency_iso: 'EUR',
  currency_name: 'Euro',
  currency_symbol: '€',
  currency_rate: 1,
  currency_show_preferred: false,
  email_client_preference: { type: 'external' },
  mobile_notification_on_mention: true,
  mobile_notification_on_assignment: true,
};

const german = {
  ...english,
  language: 'de_DE',
  datepref: 'd.m.Y',
  decimal_separator: ',',
  number_grouping_separator: '.',
  default_locale_name_format: 'l, f',
};

/** There are no Hebrew labels: this user gets the English ones, on screens that run from right to left. */
const hebrew = { ...english, language: 'he_IL', datepref: 'd.m.Y' };

/** Sally's email signatures. The first one is added to every new email. */
export const signatures = [
  {
    id: 'signature-1',
    name: 'Full',
    signature_html:
      '<p>Kind regards<br><strong>Sally Brandt</strong><br>Sales, Lisbon<br>+351 21 555 01 10</p>',
  },
  { id: 'signature-2', name: 'Short', signature_html: '<p>Sally</p>' },
];

const noAccess: ModuleAccess = { access: 'no' };
const readOnly: ModuleAccess = { create: 'no', edit: 'no', delete: 'no', import: 'no', massupdate: 'no' };

/** Limits for all users except administrators. */
const colleague: SampleUser['acl'] = {
  Users: { ...readOnly, admin: 'no' },
  Teams: { ...readOnly, admin: 'no' },
  Forecasts: { admin: 'no' },
};

const sales: SampleUser['acl'] = {
  ...colleague,
  Accounts: { delete: 'no', fields: { on_credit_hold: { write: 'no', create: 'no' } } },
  Contacts: { fields: { birthdate: { read: 'no', write: 'no', create: 'no' } } },
};

/** Sells, but leaves the records of colleagues alone. */
const ownRecordsOnly: SampleUser['acl'] = {
  ...sales,
  ...Object.fromEntries(
    [
      ...['Accounts', 'Contacts', 'Leads', 'Opportunities', 'RevenueLineItems', 'Quotes', 'Cases'],
      ...['Meetings', 'Calls', 'Tasks', 'Notes', 'Documents'],
    ].map((module) => [module, { delete: 'owner', ...sales[module], edit: 'owner' }]),
  ),
};

const service: SampleUser['acl'] = {
  ...colleague,
  Accounts: {
    create: 'no',
    delete: 'no',
    fields: { annual_revenue: { read: 'no', write: 'no', create: 'no' } },
  },
  Leads: noAccess,
  Opportunities: readOnly,
  RevenueLineItems: noAccess,
};

type Profile = Pick<SampleUser, 'acl' | 'preferences' | 'cookie_consent'> & {
  title: string;
  department: string;
  town: string;
};

/** A user whose password is their user name. */
function user(userName: string, firstName: string, lastName: string, profile: Profile): SampleUser {
  const { town, ...rest } = profile;
  return {
    id: `user-${userName}`,
    user_name: userName,
    password: userName,
    type: 'user',
    status: 'Active',
    first_name: firstName,
    last_name: lastName,
    full_name: `${firstName} ${lastName}`,
    address_city: town,
    email: [emailAddress(`${userName}@crm.example`)],
    reports_to_id: 'user-teresa',
    mail_accounts: {
      [`mail-${userName}`]: `${firstName} ${lastName} <${userName}@crm.example>`,
      ...(profile.department === 'Sales' && { 'mail-sales': 'Sales <sales@crm.example>' }),
    },
    ...rest,
  };
}

export const users: SampleUser[] = [
  user('sally', 'Sally', 'Brandt', {
    title: 'Sales',
    department: 'Sales',
    town: 'Lisbon',
    acl: sales,
    preferences: {
      ...english,
      email_client_preference: { type: 'korvel' },
      signature_default: signatures[0],
    },
    cookie_consent: true,
  }),
  {
    ...user('max', 'Max', 'Weller', {
      title: 'Administrator',
      department: 'Office',
      town: 'Lisbon',
      acl: {},
      preferences: english,
      cookie_consent: true,
    }),
    type: 'admin',
  },
  user('lin', 'Lin', 'Hofer', {
    title: 'Vertrieb',
    department: 'Sales',
    town: 'Hamburg',
    acl: { ...sales, Leads: noAccess },
    preferences: german,
    cookie_consent: true,
  }),
  {
    ...user('teresa', 'Teresa', 'Lopes', {
      title: 'Head of sales',
      department: 'Sales',
      town: 'Lisbon',
      acl: colleague,
      preferences: english,
    }),
    reports_to_id: '',
  },
  user('anouk', 'Anouk', 'de Wit', {
    title: 'Sales',
    department: 'Sales',
    town: 'Rotterdam',
    acl: ownRecordsOnly,
    preferences: english,
    cookie_consent: true,
  }),
  {
    ...user('kwame', 'Kwame', 'Mensah', {
      title: 'Service',
      department: 'Service',
      town: 'Leeds',
      acl: service,
      preferences: { ...english, email_client_preference: { type: 'korvel' } },
    }),
    // He has no email account yet.
    mail_accounts: {},
  },
  user('aino', 'Aino', 'Mäkelä', {
    title: 'Service',
    department: 'Service',
    town: 'Turku',
    acl: service,
    preferences: english,
  }),
  user('noa', 'נועה', 'לוין', {
    title: 'Sales',
    department: 'Sales',
    town: 'Haifa',
    acl: sales,
    preferences: hebrew,
    cookie_consent: true,
  }),
];
