import { TarvoField } from '../base/tarvo-field';
import type { ListText } from '../list-text';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    email: typeof EmailField;
  }
}

/** One address of a person or company. */
export interface EmailEntry {
  email_address: string;
  primary_address?: unknown;
  opt_out?: unknown;
  invalid_email?: unknown;
}

/** The e-mail addresses of a person or company. */
export class EmailField extends TarvoField {
  static override listText?: ListText = (value) => readAddresses(value)[0]?.email_address ?? '';

  override format(value: unknown): unknown {
    return readAddresses(value).map((entry) => ({
      ...entry,
      isInvalid: isOn(entry.invalid_email),
      isOptOut: isOn(entry.opt_out),
    }));
  }
}

/** The addresses, the primary one first. */
function readAddresses(value: unknown): EmailEntry[] {
  const entries: EmailEntry[] = Array.isArray(value) ? value.filter((entry) => entry?.email_address) : [];
  const [primary] = entries.filter((entry) => isOn(entry.primary_address));
  return primary ? [primary, ...entries.filter((entry) => entry !== primary)] : entries;
}

/** Flags come as booleans, or as "0" and "1". */
function isOn(flag: unknown): boolean {
  return Boolean(flag) && flag !== '0';
}
