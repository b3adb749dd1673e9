import type { Plugin } from 'vite';
import { nameTemplates } from '../src/ui/template-names.ts';
import { precompileTemplate } from './precompile-template.ts';

/** Compiles the templates (`*.hbs`) during the build, so that the app only ships the small template runtime. */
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
    // Fail the build if two templates have the same name.
    generateBundle() {
      const paths = [...this.getModuleIds()].filter((id) => id.endsWith('.hbs'));
      nameTemplates(paths.map((path) => [path, path]));
    },
  };
}
