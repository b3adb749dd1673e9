import { findControl } from './drop-stray-taps';

/**
 * Keeps a tap that draws its own field again: it ends the typing in another field, whose value can change this one. The
 * browser sends no click if what was pressed is gone.
 */
export function keepTaps(): void {
  let pressed: Element | undefined;
  let field: Element | null | undefined;
  const onPress = ({ target }: MouseEvent) => {
    pressed = target instanceof Element ? findControl(target) : undefined;
    field = pressed?.closest('span[sfuuid]');
  };
  document.addEventListener('mousedown', onPress, { capture: true });
  document.addEventListener('mouseup', (event) => {
    const { target } = event;
    if (!pressed || pressed.isConnected || !(target instanceof HTMLElement) || !field?.contains(target))
      return;
    // Something else may be under the finger now. The control's content can have changed.
    if (!findControl(target).cloneNode().isEqualNode(pressed.cloneNode())) return;
    // The place tells whether another tap follows there.
    target.dispatchEvent(new MouseEvent('click', event));
    // Missing in older web views.
    if (target instanceof HTMLSelectElement) target.showPicker?.();
  });
}
