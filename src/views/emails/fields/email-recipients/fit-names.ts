/**
 * Joins as many names as fit into a width and adds the number of the remaining ones. Always includes the first name,
 * however long it is.
 */
export function fitNames(
  names: string[],
  width: number,
  measure: (text: string) => number,
  describeRest: (count: number) => string,
): string {
  const all = names.join(', ');
  if (measure(all) <= width) return all;
  const room = width - measure(describeRest(names.length));
  let count = 1;
  while (count < names.length && measure(names.slice(0, count + 1).join(', ')) <= room) count += 1;
  const rest = names.length - count;
  return names.slice(0, count).join(', ') + (rest ? describeRest(rest) : '');
}
