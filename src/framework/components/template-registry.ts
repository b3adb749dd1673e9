import type { RuntimeOptions, TemplateDelegate } from 'handlebars';

declare module '../app' {
  interface Services {
    template: TemplateRegistry;
  }
}

/** A compiled template: makes markup from data. */
export type Template = TemplateDelegate;

/**
 * Applies a template: the one place where that happens. The engine reads only an object's own members by
 * itself; screens and fields are drawn from their getters and methods as well.
 */
export function render(template: Template, data: unknown, options: RuntimeOptions = {}): string {
  return template(data, {
    ...options,
    allowProtoPropertiesByDefault: true,
    allowProtoMethodsByDefault: true,
  });
}

/** The compiled templates by name. A template for one module has the module's name behind its own. */
export class TemplateRegistry {
  /** Renders nothing. */
  readonly empty: Template = () => '';
  #templates = new Map<string, Template>();

  /** Enters a template; an earlier one of that name is replaced. */
  add(name: string, template: Template): void {
    this.#templates.set(name, template);
  }

  has(name: string): boolean {
    return this.#templates.has(name);
  }

  get(name: string): Template | undefined {
    return this.#templates.get(name);
  }

  /** Markup from the template of that name; none when there is no such template. */
  render(name: string, data: unknown, options?: RuntimeOptions): string {
    return render(this.get(name) ?? this.empty, data, options);
  }

  /** The template of a view, the module's own first. */
  getView(name: string, module?: string): Template | undefined {
    return this.get(`${name}.${module}`) ?? this.get(name);
  }

  /** The template of a layout, the module's own first. */
  getLayout(name: string, module?: string): Template | undefined {
    return this.getView(name, module);
  }

  /** The template that shows a field type in a view, else the one for the fallback view. */
  getField(type: string, view: string, module?: string, fallbackView?: string): Template | undefined {
    const template = this.getView(`f.${type}.${view}`, module);
    return template ?? (fallbackView ? this.getView(`f.${type}.${fallbackView}`, module) : undefined);
  }
}
