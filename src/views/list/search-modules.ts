import { app } from '../../framework/app';

/** The modules that a search through all records covers. */
export function getSearchEnabledModules(): string[] {
  const modules = Object.entries(app.metadata.getModules());
  return modules.filter(([, { globalSearchEnabled }]) => globalSearchEnabled).map(([name]) => name);
}
