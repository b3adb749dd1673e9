import { app } from '../../framework/app';
import type { Field } from '../../framework/components/field';

/** Returns the link to a related record's screen, or null if the user can't open it. */
export function buildRecordLink(module: string, id: unknown, contextModule = ''): string | null {
  // Link users to the employee directory, which everyone may open.
  const target = module === 'Users' && contextModule !== 'Users' ? 'Employees' : module;
  const canOpen =
    module &&
    id &&
    !app.config.modules.readonlyModules.includes(target) &&
    app.acl.hasAccess('view', module) &&
    app.navigation.manager.canLoadModuleScreen({ module: target });
  return canOpen ? `#${app.router.buildRoute(target, String(id))}` : null;
}

/** Redraws a field when it points to another record with the same name, because the link changes. */
export function followRecordId(field: Field, idName = ''): void {
  const { model, name } = field;
  if (!model) return;
  field.listenTo(model, `change:${idName}`, () => {
    if (!model.hasChanged(name)) field.redraw();
  });
}
