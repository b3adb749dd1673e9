import Handlebars from 'handlebars';
import type { Plugin } from 'vite';
import { nameTemplates } from '../src/ui/template-names.ts';

/** Compiles the templates (`*.hbs`) while building, so that the app ships the small template runtime only. */
export function templates(): Plugin {
  return {
    name: 'templates',
    transform: {
      filter: { id: /\.hbs$/ },
      handler(source) {
        return `
          import Handlebars from 'handlebars/runtime';
          import { once } from 'lodash-es';
          const template = Handlebars.template(${Handlebars.precompile(source.trim())});
          // The engine would wrap every helper of the app anew each time that the template is applied.
          template._setup = once(template._setup);
          export default template;`;
      },
    },
    // An app in which one template hides another is not built.
    generateBundle() {
      const paths = [...this.getModuleIds()].filter((id) => id.endsWith('.hbs'));
      nameTemplates(paths.map((path) => [path, path]));
    },
  };
}
