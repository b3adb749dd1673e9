import type { Plugin } from 'vite';
import { nameTemplates } from '../src/ui/template-names.ts';
import { precompileTemplate } from './precompile-template.ts';

/** Compiles the templates (`*.hbs`) while building, so that the app ships the small template runtime only. */
export function templates(): Plugin {
  return {
    name: 'templates',
    transform: {
      filter: { id: /\.hbs$/ },
      handler(source) {
        return `
          import Handlebars from 'handlebars/runtime';
          export default Handlebars.template(${precompileTemplate(source)});`;
      },
    },
    // An app in which one template hides another is not built.
    generateBundle() {
      const paths = [...this.getModuleIds()].filter((id) => id.endsWith('.hbs'));
      nameTemplates(paths.map((path) => [path, path]));
    },
  };
}
