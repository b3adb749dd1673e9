import type { LinkNames } from '../metadata/metadata-types';

/** The names of a collection-type field's links. These are given as one name, or as a list of names and objects. */
export function getLinkNames(links: LinkNames | undefined): string[] {
  const members = typeof links === 'string' ? [links] : (links ?? []);
  return members.map((member) => (typeof member === 'string' ? member : member?.name)).filter(Boolean);
}
