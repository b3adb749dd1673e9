import $ from 'jquery';

/** The data of a "change" event from a clear button. Listeners can skip a search then. */
export interface ClearedByButton {
  triggeredByClearField: true;
}

/** Marks the containers of inputs that contain text, and makes the clear buttons beside them work. */
export function clearInputsByButton(): void {
  document.addEventListener('focusin', ({ target }) => {
    if (target instanceof HTMLInputElement) markFilled(target);
  });
  $(document)
    .on('input.clear-field', 'input', ({ currentTarget }) => markFilled(currentTarget))
    // Keep the focus on the input, so that the phone's keyboard stays open.
    .on('mousedown.clear-field', '.clear-button', (event) => event.preventDefault())
    .on('click.clear-field', '.clear-button', ({ currentTarget }) => {
      const $input = $(currentTarget).parent().find('input').first();
      const place = $('input').index($input);
      if (place < 0) return;
      $input.val('').parent().removeClass('not-empty');
      const extra: ClearedByButton = { triggeredByClearField: true };
      $input.trigger('change', [extra]);
      // A listener of the change event may have rendered the field again.
      $('input').eq(place).trigger('focus');
    });
}

function markFilled({ parentElement, value }: HTMLInputElement): void {
  parentElement?.classList.toggle('not-empty', value !== '');
}
