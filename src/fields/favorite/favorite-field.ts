import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { isOn } from '../../framework/utils/is-on';
import { TarvoField } from '../base/tarvo-field';
import { toggleMark } from './toggle-mark';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    favorite: typeof FavoriteField;
  }
}

/** The star that marks a record as one of the user's favorites. */
export class FavoriteField extends TarvoField {
  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .favorite-icon': this.onClick, ...own });
  }

  override format(value: unknown): unknown {
    return isOn(value);
  }

  /** A form uses the same template. */
  override _getFallbackTemplate(): string {
    return 'detail';
  }

  /** Most loaded records aren't favorites. The star already looks right for them and isn't redrawn. */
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
