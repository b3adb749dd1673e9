import Handlebars from 'handlebars';
import type { Plugin } from 'vite';

/** Compiles the templates (`*.hbs`) while building, so that the app ships the small template runtime only. */
export function templates(): Plugin {
  return {
    name: 'templates',
    transform: {
      filter: { id: /\.hbs$/ },
      handler(source) {
        const compiled = Handlebars.precompile(source.trim());
        return `import Handlebars from 'handlebars/runtime';\nexport default Handlebars.template(${compiled});`;
      },
    },
  };
}
