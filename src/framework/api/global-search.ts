import { isArray, isString } from 'lodash-es';
import { app } from '../app';
import { formatNameModel } from '../utils/names';
import type { QueryParams } from './record-requests';

/** A field with parts, such as e-mail addresses, has one list per part. */
type FoundText = Highlight['text'] | Record<string, string[]>;

interface FoundRecord {
  _module: string;
  name?: string;
  _highlights?: Record<string, FoundText>;
  [field: string]: unknown;
}

/** The matches of a search in one field, with the field's label. */
export interface Highlight {
  module: string;
  text: string | string[];
  label: string;
}

/** Splits the parameters of a search screen into the query and the body of a global search request. */
export function toSearchRequest({ tagFilters, ...params }: QueryParams): {
  query: QueryParams;
  body: object;
} {
  const body = {
    agg_filters: {
      favorite_link: !!params.favorites,
      modified_user_id: !!params.modified_by_me,
      assigned_user_id: !!params.my_items,
      created_by: !!params.created_by_me,
      modules: params.available_modules ?? [],
    },
    tag_filters: tagFilters ?? [],
  };
  return { query: { xmod_aggs: true, ...params }, body };
}

/** Adds a name to every found record, and converts its highlights into the form that lists show. */
export function prepareSearchAnswer({ records = [], ...rest }: { records?: FoundRecord[] } = {}): object {
  return { ...rest, records: records.map(prepareRecord) };
}

function prepareRecord(record: FoundRecord): FoundRecord {
  const module = record._module;
  if (!app.metadata.getModule(module)) return record;
  const { _highlights = {}, ...found } = record;
  const fields = app.metadata.getField({ module });
  const highlighted: Record<string, Highlight> = {};
  for (const [name, value] of Object.entries(_highlights)) {
    const label = fields[name]?.label ?? fields[name]?.vname;
    if (label) highlighted[name] = { module, text: joinParts(value), label };
  }
  if (fields.name && !found.name) found.name = formatNameModel(module, record);
  return { ...found, _search: { highlighted } };
}

function joinParts(value: FoundText): Highlight['text'] {
  return isString(value) || isArray(value) ? value : Object.values(value).flat();
}
