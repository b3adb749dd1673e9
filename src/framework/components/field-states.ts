import { isEqual } from 'lodash-es';
import type { Bean } from '../records/bean';

/**
 * The current state of a field according to the server's rules. For missing members, the field's definition applies.
 */
export interface FieldState {
  isHidden?: boolean;
  /** The value can be read but not changed. */
  isLocked?: boolean;
  isRequired?: boolean;
  /** The remaining options, in their order. */
  options?: [key: string, text: string][];
}

/** What the rules have set for a field. Each kind of rule sets its own member, so none overwrites another's result. */
export interface FieldNotes extends Omit<FieldState, 'isHidden'> {
  isVisible?: boolean;
  /** The value is a total of records that the user enters with this one. The server calculates it when it gets them. */
  isTotal?: boolean;
}

const NO_RULES: FieldState = {};

/** The states of a view's fields, per record. All code that renders or validates a field reads them here. */
export class FieldStates {
  /** Called before the state of a record's field is returned. */
  onRead?: (record: Bean) => void;
  readonly #records = new WeakMap<Bean, Map<string, { notes: FieldNotes; state: FieldState }>>();

  get(record: Bean, name: string): FieldState {
    this.onRead?.(record);
    return this.#records.get(record)?.get(name)?.state ?? NO_RULES;
  }

  /** Gives the copy of a record the current states of the original. */
  copy(record: Bean, copy: Bean): void {
    this.#records.set(copy, new Map(this.#records.get(record)));
  }

  /** Stores what a rule says about a field. Returns whether the field's state has changed. */
  note(record: Bean, name: string, news: FieldNotes): boolean {
    const fields = this.#records.get(record) ?? new Map();
    const former = fields.get(name);
    const notes: FieldNotes = { ...former?.notes, ...news };
    const state = toState(notes);
    this.#records.set(record, fields.set(name, { notes, state }));
    return !isEqual(state, former?.state ?? toState({}));
  }
}

function toState({ isVisible = true, isLocked, isTotal, isRequired, options }: FieldNotes): FieldState {
  // Without any options left, the user can't choose, so the field is hidden.
  return {
    isHidden: !isVisible || options?.length === 0,
    isLocked: Boolean(isLocked || isTotal),
    isRequired,
    options,
  };
}

/** Applies the rules to a field. The user can't fill in hidden or locked fields, so only others can be required. */
export function followRules<Field extends { required?: boolean; staysRequired?: boolean }>(
  field: Field,
  { isHidden, isLocked, isRequired = field.required }: FieldState,
): Field[] {
  return isHidden ? [] : [{ ...field, required: !isLocked && (field.staysRequired || isRequired) }];
}
