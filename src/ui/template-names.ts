/**
 * Returns the name of a template, based on its file name. A field's template, "fields/url/about", is called
 * "f.url.about"; a module's template, "modules/detail-TxLog", is called "detail.TxLog".
 */
export function adjustTemplateName(path: string): string {
  const [file = '', folder, family] = path.split('/').reverse();
  const name = file.replace('.hbs', '');
  if (family === 'fields') return `f.${folder}.${name}`;
  return folder === 'modules' ? name.replace('-', '.') : name;
}

/** Gives each template its name. Throws when two have the same name. */
export function nameTemplates<Entry>(byPath: Iterable<[path: string, entry: Entry]>): Map<string, Entry> {
  const byName = new Map<string, Entry>();
  for (const [path, entry] of byPath) {
    const name = adjustTemplateName(path);
    if (byName.has(name)) throw new Error(`More than one template is called "${name}": ${path}`);
    byName.set(name, entry);
  }
  return byName;
}
