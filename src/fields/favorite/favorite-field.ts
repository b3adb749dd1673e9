import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { TarvoField } from '../base/tarvo-field';
import { isOn } from '../is-on';
import { toggleMark } from './toggle-mark';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    favorite: typeof FavoriteField;
  }
}

/** The star that makes a record one of the user's favourites. */
export class FavoriteField extends TarvoField {
  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .favorite-icon': this.onClick, ...own });
  }

  override format(value: unknown): unknown {
    return isOn(value);
  }

  /** A form shows it no differently. */
  override _getFallbackTemplate(): string {
    return 'detail';
  }

  /** Most records that are loaded turn out to be none: then the star is as it should be. */
  override bindDataChange(): void {
    if (!this.model) return;
    this.listenTo(this.model, `change:${this.name}`, () => {
      if (!this.disposed && this.getFormattedValue() !== this.value) this.render();
    });
  }

  onClick(): boolean {
    app.alert.dismissAll();
    toggleMark(this.model, 'favorite');
    return false;
  }
}
