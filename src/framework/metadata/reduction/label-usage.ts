/** Labels and lists of texts that the metadata was found to use. What nothing uses is dropped. */
export class LabelUsage {
  readonly app = new Set<string>();
  readonly lists = new Set<string>();
  readonly modules = new Map<string, Set<string>>();

  markModuleLabel(module: string, key: unknown): void {
    if (typeof key !== 'string' || !key) return;
    const labels = this.modules.get(module) ?? new Set();
    this.modules.set(module, labels.add(key));
  }

  markList(name: unknown): void {
    if (typeof name === 'string' && name) this.lists.add(name);
  }

  /** Marks what a formula shows: `translateLabel('KEY', 'Module')` and `getDropdownValue('LIST', ...)`. */
  markFormula(formula: unknown): void {
    if (typeof formula !== 'string') return;
    for (const [, , key = '', , module] of formula.matchAll(TRANSLATED_LABEL)) {
      if (module) this.markModuleLabel(module, key);
      else this.app.add(key);
    }
    for (const [, , list] of formula.matchAll(DROPDOWN_LIST)) this.markList(list);
  }
}

const TRANSLATED_LABEL = /translateLabel\(\s*(["'])(.*?)\1\s*,\s*(["'])(.*?)\3/g;
const DROPDOWN_LIST = /getDropdown(?:Value|KeySet|ValueSet)\(\s*(["'])(.*?)\1/g;
