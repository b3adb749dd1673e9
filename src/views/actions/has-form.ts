import { app } from '../../framework/app';

/** Whether records of the module can be written in the app. The common form does for all but e-mails. */
export function hasForm(module: string): boolean {
  const { componentRegistry } = app;
  const form = componentRegistry.getViewClass({ baseType: 'edit', module });
  return module !== 'Emails' || form !== componentRegistry.getViewClass('edit');
}
