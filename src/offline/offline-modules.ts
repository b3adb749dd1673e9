import { union } from 'lodash-es';
import { app } from '../framework/app';

/** The modules that forms use for choices and default values. */
export function getReferenceModules(): string[] {
  const { staticModules, bulkLoad } = app.config.offline;
  return union(staticModules, bulkLoad.initial.modules);
}

/** The modules that users can see and that the device may store. Modules that others refer to come first. */
export function getOfflineModules(): string[] {
  const visible = app.metadata.getModuleNames({ filter: 'visible' });
  return union(getReferenceModules(), visible).filter(
    (module) =>
      app.metadata.getModule(module) &&
      app.acl.hasAccess('access', module) &&
      app.offline?.isModuleOfflineEnabled(module),
  );
}
