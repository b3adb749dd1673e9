import type { Crm } from './crm.ts';
import type { CrmUser } from './users.ts';

/** The records of one module as one user sees them. */
export interface Scope {
  crm: Crm;
  user: CrmUser;
  module: string;
}
