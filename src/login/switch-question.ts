import { app } from '../framework/app';

type Choice = 'now' | 'later' | undefined;

/**
 * Asks a signed-in user when to switch to other sign-in settings. If newer settings arrive while the question is open,
 * the answer only applies to those.
 */
export class SwitchQuestion {
  #open?: Promise<Choice>;
  #count = 0;

  /** Resolves with "replaced" if newer settings arrived before the answer. */
  async ask(title: string): Promise<Choice | 'replaced'> {
    this.#count += 1;
    const number = this.#count;
    this.#open ??= showQuestion(title).finally(() => {
      this.#open = undefined;
    });
    const choice = await this.#open;
    return number === this.#count ? choice : 'replaced';
  }
}

async function showQuestion(title: string): Promise<Choice> {
  const labels = ['LBL_MOBILE_RELOGIN_BUTTON', 'LBL_LATER'].map((key) => app.lang.get(key));
  const index = await app.dialogs.showActionSheet(labels, { title });
  if (index === undefined) return undefined;
  return index === 0 ? 'now' : 'later';
}
