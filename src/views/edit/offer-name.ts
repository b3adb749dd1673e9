import type { TarvoView } from '../../ui/tarvo-view';

/** The input for the name of a record. */
export const NAME = '[name="name"]';

/** What the user types in a form replaces the name there as long as that is only the app's suggestion. */
export function offerName(form: TarvoView, isSuggested: () => boolean): void {
  form.$el.on('focusin', NAME, ({ currentTarget }) => {
    currentTarget.classList.toggle('typed-over', isSuggested());
  });
}
