import { union } from 'lodash-es';
import { app } from '../framework/app';

/** The modules that users can see and that the device may store. Modules that others refer to come first. */
export function getOfflineModules(): string[] {
  const { staticModules } = app.config.offline;
  const visible = app.metadata.getModuleNames({ filter: 'visible' });
  return union(staticModules, visible).filter(
    (module) =>
      app.metadata.getModule(module) &&
      app.acl.hasAccess('access', module) &&
      app.offline?.isModuleOfflineEnabled(module),
  );
}
