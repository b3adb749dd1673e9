import { isObject, mapValues } from 'lodash-es';
import { app } from '../app';
import { isNumberType } from '../metadata/field-types';
import { lookUp } from '../metadata/look-up';
import type { FieldDefinitions } from '../metadata/metadata-types';
import { readFlag } from '../utils/is-on';
import { membersOf } from '../utils/members';

/** Flags that no module defines: those of all records, of addresses and teams, and of the signed-in user. */
const FLAG =
  /^(deleted|following|my_favorite|primary(_address)?|opt_out|(invalid|cookie|has|is)_\w+|selected|\w+_show_preferred)$/;
const ID = /(_i|I)d$|^created_by$/;
const LIST = /^(records|module_list)$/;
/** The types of fields that have a list as value. */
const LIST_TYPE = /^(email|multienum|tag|teamset)$/;
const COUNT = /^(next_offset|total)$/;
/** What a filter finds, and its form. Their values are those that somebody has entered. */
const FILTER = /^filter_(definition|template)$/;
/** A whole number or a flag that is written as text. Only then the name matters, which keeps long lists fast. */
const WRITTEN = /^(-?\d+|true|false)$/;

/**
 * Some servers write a flag as "0", an id as a number, an offset as text, a list with gaps as an object, or null for an empty
 * list or a missing record. Changes them in place to what the rest of the app relies on. The definitions of a record's
 * fields decide what is a flag or an id.
 */
export function tidyAnswer(answer: unknown): void {
  const part = membersOf(answer);
  const fields = part._module ? app.metadata.getModule(String(part._module), 'fields') : undefined;
  for (const name of Object.keys(part)) {
    if (FILTER.test(name)) continue;
    const value = part[name];
    if (isObject(value)) {
      if (isListWithGaps(value) && isList(name, fields)) part[name] = Object.values(value);
      if (name === 'records' && Array.isArray(part[name])) part[name] = part[name].filter(isObject);
      // A field with several links has an offset for each.
      if (name === 'next_offset') part[name] = mapValues(value, Number);
      else tidyAnswer(part[name]);
    } else if (value === null) {
      if (LIST.test(name) && !lookUp(fields, name)) part[name] = [];
    } else if (typeof value === 'number') {
      // No record has the id 0: it stands for none.
      if (isId(name, fields)) part[name] = String(value || '');
    } else if (typeof value === 'string' && WRITTEN.test(value)) {
      part[name] = readText(name, value, fields);
    }
  }
}

function isListWithGaps(value: object): boolean {
  return !Array.isArray(value) && Object.keys(value).every((key) => /^\d+$/.test(key));
}

/** Other objects than records can have members with the names of fields, such as the rights on them. */
function isList(name: string, fields?: FieldDefinitions): boolean {
  const type = lookUp(fields, name)?.type;
  return type ? LIST_TYPE.test(type) : LIST.test(name);
}

function isId(name: string, fields?: FieldDefinitions): boolean {
  const type = lookUp(fields, name)?.type;
  return name === 'id' || type === 'id' || (ID.test(name) && !isNumberType(type));
}

function readText(name: string, text: string, fields?: FieldDefinitions): unknown {
  const field = lookUp(fields, name);
  if (field ? field.type === 'bool' : FLAG.test(name)) return readFlag(text);
  return !field && COUNT.test(name) ? Number(text) : text;
}
