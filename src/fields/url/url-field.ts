import { _normalizeUrl, urlHasProtocolRegExp } from '../../app/utils/urls';
import { TarvoField } from '../base/tarvo-field';
import { type ListText, toPlainText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    url: typeof UrlField;
  }
}

/** A web address. */
export class UrlField extends TarvoField {
  static override listText?: ListText = toPlainText;
  /** The address with its scheme; empty when the value isn't fit to be opened. */
  link = '';

  override onBeforeRender(): void {
    super.onBeforeRender();
    const value = String(this.model?.get(this.name) ?? '').trim();
    const address = value && _normalizeUrl(value);
    this.link = urlHasProtocolRegExp.test(address) ? address : '';
  }
}
