import { Field } from '../../framework/components/field';

/** The field that every field type of the app extends; shows plain text itself. */
export class TarvoField extends Field {
  /** Renders the field anew each time a kept screen is shown again. */
  cacheDisabled = false;
  autoFocus = false;
  isEdit = false;
  /** The value was erased to protect somebody's privacy. */
  isErased = false;
  inputHint = '';
  showPlaceholder = false;
  /** What the user was allowed at the last render. */
  hasAccess = false;

  getAccess(): boolean {
    return true;
  }

  /** The inputs inside the field. */
  getInputElement(): JQuery {
    return this.$(this.fieldTag);
  }

  isRequired(): boolean {
    return Boolean(this.def.required);
  }

  setRequired(_isRequired: boolean): void {}
}
