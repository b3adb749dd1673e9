import type { SampleRelationship } from '../module-definition.ts';

export const relationships: SampleRelationship[] = [
  {
    name: 'accounts_contacts',
    lhs_module: 'Accounts',
    lhs_key: 'id',
    rhs_module: 'Contacts',
    rhs_key: 'id',
    relationship_type: 'many-to-many',
  },
];
