import type { LinkNames } from '../metadata/metadata-types';

/** The links of a collection-type field: one name, or a list of names and objects with a name. */
export function getLinkNames(links: LinkNames | undefined): string[] {
  const members = typeof links === 'string' ? [links] : (links ?? []);
  return members.map((member) => (typeof member === 'string' ? member : member?.name)).filter(Boolean);
}
