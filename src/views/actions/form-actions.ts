import { app } from '../../framework/app';
import type { AreaModule } from '../../ui/areas/area';

/** Makes a handler from one of those that come with the forms. */
export function withForms<Args extends unknown[]>(
  choose: (forms: AreaModule<'forms'>) => (...args: Args) => unknown,
): (...args: Args) => Promise<void> {
  return async (...args) => {
    const forms = await app.areas.loadForUser('forms');
    if (forms) await choose(forms)(...args);
  };
}
