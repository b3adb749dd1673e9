/*
 * Shows a list of e-mail addresses, lets the user edit it on a form, and starts a mail from a
 * shown address. The model holds the list: each edit reads it again, changes it through the
 * helpers from addresses, and stores the result. A row in the page is tied to its entry by the
 * email-id attribute, which holds a position in that list or NEW_ROW. Typed changes go through
 * #readRow and actions from the sheet through #change; both end in #save, which also keeps email1
 * in step.
 */
import $ from 'jquery';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { ValidationErrors } from '../../framework/records/bean-validation';
import { getMainAddress } from '../../framework/records/main-address';
import type { Attributes, SetOptions } from '../../framework/records/model';
import { getCurrentField } from '../base/current-field';
import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';
import {
  addAddress,
  changeEntry,
  describeAddress,
  type EmailEntry,
  makePrimary,
  readAddresses,
  removeEntry,
} from './addresses';

/**
 * Declaration merging adds the key to the shared interface. It affects types only and registers
 * nothing at run time.
 */
declare module '../../ui/component-registry' {
  interface FieldTypes {
    email: typeof EmailField;
  }
}

/** The position of the row for a new address. */
const NEW_ROW = -1;

/** The e-mail addresses of a person or company. */
export class EmailField extends TarvoField {
  /**
   * The first entry stands for the whole list. An empty list passes an empty object, so
   * describeAddress never gets undefined.
   */
  static override listText?: ListText = (value) => describeAddress(readAddresses(value)[0] ?? {});
  override direction = 'ltr' as const;
  /** The user is adding another address. */
  isAdding = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .actions-btn': this.showActions,
      'click .field--email__add': this.openNewRow,
      'click .field-detail__value a': this.writeMail,
      ...own,
    });
  }

  /** Returns the rows of the inputs on a form, and the addresses elsewhere. */
  override format(value: unknown): unknown {
    const entries = readAddresses(value);
    // Entries with an empty address are left out here, but a form keeps them as rows.
    if (!this.isInput) return getUsable(entries);
    const rows: object[] = entries.map((entry, index) => ({ ...entry, index }));
    // Two stored addresses give the rows 0 and 1, and while the user is adding one, a third row
    // with -1. An empty list gets the -1 row too, so that there is an input to type in.
    return this.isAdding || !rows.length ? [...rows, { index: NEW_ROW }] : rows;
  }

  override onAfterRender(): void {
    super.onAfterRender();
    // The form may show an address that the record only has in its list.
    const entries = readAddresses(this.model.get(this.name));
    // Fills email1 only while it is empty, so rendering doesn't replace a value that the record
    // already has.
    if (this.isInput && entries[0]?.primary_address && !this.model.get('email1')) this.#setPrimary(entries);
  }

  /** Doesn't redraw a row, because the user may be moving on to the next one. */
  override onFieldChange({ currentTarget }: JQuery.TriggeredEvent): void {
    const entries = this.#readRow(currentTarget);
    if (!entries) return;
    // The row isn't redrawn, so it must get its real position here. With two stored addresses the
    // third one becomes row 2; if the row kept -1, correcting the text would add another address.
    // This relies on addAddress putting the new entry last.
    if (getRowIndex(currentTarget) === NEW_ROW) {
      this.isAdding = false;
      getRow(currentTarget).attr('email-id', entries.length - 1);
    }
    this.#save(entries, { disableRenderForContext: this.view });
  }

  override readInput(input: Element): Attributes {
    const entries = this.#readRow(input);
    return entries ? { [this.name]: entries, ...this.#getPrimary(entries) } : {};
  }

  /** All addresses with the one in this row. A new row without an address adds none. */
  #readRow(input: Element): EmailEntry[] | undefined {
    const entries = readAddresses(this.model.get(this.name));
    const email_address = String(this.unformat($(input).val()));
    const index = getRowIndex(input);
    // An existing row that the user has emptied still goes to changeEntry, with an empty text.
    // Only an empty new row gives undefined, which makes onFieldChange stop before it saves.
    if (index !== NEW_ROW) return changeEntry(entries, index, { email_address });
    return email_address ? addAddress(entries, email_address) : undefined;
  }

  /**
   * The flag must be set before rendering, because format adds the -1 row to a filled list only
   * then, and the focus needs that row in the page.
   */
  openNewRow(): void {
    this.isAdding = true;
    this.render();
    this.$(`[email-id="${NEW_ROW}"] input`).trigger('focus');
  }

  /** Asks the user what to do with an address. */
  showActions({ currentTarget }: JQuery.TriggeredEvent): void {
    const entries = readAddresses(this.model.get(this.name));
    const index = getRowIndex(currentTarget);
    const entry = entries[index];
    // The row for a new address has the index -1, which matches no entry, so it opens no sheet.
    if (!entry) return;
    const actions = getActions(entry);
    const $button = $(currentTarget).addClass('active');
    app.dialogs.showActionSheet(
      actions.map(({ label }) => app.lang.get(label)),
      {
        title: entry.email_address,
        destructiveIndex: actions.findIndex(({ label }) => label === 'LBL_REMOVE'),
        // The sheet reports a position in the same actions array that gave the labels. The field
        // is looked up again because it may have been replaced while the sheet was open.
        onSelectCb: (choice) => {
          const field = getCurrentField(this);
          if (field) field.#change(entry, actions[choice]?.change);
        },
        onCancelCb: () => $button.removeClass('active'),
      },
    );
  }

  /** Other addresses may have arrived while the user was choosing. */
  #change({ email_address }: EmailEntry, change?: Change): void {
    // Finds the entry by its address, not by its old position. If another address was put in front
    // meanwhile, the entry moves from 1 to 2 and is still the one changed. If it is gone, nothing
    // is saved.
    const entries = readAddresses(this.model.get(this.name));
    const index = entries.findIndex((entry) => entry.email_address === email_address);
    if (change && index >= 0) this.#save(change(entries, index));
  }

  #save(entries: EmailEntry[], options?: SetOptions): void {
    // email1 comes first and silently, so that listeners to the change of the list already read
    // the matching primary address.
    this.#setPrimary(entries);
    this.model.set(this.name, entries, options);
  }

  #setPrimary(entries: EmailEntry[]): void {
    this.model.set(this.#getPrimary(entries), { silent: true });
  }

  /** Some records also store the primary address in its own field. */
  #getPrimary(entries: EmailEntry[]): Attributes {
    return this.model.getFieldDefinition('email1') ? { email1: getMainAddress(entries) } : {};
  }

  writeMail(event: JQuery.TriggeredEvent): void {
    event.preventDefault();
    const emailIndex = Number($(event.currentTarget).data('index'));
    app.emailParticipants.sendEmailAction(this.model, { emailIndex });
  }

  override handleValidationError(errors?: ValidationErrors[string]): void {
    super.handleValidationError(errors);
    const wrong = Object.values(errors ?? {}).flat();
    for (const input of this.$('.input-email')) {
      // A row is marked if its exact text is among the reported values. The second argument also
      // clears the mark from rows that are no longer wrong.
      getRow(input).toggleClass('error', wrong.includes($(input).val()));
    }
  }

  override removeValidationErrors(): void {
    super.removeValidationErrors();
    this.$('.error').removeClass('error');
  }
}

