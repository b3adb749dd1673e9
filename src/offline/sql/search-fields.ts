/*
 * Works out which fields of a module a text search on the device compares. Fields that refer to
 * users are dropped first; then a rule picked from the module's name and the server's settings
 * selects among the rest.
 */
import { isDateType, isJsonType } from '../../framework/metadata/field-types';
import type { FieldDefinition, ServerInfo } from '../../framework/metadata/metadata-types';
import { membersOf } from '../../framework/utils/members';
import type { ModuleTable } from './module-table';

const NEVER_SEARCHED = ['assigned_user_id', 'modified_user_id', 'created_by'];
const PEOPLE = ['Users', 'Employees'];

/** The fields that a search looks in. */
export function getOfflineModuleSearchFields(table: ModuleTable, server: ServerInfo = {}): FieldDefinition[] {
  const fields = table.fields.filter(({ name }) => !NEVER_SEARCHED.includes(name));
  const isChosen = chooseBy(table, server);
  const chosen = fields.filter((field) => isChosen(field) || isWholeName(field));
  // With nothing chosen, the search falls back to `name`. The list stays empty if the module has
  // no such field.
  const searched = chosen.length ? chosen : fields.filter(({ name }) => name === 'name');
  // One chosen field of type `email` brings in `email1`, which is taken out of the other fields so
  // that it comes once, at the end.
  const mainAddress = searched.some(({ type }) => type === 'email') ? table.field('email1') : undefined;
  const plain = searched.filter(({ name, type }) => name !== mainAddress?.name && isSearchable(type));
  return mainAddress ? [...plain, mainAddress] : plain;
}

const isSearchable = (type?: string) => type !== 'id' && !isDateType(type) && !isJsonType(type);

/** Servers search the parts of a person's name word by word. The device needs the whole name to find "Ann Lee". */
function isWholeName({ name, type }: FieldDefinition): boolean {
  return name === 'name' && type === 'fullname';
}

function chooseBy(
  { name, definition }: ModuleTable,
  server: ServerInfo,
): (field: FieldDefinition) => boolean {
  if (PEOPLE.includes(name)) return ({ type }) => type === 'name';
  // Servers have two names for this.
  const hasFullTextSearch = (server.fts?.enabled || server.ftsEnabled) && definition.ftsEnabled;
  if (!hasFullTextSearch) return ({ unified_search }) => Boolean(unified_search);
  return ({ full_text_search, unified_search }) => {
    if (!full_text_search) return false;
    // The default applies only if `searchable` is undefined: an explicit false keeps a field out
    // even if `unified_search` is set.
    const { searchable = unified_search } = membersOf(full_text_search);
    return Boolean(searchable);
  };
}
