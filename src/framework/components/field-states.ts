import { isEqual } from 'lodash-es';
import type { Bean } from '../records/bean';

/** What the server's rules make of a field at present. What they leave open is as the field's definition has it. */
export interface FieldState {
  isHidden?: boolean;
  /** The value can be read, not changed. */
  isLocked?: boolean;
  isRequired?: boolean;
  /** The choices that are left, in their order. */
  options?: [key: string, text: string][];
}

/** What rules have said of a field, each kind for itself: none takes back what another one has said. */
export interface FieldNotes extends Omit<FieldState, 'isHidden'> {
  isVisible?: boolean;
}

const NO_RULES: FieldState = {};

/** The states of the fields of a view, by record. Whatever draws or checks a field asks here. */
export class FieldStates {
  /** Hears of each record whose fields somebody asks for, before they are told. */
  onRead?: (record: Bean) => void;
  readonly #records = new WeakMap<Bean, Map<string, { notes: FieldNotes; state: FieldState }>>();

  get(record: Bean, name: string): FieldState {
    this.onRead?.(record);
    return this.#records.get(record)?.get(name)?.state ?? NO_RULES;
  }

  /** Has the copy of a record begin where the record is by now. */
  copy(record: Bean, copy: Bean): void {
    this.#records.set(copy, new Map(this.#records.get(record)));
  }

  /** Takes down what a rule says of a field; tells whether it is in another state now. */
  note(record: Bean, name: string, news: FieldNotes): boolean {
    const fields = this.#records.get(record) ?? new Map();
    const former = fields.get(name);
    const notes: FieldNotes = { ...former?.notes, ...news };
    const state = toState(notes);
    this.#records.set(record, fields.set(name, { notes, state }));
    return !isEqual(state, former?.state ?? toState({}));
  }
}

function toState({ isVisible = true, isLocked = false, isRequired, options }: FieldNotes): FieldState {
  // There is nothing to choose from an empty list.
  return { isHidden: !isVisible || options?.length === 0, isLocked, isRequired, options };
}

/** What rules hide or lock can't be filled in. Of everything else they can say that it has to be. */
export function followRules<Field extends { required?: boolean }>(
  field: Field,
  { isHidden, isLocked, isRequired = field.required }: FieldState,
): Field[] {
  return isHidden ? [] : [{ ...field, required: !isLocked && isRequired }];
}
