import type { Template, TemplateRegistry } from '../framework/components/template-registry';
import { nameTemplates } from './template-names';

/** Every template of the app by its path. */
const inventory = import.meta.glob<Template>('../{dashlets,fields,login,ui,ui-elements,views}/**/*.hbs', {
  eager: true,
  import: 'default',
});

/** Enters every template of the app under its name. */
export function registerTemplates(registry: TemplateRegistry): void {
  for (const [name, template] of nameTemplates(Object.entries(inventory))) registry.add(name, template);
}
