/*
 * Searches many modules at once and lists what a user has viewed. A search turns the request into
 * words, a filter and a choice of modules, collects the hits of each module, ranks them together
 * and presents only the page that was asked for. The list of viewed records reads the user's marks
 * instead, but shares the reading of module names and the presentation by module.
 */
import { may } from '../crm/access.ts';
import { isEmpty, toFlag } from '../crm/field-kinds.ts';
import { presenterOf, requestedFields } from '../crm/record-answer.ts';
import { cutPage, selectRecords } from '../crm/record-list.ts';
import { findHits, type Hit, highlight, searchFieldsOf, wordsOf } from '../crm/search.ts';
import { bodyMembers, isObject } from '../http/api-request.ts';
import type { Query } from '../http/query-string.ts';
import type { Call } from './call.ts';

/** Searches all modules, or those that the client names, for records that contain every word of `q`. */
export function searchEverywhere(call: Call) {
  const { crm, user, request } = call;
  const words = wordsOf(String(request.query.q ?? ''));
  const { filter, modules } = readFacets(call);
  const named = request.query.search_fields;

  const hits = searchedModules(call, modules).flatMap((module) => {
    const scope = { crm, user, module };
    const { fields } = crm.schema.module(module);
    // A module without one of the filtered fields is skipped whole. An empty filter lets every
    // module through.
    if (!Object.keys(filter).every((name) => fields.has(name))) return [];
    const records = selectRecords(scope, crm.records.all(module), { filter: [filter] });
    return findHits(
      scope,
      records,
      words,
      typeof named === 'string' ? named.split(',') : searchFieldsOf(scope),
    );
  });
  // Hits are ranked across modules before the page is cut, since the last module may hold the best
  // hit. Equal ranks put the later change first.
  hits.sort((a, b) => b.rank - a.rank || (a.record.date_modified < b.record.date_modified ? 1 : -1));

  const { items, next_offset } = cutPage(hits, request.query);
  return {
    next_offset,
    total: hits.length,
    records: items.map((hit) => presentHit(hit, words, request.query)),
    xmod_aggs: { modules: { results: countByModule(hits) } },
  };
}

/** The records that the user has viewed recently, newest first. */
export function listRecent({ crm, user, request }: Call) {
  const wanted = namesIn(request.query.module_list);
  // The spread makes a new array, so `reverse` leaves the stored marks alone. Filtering before the
  // cut keeps hidden or deleted records from taking up places on a page.
  const viewed = [...crm.marks.viewed(user.id)].reverse().filter(([record]) => {
    const { _module: module, deleted } = record;
    return !deleted && (!wanted || wanted.includes(module)) && may(user, 'view', module, record);
  });
  const { items, next_offset } = cutPage(viewed, request.query);
  return {
    next_offset,
    records: items.map(([record, date]) => {
      // The list mixes modules, so each record needs its own scope and presenter.
      const scope = { crm, user, module: record._module };
      const present = presenterOf(scope, requestedFields(scope, request.query));
      return { ...present(record), _last_viewed_date: date };
    }),
  };
}

/** The conditions and modules for the filter boxes that the user has ticked. */
function readFacets({ user, request }: Call) {
  const { agg_filters, tag_filters } = bodyMembers(request.body);
  const facets = isObject(agg_filters) ? agg_filters : {};
  const filter: Query = {};
  if (toFlag(facets.favorite_link)) filter.my_favorite = '1';
  for (const name of ['assigned_user_id', 'created_by', 'modified_user_id']) {
    // The facet is only a tick; the id always comes from the signed-in user.
    if (toFlag(facets[name])) filter[name] = user.id;
  }
  if (Array.isArray(tag_filters) && tag_filters.length > 0) filter.tag = { $in: tag_filters.map(String) };
  // `undefined` means no choice was made, so the facets rule out no module. A single name becomes
  // a list of one.
  return { filter, modules: isEmpty(facets.modules) ? undefined : [facets.modules].flat() };
}

/**
 * Modules named in `module_list` are searched even if global search is not enabled for them. The
 * chosen facets can only narrow this, and the right to list a module is needed in both cases.
 */
function searchedModules({ crm, user, request }: Call, chosen: unknown[] | undefined): string[] {
  const named = namesIn(request.query.module_list);
  return [...crm.schema.modules.values()].flatMap(({ name, definition }) => {
    const isWanted = named ? named.includes(name) : definition.settings?.globalSearchEnabled === true;
    return isWanted && (!chosen || chosen.includes(name)) && may(user, 'list', name) ? [name] : [];
  });
}

/**
 * An empty text counts as no list. Split, it would give one empty name, which matches no module.
 */
function namesIn(list: Query[string] | undefined): string[] | undefined {
  return typeof list === 'string' && list !== '' ? list.split(',') : undefined;
}

function presentHit({ scope, record, found }: Hit, words: string[], query: Query) {
  const highlights = Object.entries(found).map(([name, text]) => [name, [highlight(text, words)]]);
  return {
    ...presenterOf(scope, requestedFields(scope, query))(record),
    _highlights: Object.fromEntries(highlights),
  };
}

/**
 * Counts all hits, not just those of the page. Two accounts and a lead give `{ Accounts: 2, Leads:
 * 1 }`, and modules without hits are absent.
 */
function countByModule(hits: Hit[]): Record<string, number> {
  const counts: Record<string, number> = {};
  for (const { scope } of hits) counts[scope.module] = (counts[scope.module] ?? 0) + 1;
  return counts;
}
