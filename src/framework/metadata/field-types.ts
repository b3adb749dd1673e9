/** Type that the server gives a field to the type that the app shows it with. */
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