function getUsable(entries: EmailEntry[]): EmailEntry[] {
  return entries.filter(({ email_address }) => email_address);
}

function getRow(element: Element): JQuery {
  return $(element).closest('[email-id]');
}

function getRowIndex(element: Element): number {
  return Number(getRow(element).attr('email-id'));
}

type Change = (entries: EmailEntry[], index: number) => EmailEntry[];

interface AddressAction {
  label: string;
  change: Change;
}

/** The possible actions for an address. */
function getActions({ primary_address, opt_out, invalid_email }: EmailEntry): AddressAction[] {
  const actions: AddressAction[] = [
    {
      label: opt_out ? 'LBL_EMAIL_ACTION_SET_OPT_IN' : 'LBL_EMAIL_ACTION_SET_OPT_OUT',
      // Writes the opposite of the flag as it was when the sheet opened, so the result fits the
      // label that the user chose.
      change: (entries, index) => changeEntry(entries, index, { opt_out: !opt_out }),
    },
    {
      label: invalid_email ? 'LBL_EMAIL_ACTION_SET_VALID' : 'LBL_EMAIL_ACTION_SET_INVALID',
      change: (entries, index) => changeEntry(entries, index, { invalid_email: !invalid_email }),
    },
    { label: 'LBL_REMOVE', change: removeEntry },
  ];
  // A primary address gets three actions and another one four, which moves the removal from
  // position 2 to 3. That is why showActions finds the destructive action by its label.
  if (primary_address) return actions;
  return [{ label: 'LBL_EMAIL_ACTION_SET_PRIMARY', change: makePrimary }, ...actions];
}
