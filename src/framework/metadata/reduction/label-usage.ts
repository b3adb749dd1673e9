import { isObject } from 'lodash-es';

/** The labels and option lists that the metadata uses. All others are dropped. */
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

  /**
   * Marks the texts that a formula shows: `translateLabel('KEY', 'Module')`, `getDropdownValue('LIST', ...)` and
   * similar calls.
   */
  markFormula(formula: unknown): void {
    if (typeof formula !== 'string') return;
    for (const [, , key = '', , module] of formula.matchAll(TRANSLATED_LABEL)) {
      if (module) this.markModuleLabel(module, key);
      else this.app.add(key);
    }
    for (const [, , list] of formula.matchAll(DROPDOWN_LIST)) this.markList(list);
    if (formula.includes('forecastSalesStages(')) this.markList('sales_stage_dom');
  }

  /** Marks the texts that a field rule shows. Its parameters are formulas, or just the name of a list. */
  markRule(rule: unknown): void {
    if (isObject(rule)) for (const part of Object.values(rule)) this.markRule(part);
    this.markFormula(rule);
    const [, , text] = typeof rule === 'string' ? (WHOLE_TEXT.exec(rule) ?? []) : [];
    this.markList(text);
  }
}

const TRANSLATED_LABEL = /\btranslate(?:Label)?\(\s*(["'])(.*?)\1\s*,\s*(["'])(.*?)\3/g;
const DROPDOWN_LIST = /\bget(?:DD|DDValue|TransDD|Dropdown(?:Value|KeySet|ValueSet))\(\s*(["'])(.*?)\1/g;
const WHOLE_TEXT = /^\s*(["'])(\w+)\1\s*$/;
