import type { Bean } from '../../framework/records/bean';
import { listChangedAlong } from '../../framework/records/parts';
import type { Verdict } from './layout-invalidation';
import type { ScreenLayout } from './screen-layout';

/** Records have changed, and screens may still show them as they were. */
export interface Change {
  module: string;
  /** Missing if it isn't known which records of the module have changed, or are new. */
  record?: Pick<Bean, 'id'> & Partial<Pick<Bean, 'attributes' | 'link'>>;
  /**
   * Set if the screens with the record know it already: the user has edited or deleted it, or has marked it, for example as a
   * favorite. Or a change that was waiting on the device was sent, and only what the server works out from it is new.
   */
  kind?: 'edited' | 'marked' | 'sent';
}

/** What a change means for each kind of screen. */
const JUDGES = new Map<unknown, (layout: ScreenLayout, change: Change) => Verdict>([
  ['list', judgeList],
  ['detail', judgeRecord],
  ['dashboard', judgeDashboard],
]);

export function judgeChange(layout: ScreenLayout, change: Change): Verdict {
  return JUDGES.get(layout.options.baseType)?.(layout, change);
}

function judgeList({ module = '', options }: ScreenLayout, { module: changed, kind }: Change): Verdict {
  if (listChangedAlong(changed).includes(module)) return true;
  if (kind === 'sent') return undefined;
  // An edited record stays in its list, even if it no longer fits the filter. Behind a link, it may be new.
  const hasIt = kind === 'edited' && !options.link;
  return module === 'Search' || (module === changed && !hasIt) || undefined;
}

function judgeRecord(
  { module = '', model }: ScreenLayout,
  { module: changed, record, kind }: Change,
): Verdict {
  if (kind === 'marked') return undefined;
  // Processes show records as the server has them.
  if ([...listChangedAlong(changed), 'zulo_Inbox'].includes(module)) return true;
  // It may have more related records than before.
  if (!record) return module === changed || { partialLoad: true };
  if (!model?.id) return undefined;
  if (model.id === record.id) return kind !== 'edited' || { partialLoad: true };
  if (refersTo(model, record)) return true;
  return refersTo(record, model) ? kind !== 'sent' || { partialLoad: true } : undefined;
}

function refersTo({ attributes, link }: NonNullable<Change['record']>, { id }: Pick<Bean, 'id'>): boolean {
  const others = Object.entries(attributes ?? {}).filter(([name]) => name !== 'id');
  return Boolean(id) && [link?.bean.id, ...others.map(([, value]) => value)].includes(id);
}

/** A dashboard shows the record itself, or adds up records like it. */
function judgeDashboard(_layout: ScreenLayout, { module }: Change): Verdict {
  return { partialLoad: true, modules: [module, ...listChangedAlong(module)] };
}
