import type { RuntimeOptions, TemplateDelegate } from 'handlebars';

declare module '../app' {
  interface Services {
    template: TemplateRegistry;
  }
}

/** A compiled template: renders data to markup. */
export type Template = TemplateDelegate;

interface CompiledTemplate extends Template {
  /**
   * Prepares the helpers for a call. This method is internal to the engine, so another version may not have it. Then
   * every call prepares them, as the engine does by default.
   */
  _setup?(options: RuntimeOptions): void;
}

/**
 * Renders a template. Always use this function: by default the engine only reads an object's own properties, but
 * screens and fields also use getters and methods.
 */
export function render(template: Template, data: unknown, options: RuntimeOptions = {}): string {
  return template(data, {
    ...options,
    allowProtoPropertiesByDefault: true,
    allowProtoMethodsByDefault: true,
  });
}

/**
 * For every call, the engine wraps all helpers again, which takes longer than rendering a small template. Once is
 * enough, because the helpers of a template are registered before its first call. Only calls with their own helpers or
 * partials need it again.
 */
function prepareOnce(template: CompiledTemplate): void {
  const prepare = template._setup;
  if (!prepare) return;
  let isPrepared = false;
  template._setup = (options) => {
    const { partial, helpers, partials, decorators, allowProtoMethodsByDefault } = options;
    const isSpecial = partial || helpers || partials || decorators || !allowProtoMethodsByDefault;
    if (isSpecial || !isPrepared) prepare(options);
    isPrepared = !isSpecial;
  };
}

/** The compiled templates by name. Templates for one module have the module's name as a suffix. */
export class TemplateRegistry {
  /** Renders an empty string. */
  readonly empty: Template = () => '';
  #templates = new Map<string, Template>();
  readonly #fromExtensions = new Set<string>();

  /** Adds a template of an extension. Replaces an earlier one with the same name. */
  add(name: string, template: Template): void {
    this.#fromExtensions.add(name);
    prepareOnce(template);
    this.#templates.set(name, template);
  }

  /** Adds a template of the app, unless an extension has its own. */
  addOwn(name: string, template: Template): void {
    if (this.has(name)) return;
    this.add(name, template);
    this.#fromExtensions.delete(name);
  }

  has(name: string): boolean {
    return this.#templates.has(name);
  }

  get(name: string): Template | undefined {
    return this.#templates.get(name);
  }

  /** Renders the template with this name, or an empty string if it doesn't exist. */
  render(name: string, data: unknown, options?: RuntimeOptions): string {
    return render(this.get(name) ?? this.empty, data, options);
  }

  /** The template of a view. A template for the module takes precedence. */
  getView(name: string, module?: string): Template | undefined {
    return this.get(`${name}.${module}`) ?? this.get(name);
  }

  /** The template of a layout. Layouts and their views often have the same name, so theirs start with "l.". */
  getLayout(name: string, module?: string): Template | undefined {
    return this.getView(`l.${name}`, module);
  }

  /** Whether an extension decides how a field type looks in a view. */
  isFieldReplaced(type: string, view: string, module?: string): boolean {
    const names = [type, 'base']
      .map((each) => `f.${each}.${view}`)
      .flatMap((name) => [`${name}.${module}`, name]);
    return this.#fromExtensions.has(names.find((name) => this.has(name)) ?? '');
  }

  /** The template of a field type in a view, or the one for the fallback view. */
  getField(type: string, view: string, module?: string, fallbackView?: string): Template | undefined {
    const template = this.getView(`f.${type}.${view}`, module);
    return template ?? (fallbackView ? this.getView(`f.${type}.${fallbackView}`, module) : undefined);
  }
}
