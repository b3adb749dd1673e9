import { app } from '../../framework/app';

/** The modules included in a search of all records. */
export function getSearchEnabledModules(): string[] {
  const modules = Object.entries(app.metadata.getModules());
  return modules.filter(([, { globalSearchEnabled }]) => globalSearchEnabled).map(([name]) => name);
}
