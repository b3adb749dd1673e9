/** Maps the server's field types to the app's. */
export const FIELD_TYPES: Record<string, string> = {
  varchar: 'text',
  datetime: 'datetimecombo',
  text: 'textarea',
  decimal: 'float',
  double: 'float',
  multienum: 'multienum',
  name: 'name',
  username: 'text',
  user_name: 'text',
  iframe: 'url',
  link: 'url',
};

/**
 * What the values of a field are. Validation, formulas, filters, the comparison with other users' changes and the phone's
 * database go by this. Types without it have keys or other short texts that users don't write themselves.
 */
type ValueType =
  | 'text'
  | 'longText'
  /** The name of another record. */
  | 'recordName'
  | 'integer'
  | 'real'
  /** A number that formulas get as text. */
  | 'amount'
  | 'flag'
  | 'date'
  | 'moment'
  | 'file'
  /** A list or an object. */
  | 'json';

interface FieldType {
  values?: ValueType;
  /** Whether users can change it in forms, which show all types as read-only that aren't in the table. */
  isEditable: boolean;
  /** How users enter the value of a condition, if it isn't with the field's own control: `value-controls.ts` has these. */
  filter?: 'text' | 'flag' | 'choice' | 'records' | 'users';
}

/** Everything that depends on a field's type, by the server's and the app's names of the types. */
const TYPES = {
  actionbutton: { isEditable: false },
  address: { isEditable: true },
  base: { isEditable: true },
  bool: { values: 'flag', isEditable: true, filter: 'flag' },
  boolean: { values: 'flag', isEditable: false },
  collection: { values: 'json', isEditable: false },
  commentlog: { isEditable: true },
  currency: { values: 'amount', isEditable: true },
  date: { values: 'date', isEditable: true },
  datetime: { values: 'moment', isEditable: true },
  datetimecombo: { values: 'moment', isEditable: true },
  decimal: { values: 'real', isEditable: true },
  discount: { values: 'amount', isEditable: true },
  'discount-amount': { isEditable: true },
  'discount-select': { isEditable: true },
  double: { values: 'real', isEditable: true },
  email: { values: 'json', isEditable: true, filter: 'text' },
  'email-attachments': { isEditable: true },
  'email-recipients': { isEditable: true },
  'email-sender': { isEditable: true },
  enum: { isEditable: true, filter: 'choice' },
  'enum-sortable': { isEditable: false },
  favorite: { isEditable: false },
  fieldset: { isEditable: false },
  file: { values: 'file', isEditable: true },
  'filter-field': { isEditable: false },
  float: { values: 'real', isEditable: true },
  follow: { isEditable: false },
  fullname: { values: 'text', isEditable: false },
  htmleditable: { isEditable: true, filter: 'text' },
  image: { values: 'file', isEditable: true },
  int: { values: 'integer', isEditable: true },
  integer: { values: 'integer', isEditable: false },
  invitees: { isEditable: true },
  json: { values: 'json', isEditable: false },
  label: { isEditable: false },
  locked_fields: { values: 'json', isEditable: false },
  long: { values: 'integer', isEditable: false },
  metadata: { values: 'json', isEditable: false },
  'multi-attachments': { values: 'json', isEditable: true },
  multienum: { values: 'json', isEditable: true },
  name: { values: 'text', isEditable: true },
  parent: { values: 'recordName', isEditable: true },
  password: { values: 'text', isEditable: true },
  phone: { values: 'text', isEditable: true },
  radioenum: { isEditable: true, filter: 'choice' },
  recurrence: { isEditable: false },
  relate: { values: 'recordName', isEditable: true, filter: 'records' },
  send_invites: { isEditable: true },
  tag: { values: 'json', isEditable: true },
  teamset: { values: 'json', isEditable: true, filter: 'records' },
  // A long text on the server, but a single line in the app, which calls the long one "textarea".
  text: { values: 'longText', isEditable: true },
  textarea: { values: 'longText', isEditable: true, filter: 'text' },
  url: { values: 'text', isEditable: true },
  username: { values: 'text', isEditable: true, filter: 'users' },
  varchar: { values: 'text', isEditable: true },
} satisfies Record<string, FieldType>;

export type FieldTypeName = keyof typeof TYPES;

const KNOWN = new Map<string, FieldType>(Object.entries(TYPES));

const hasValues =
  (...values: ValueType[]) =>
  (type = '') => {
    const own = KNOWN.get(type)?.values;
    return own !== undefined && values.includes(own);
  };

export const isEditableType = (type: string) => KNOWN.get(type)?.isEditable ?? false;

export const getFilterControl = (type: string) => KNOWN.get(type)?.filter;

/** Whether users write any text in fields of this type. */
export const isTextType = hasValues('text', 'longText');
export const isLongTextType = hasValues('longText');
export const isRecordNameType = hasValues('recordName');

/** Whether fields of this type contain a number. It can be written as text. */
export const isNumberType = hasValues('integer', 'real', 'amount');
export const isWholeNumberType = hasValues('integer');
export const isAmountType = hasValues('amount');

export const isFlagType = hasValues('flag');

/** Whether fields of this type contain a day, with or without a time. */
export const isDateType = hasValues('date', 'moment');
export const isMomentType = hasValues('moment');

/** Whether fields of this type contain a file. */
export const isFileType = hasValues('file');

/** Whether fields of this type contain a list or an object. */
export const isJsonType = hasValues('json');
