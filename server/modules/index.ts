import type { ModuleDefinition } from '../module-definition.ts';
import { accounts } from './accounts.ts';
import { contacts } from './contacts.ts';

export { relationships } from './relationships.ts';

/** The modules of the sample server, in the order of the main menu. */
export const modules: ModuleDefinition[] = [accounts, contacts];
