import { isEqual } from 'lodash-es';
import {
  ExpressionError,
  ExpressionParser,
  type RelatedFieldRequest,
  toExpression,
  type Value,
} from '../../expressions/index';
import { isEqualLoosely } from '../../expressions/values';
import { app } from '../../framework/app';
import { isNumberType } from '../../framework/metadata/field-types';
import { getUnknownNumber } from '../../framework/records/known-values';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { type FormulaPurpose, RecordFormulas, ValueUnknown } from './record-formulas';
import { toStoredValue } from './stored-value';

const parser = new ExpressionParser();

/** Evaluates the formulas of rules for a record, and stores their results in it. */
export class RuleValues {
  readonly #canAsk: boolean;
  /** What the rules want to know about related records. The server is asked for all of it at once. */
  #questions: RelatedFieldRequest[] = [];
  /** Fields that a rule is writing at the moment. This stops rules that trigger each other. */
  readonly #writing = new Set<string>();

  /** `canAsk` tells whether formulas may ask the server for what the record lacks. */
  constructor(canAsk: boolean) {
    this.#canAsk = canAsk;
  }

  /** Takes the formulas of all rules, with the fields that they are for. */
  prepare(formulas: [formula: string, target: string][]): void {
    this.#questions = formulas.flatMap(([formula, target]) =>
      parser.getRelatedFieldsFromFormula(formula, target),
    );
  }

  evaluate(formula: unknown, record: TarvoBean, target: string, purpose: FormulaPurpose = 'decision'): Value {
    try {
      return parser.evaluate(formula, this.#createFormulas(record, target, purpose)).evaluate();
    } catch (error) {
      if (!(error instanceof ExpressionError)) throw error;
      throw new ExpressionError(`${error.message}; in Condition: ${formula}`);
    }
  }

  /** Sets the field to the result of the formula. */
  calculate(formula: unknown, record: TarvoBean, target: string): void {
    try {
      this.set(record, target, this.evaluate(formula, record, target, 'calculation'));
    } catch (error) {
      if (!(error instanceof ValueUnknown)) throw error;
      this.leaveToServer(formula, record, target);
    }
  }

  /** The server calculates the number with the next save. Until then, only the one from before the changes is known. */
  leaveToServer(formula: unknown, record: TarvoBean, target: string): void {
    const { enforced, type } = record.getFieldDefinition(target) ?? {};
    const sources = parser.getFieldsFromExpression(String(formula));
    // A number that the user may enter stays in a new record, and until a price that isn't a number is corrected.
    const isKept = !enforced && (record.isNew() || sources.some((name) => isMistyped(record, name)));
    if (isKept || !isNumberType(type)) return;
    const isUnchanged = !record.isNew() && sources.every((name) => isStored(record, name));
    const stored = isUnchanged ? record.getSynced(target) : undefined;
    this.#write(record, target, stored ?? getUnknownNumber(record, target));
  }

  /** Stores a result in the format of the field. */
  set(record: TarvoBean, name: string, value: Value): void {
    const field = record.getFieldDefinition(name);
    if (!field || value === undefined) return;
    const formulas = this.#createFormulas(record, name);
    const stored = toStoredValue(value, field, formulas);
    if (isEqual(stored, toStoredValue(formulas.getValue(name).evaluate(), field, formulas))) return;
    this.#write(record, name, stored);
  }

  #write(record: TarvoBean, name: string, value: unknown): void {
    const key = `${record.cid} ${name}`;
    if (this.#writing.has(key)) return;
    this.#writing.add(key);
    try {
      record.set({ [name]: value });
    } finally {
      this.#writing.delete(key);
    }
  }

  #createFormulas(record: TarvoBean, target: string, purpose?: FormulaPurpose): RecordFormulas {
    return new RecordFormulas(record, target, {
      questions: this.#questions,
      canAsk: this.#canAsk,
      purpose,
    });
  }
}

/** Whether a field still has the server's value. An entered number can be a text. */
function isStored(record: TarvoBean, name: string): boolean {
  const { type } = record.getFieldDefinition(name) ?? {};
  const [present, stored] = [record.get(name), record.getSynced(name)].map((value) =>
    toExpression(value, type),
  );
  return type !== 'link' && isEqualLoosely(present?.evaluate(), stored?.evaluate());
}

function isMistyped(record: TarvoBean, name: string): boolean {
  const field = record.getFieldDefinition(name);
  const isWrong = field && app.validation.validators.number?.(field, record.get(name), record) !== undefined;
  return Boolean(isWrong) && app.acl.hasAccessToModel('edit', record, name);
}
