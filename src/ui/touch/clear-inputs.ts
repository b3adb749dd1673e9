import $ from 'jquery';

/** What listeners to a "change" get when it comes from a clear button: a search then needn't start. */
export interface ClearedByButton {
  triggeredByClearField: true;
}

/** Marks the surroundings of inputs that hold text, and lets the clear buttons beside them empty them. */
export function clearInputsByButton(): void {
  document.addEventListener('focusin', ({ target }) => {
    if (target instanceof HTMLInputElement) markFilled(target);
  });
  $(document)
    .on('input.clear-field', 'input', ({ currentTarget }) => markFilled(currentTarget))
    // The input keeps the focus, and with it the phone's keyboard stays.
    .on('mousedown.clear-field', '.clear-button', (event) => event.preventDefault())
    .on('click.clear-field', '.clear-button', ({ currentTarget }) => {
      const $input = $(currentTarget).parent().find('input').first();
      const place = $('input').index($input);
      if (place < 0) return;
      $input.val('').parent().removeClass('not-empty');
      const extra: ClearedByButton = { triggeredByClearField: true };
      $input.trigger('change', [extra]);
      // Whoever hears of the change may have drawn the field anew.
      $('input').eq(place).trigger('focus');
    });
}

function markFilled({ parentElement, value }: HTMLInputElement): void {
  parentElement?.classList.toggle('not-empty', value !== '');
}
