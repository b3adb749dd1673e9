import type { DomEvents } from '../../framework/components/element-owner';
import { isOn } from '../../framework/utils/is-on';
import { TarvoField } from '../base/tarvo-field';
import { toggleMark } from '../favorite/toggle-mark';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    follow: typeof FollowField;
  }
}

/** Lets the user follow a record to be notified of its changes. */
export class FollowField extends TarvoField {
  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .follow-label': this.onClick, ...own });
  }

  override format(value: unknown): unknown {
    return isOn(value);
  }

  /** A form uses the same template. */
  override _getFallbackTemplate(): string {
    return 'detail';
  }

  onClick(): boolean {
    toggleMark(this.model, 'follow');
    return false;
  }
}
