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

/** Whether fields of this type contain a file. */
export function isFileType(type?: string): boolean {
  return type === 'file' || type === 'image';
}
