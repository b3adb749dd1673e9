import type { Template, TemplateRegistry } from '../framework/components/template-registry';

/** Every template of the app by its path. */
const inventory = import.meta.glob<Template>('../{dashlets,fields,login,ui,ui-elements,views}/**/*.hbs', {
  eager: true,
  import: 'default',
});

/**
 * The name under which a template is found: that of its file. A field's template, "fields/url/about", is called
 * "f.url.about"; one for a module, "modules/detail-TxLog", is called "detail.TxLog".
 */
export function adjustTemplateName(path: string): string {
  const [file = '', folder, family] = path.split('/').reverse();
  const name = file.replace('.hbs', '');
  if (family === 'fields') return `f.${folder}.${name}`;
  return folder === 'modules' ? name.replace('-', '.') : name;
}

/** Enters every template of the app under its name. */
export function registerTemplates(registry: TemplateRegistry, templates = inventory): void {
  for (const [path, template] of Object.entries(templates)) {
    const name = adjustTemplateName(path);
    if (registry.has(name)) throw new Error(`More than one template is called "${name}": ${path}`);
    registry.add(name, template);
  }
}
