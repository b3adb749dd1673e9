import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { FieldOptions } from '../../framework/components/field';
import { _normalizeUrl } from '../../framework/utils/urls';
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
  /** Matches values that are safe to open: a URL whose scheme can't run code, or a host and a path. */
  static readonly regexp = /^(?!javascript:)(?:[a-z][a-z+.-]*:\/\/\S|[^\s:/]+\.\S)/i;
  override fieldType = 'url';
  override direction = 'ltr' as const;
  /** The URL to open, or an empty text if the value isn't a valid one. */
  link = '';

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .field-detail__value a': this.openUrl, ...own });
  }

  override initialize(options: FieldOptions): void {
    super.initialize(options);
    const { isPlatformDependentUrl, label } = this.viewDefs;
    if (isPlatformDependentUrl && label)
      this.label = app.lang.get(label, this.module, { platform: getPlatform() });
  }

  override getFormattedValue(): unknown {
    const value = super.getFormattedValue();
    this.link = getLink(value);
    return value;
  }

  /** Some URLs contain placeholders for the platform and version of the app. */
  override format(value: unknown): unknown {
    if (!this.viewDefs.isPlatformDependentUrl) return value;
    return String(value ?? '')
      .replace('{{platform}}', getPlatform().toLowerCase())
      .replace('{{version}}', app.config.appVersion);
  }

  /** Some keyboards insert a scheme such as "https://". On its own, it doesn't count as a value. */
  override unformat(value: unknown): unknown {
    const text = String(super.unformat(value));
    return text.split('://')[1] === '' ? '' : text;
  }

  openUrl(event: JQuery.TriggeredEvent): void {
    event.preventDefault();
    app.deviceServices.openUrl(String(this.value).trim(), { encode: true });
  }
}

function getLink(value: unknown): string {
  const address = String(value ?? '').trim();
  return UrlField.regexp.test(address) ? _normalizeUrl(address) : '';
}

function getPlatform(): string {
  return app.platform.ios ? 'iOS' : 'Android';
}
