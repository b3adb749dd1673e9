import { canCreateRelated } from '../../framework/access/record-abilities';
import type { BulkAnswer } from '../../framework/api/bulk-queue';
import { app } from '../../framework/app';
import type { Subpanel } from '../../framework/metadata/metadata-types';
import { membersOf } from '../../framework/utils/members';

/** A group of related records. */
export interface RelatedEntry extends Subpanel {
  /** Set if the app added the entry. It opens this address. */
  custom?: boolean;
  url?: string;
  /** The number of records. "10+" means that there are more, "!" that the number couldn't be loaded. */
  recordsCount?: number | string;
  showCount?: boolean;
  isEmpty?: boolean;
}

/** The related records of a module that the user may see. */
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

/** The records nearby. */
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

/** Sorts the entries by the given links. All others follow in their existing order. */
export function sortByLinks(entries: RelatedEntry[], links: string[] = []): RelatedEntry[] {
  const others = [...entries];
  const named = links.flatMap((link) => {
    const index = others.findIndex(({ context }) => context.link === link);
    return index < 0 ? [] : others.splice(index, 1);
  });
  return [...named, ...others];
}

/** Reads the number of records from a response that contains at most the given number. */
export function readCount(
  { status, contents }: BulkAnswer,
  limit: number,
): Pick<RelatedEntry, 'recordsCount' | 'isEmpty'> {
  if (status !== 200) return { recordsCount: '!', isEmpty: false };
  const { records, next_offset } = membersOf(contents);
  if (!Array.isArray(records)) return { recordsCount: undefined, isEmpty: false };
  return {
    recordsCount: (next_offset ?? -1) === -1 ? records.length : `${limit}+`,
    isEmpty: !records.length,
  };
}
