import { isEmpty } from 'lodash-es';
import { app } from '../../framework/app';
import type {
  FieldDefinition,
  FieldDefinitions,
  FilterOperators,
} from '../../framework/metadata/metadata-types';
import { deepCopy } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';
import { EMPTY_KEY } from '../filters/filter-operators';

/** The operators for each field type. An unselected field has none. */
export function getFieldOperators(module: string): FilterOperators {
  return {
    ...app.metadata.getFilterOperators('Filters'),
    ...app.metadata.getModule(module, 'filters')?.operators?.meta,
    [EMPTY_KEY]: {},
  };
}

/** The fields of a module that can be filtered, as the server offers them to this user. */
export function getFilterableFields(module: string, operators: FilterOperators): FieldDefinitions {
  const groups = Object.values(app.metadata.getModule(module, 'filters') ?? {});
  const entries: Record<string, unknown> = Object.assign({}, ...groups.map((group) => group?.meta?.fields));
  const own = app.metadata.getField({ module });
  const offered = Object.entries(entries)
    .filter(([name, entry]) => own[name] || !isEmpty(entry))
    .map(([name, entry]): FieldDefinition => ({ ...deepCopy(own[name]), ...membersOf(entry), name }))
    .filter(({ name }) => app.acl.hasAccess('detail', module, { field: name }))
    .filter(({ type = '', predefined_filter }) => predefined_filter === true || type in operators);
  // Articles can always be searched by their text, even if the server doesn't offer it.
  if (module === 'KBContents' && own.kbdocument_body) offered.push(deepCopy(own.kbdocument_body));
  return Object.fromEntries(offered.map(({ readonly, ...field }) => [field.name, field]));
}
