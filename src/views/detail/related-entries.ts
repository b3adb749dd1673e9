import { canCreateRelated } from '../../framework/access/record-abilities';
import type { BulkAnswer } from '../../framework/api/bulk-queue';
import { app } from '../../framework/app';
import type { Subpanel } from '../../framework/metadata/metadata-types';
import { membersOf } from '../../framework/utils/members';

/** A kind of records that belong to another one. */
export interface RelatedEntry extends Subpanel {
  /** Added by the app; leads to an address of its own. */
  custom?: boolean;
  url?: string;
  /** How many there are: "10+" when that is not all, "!" when they can't be had. */
  recordsCount?: number | string;
  showCount?: boolean;
  isEmpty?: boolean;
}

/** What belongs to the records of a module, as far as the user may see it. */
export function getRelatedEntries(module: string, id: string): RelatedEntry[] {
  const { subpanels = [] } = app.contextMetaManager.getContextMeta('detail', module) ?? {};
  const entries: RelatedEntry[] = hasMaps(module) ? [...subpanels, getMapsEntry(module, id)] : subpanels;
  return entries
    .filter((entry) => app.acl.hasAccess('list', entry.module ?? ''))
    .map((entry) => ({
      ...entry,
      canCreate: entry.canCreate ?? canCreateRelated(entry.module ?? '', module, entry.context.link),
    }));
}

function hasMaps(module: string): boolean {
  const { enabled_modules } = membersOf(app.metadata.getConfig().maps);
  return app.supportedFeatures.maps && Array.isArray(enabled_modules) && enabled_modules.includes(module);
}

/** The records around this one. */
function getMapsEntry(module: string, id: string): RelatedEntry {
  return {
    layout: 'subpanel',
    label: 'LBL_MAP_MAPS',
    context: { link: 'maps' },
    module: 'Maps',
    creatable: true,
    linkable: true,
    unlinkable: true,
    custom: true,
    url: `#${app.router.buildRoute(module, id, 'related-maps')}`,
  };
}

/** The entries in the order of the links; those that aren't among them come last, as they were. */
export function sortByLinks(entries: RelatedEntry[], links: string[] = []): RelatedEntry[] {
  const others = [...entries];
  const named = links.flatMap((link) => {
    const index = others.findIndex(({ context }) => context.link === link);
    return index < 0 ? [] : others.splice(index, 1);
  });
  return [...named, ...others];
}

/** What an answer says of the number of records, of which at most so many were asked for. */
export function readCount(
  { status, contents }: BulkAnswer,
  limit: number,
): Pick<RelatedEntry, 'recordsCount' | 'isEmpty'> {
  if (status !== 200) return { recordsCount: '!', isEmpty: false };
  const { records, next_offset } = membersOf(contents);
  if (!Array.isArray(records)) return { recordsCount: undefined, isEmpty: false };
  return { recordsCount: next_offset === -1 ? records.length : `${limit}+`, isEmpty: !records.length };
}
