/** Web servers refuse an address of more than 8,000 characters, and the ids need some of them. */
const LONGEST_LIST = 5000;

/** If a company has added hundreds of fields, the request names none. The server then sends all of them. */
export function joinFields(names: string[]): string | undefined {
  const list = names.join(',');
  return encodeURIComponent(list).length > LONGEST_LIST ? undefined : list;
}
