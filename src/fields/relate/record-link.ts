import { app } from '../../framework/app';
import type { Field } from '../../framework/components/field';

/** The address of a related record's screen; null when the user can't open it. */
export function buildRecordLink(module: string, id: unknown, contextModule = ''): string | null {
  // The directory of colleagues shows users to everybody.
  const target = module === 'Users' && contextModule !== 'Users' ? 'Employees' : module;
  const canOpen =
    module &&
    id &&
    !app.config.modules.readonlyModules.includes(target) &&
    app.acl.hasAccess('view', module) &&
    app.navigation.manager.canLoadModuleScreen({ module: target });
  return canOpen ? `#${app.router.buildRoute(target, String(id))}` : null;
}

/** Draws a field anew when its value is another record of the same name: the link leads elsewhere then. */
export function followRecordId(field: Field, idName = ''): void {
  const { model, name } = field;
  if (!model) return;
  field.listenTo(model, `change:${idName}`, () => {
    if (!model.hasChanged(name)) field.redraw();
  });
}
