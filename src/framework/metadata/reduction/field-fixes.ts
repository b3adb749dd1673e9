import { membersOf } from '../../utils/members';
import type { FieldDefinition, FieldDefinitions } from '../metadata-types';
import { deleteMembers } from './reduction';

interface FieldFix {
  field: string;
  /** The modules to fix; all if missing. */
  modules?: string[];
  fix(field: FieldDefinition, fields: FieldDefinitions): void;
}

/** Fields that the app shows differently from the server's description. */
const FIELD_FIXES: FieldFix[] = [
  { field: 'team_name', fix: showTeams },
  { field: 'email', fix: (email, { email1 }) => requireLike(email, email1) },
  { field: 'attachment_list', fix: takeSeveralFiles },
  { field: 'name', modules: ['Documents'], fix: (name) => setType(name, 'name') },
  { field: 'date_start', modules: ['Meetings'], fix: dropDateComparison },
  {
    field: 'opportunity_name',
    modules: ['RevenueLineItems', 'Products'],
    fix: (name, { opportunity_id }) => requireLike(name, opportunity_id),
  },
  { field: 'active_rev', modules: ['KBContents'], fix: (flag) => setType(flag, 'bool') },
  { field: 'is_external', modules: ['KBContents'], fix: (flag) => setType(flag, 'bool') },
];

export function fixFields(fields: FieldDefinitions, module: string): void {
  for (const { field: name, modules, fix } of FIELD_FIXES) {
    const field = fields[name];
    if (field && (!modules || modules.includes(module))) fix(field, fields);
  }
}

function setType(field: FieldDefinition, type: string): void {
  field.type = type;
}

function showTeams(field: FieldDefinition): void {
  field.type = 'teamset';
  delete field.len;
}

function takeSeveralFiles(field: FieldDefinition): void {
  if (field.type === 'file') field.type = 'multi-attachments';
}

/** The screen shows this field instead of the hidden one, so it's required if the hidden one is. */
function requireLike(field: FieldDefinition, hidden?: FieldDefinition): void {
  if (hidden?.required) field.required = true;
}

/** A meeting's end always follows its start, so the two don't have to be compared. */
function dropDateComparison(field: FieldDefinition): void {
  deleteMembers(membersOf(field.validation), ['compareto']);
}
