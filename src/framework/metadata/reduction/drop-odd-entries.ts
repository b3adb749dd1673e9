import { isObject, mapValues, pickBy } from 'lodash-es';
import { app } from '../../app';
import { membersOf } from '../../utils/members';
import type { Metadata } from '../metadata-types';

/** The structure that a part of the metadata must have for the app to read it. By default, it must be an object. */
interface Shape {
  /** Servers send a list with gaps as an object. */
  isList?: boolean;
  text?: 'only' | 'also';
  /** The structure of each entry in a list or table. */
  entries?: Shape;
  members?: Record<string, Shape>;
  /** A required member. Without it the part is useless. */
  needs?: string;
}

const anyObject: Shape = {};
const objects: Shape = { entries: anyObject };
const text: Shape = { text: 'only' };

const panelFields: Shape = { isList: true };
panelFields.entries = { text: 'also', members: { name: text, type: text, fields: panelFields } };

const panels: Shape = { isList: true, entries: { members: { fields: panelFields }, needs: 'fields' } };
const views: Shape = { entries: { members: { meta: { members: { panels } } } } };
const layouts: Shape = {
  entries: { members: { meta: { members: { components: objects, modules: objects } } } },
};

const module: Shape = {
  members: {
    fields: { entries: { members: { name: text, type: text } } },
    views,
    layouts,
    // Nested by view, field and value.
    dropdownViews: { entries: { entries: views } },
    filters: { entries: { members: { meta: { members: { filters: objects } } } } },
    config: { members: { worksheet_columns: objects, footer_rows: objects } },
  },
};

const METADATA: Shape = {
  members: {
    modules: { entries: module },
    modules_info: objects,
    relationships: objects,
    currencies: objects,
    views,
    layouts,
    filters: { members: { operators: { members: { meta: objects } } } },
    app_strings: anyObject,
    app_list_strings: objects,
    mod_strings: objects,
    _override_values: { isList: true, entries: text },
  },
};

/** Removes the entries that the app can't read, so that one invalid entry doesn't affect the rest. */
export function dropOddEntries(metadata: Metadata): void {
  tidy(metadata, METADATA, 'metadata');
}

/** Removes invalid entries from a part of the metadata, in place. Returns nothing if the app can't read the part. */
function tidy(part: unknown, shape: Shape, path: string): unknown {
  const { isList, entries, members, needs } = shape;
  if (typeof part === 'string' && shape.text) return part;
  if (!isObject(part) || shape.text === 'only') return undefined;
  const table = membersOf(part);
  const inside = entries ? mapValues(table, () => entries) : pickBy(members, (_shape, name) => name in table);
  for (const [name, shapeInside] of Object.entries(inside)) {
    const tidied = tidy(table[name], shapeInside, `${path}.${name}`);
    if (tidied !== undefined) {
      table[name] = tidied;
      continue;
    }
    delete table[name];
    // Servers add a hash to their tables.
    if (name !== '_hash') app.logger.warn(`Left out ${path}.${name}, which the app can't read`);
  }
  if (needs && !table[needs]) return undefined;
  return isList || Array.isArray(part) ? Object.values(table) : part;
}
