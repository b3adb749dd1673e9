import { app } from '../framework/app';
import type { Registration } from '../ui/component-registry';
import { TarvoField } from './base/tarvo-field';

declare module '../ui/component-registry' {
  interface FieldTypes {
    text: typeof TarvoField;
  }
}

/** The class of each field type. One without a type takes the place of the class that it extends. */
const FIELDS: Registration[] = [{ baseType: 'text', cmp: TarvoField }];

/** Enters the field types, and the field that serves every type without a class. */
export function registerFields(): void {
  app.view.TarvoField = TarvoField;
  for (const field of FIELDS) app.componentRegistry.registerComponent(field);
}
