import type { Template, TemplateRegistry } from '../framework/components/template-registry';
import { nameTemplates } from './template-names';

/**
 * The templates of the start-up script by path. Other folders of screens are areas, which bring their own templates.
 */
const inventory = import.meta.glob<Template>(
  [
    '../{fields,login,ui,ui-elements}/**/*.hbs',
    '../views/{detail,edit,filters,list,pickers,record}/**/*.hbs',
  ],
  { eager: true, import: 'default' },
);

/** Registers the templates under their names. */
export function registerTemplates(registry: TemplateRegistry): void {
  for (const [name, template] of nameTemplates(Object.entries(inventory))) registry.addOwn(name, template);
}
