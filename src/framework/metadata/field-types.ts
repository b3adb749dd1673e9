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

const WHOLE_NUMBERS = ['int', 'integer', 'long'];
const NUMBERS = [...WHOLE_NUMBERS, 'float', 'double', 'decimal', 'currency', 'discount'];

const TEXTS = ['name', 'fullname', 'varchar', 'text', 'textarea', 'phone', 'url', 'username', 'password'];

/** Whether users write any text in fields of this type. */
export function isTextType(type = ''): boolean {
  return TEXTS.includes(type);
}

/** Whether fields of this type contain a number. It can be written as text. */
export function isNumberType(type = ''): boolean {
  return NUMBERS.includes(type);
}

export function isWholeNumberType(type = ''): boolean {
  return WHOLE_NUMBERS.includes(type);
}

/** Whether fields of this type contain a file. */
export function isFileType(type?: string): boolean {
  return type === 'file' || type === 'image';
}
