import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { FormParts } from '../edit/form-parts';
import { RecipientEntry } from './fields/email-recipients/recipient-entry';

/** Texts that the user types in the lists of recipients, and that aren't recipients yet. */
export class TypedRecipients implements FormParts<string[]> {
  readonly separateFields: string[] = [];
  readonly #mail: TarvoBean;
  readonly #lists: string[];

  constructor(mail: TarvoBean, lists: string[]) {
    this.#mail = mail;
    this.#lists = lists;
  }

  hasChanges(): boolean {
    return this.getDraft().some((text) => text.trim());
  }

  discardChanges(): void {
    this.enterDraft([]);
  }

  getDraft(): string[] {
    return this.#lists.map((list) => RecipientEntry.of(this.#mail, list).text);
  }

  enterDraft(texts: string[]): void {
    for (const [index, list] of this.#lists.entries()) {
      RecipientEntry.of(this.#mail, list).text = texts[index] ?? '';
      // The fields show it.
      this.#mail.trigger(`change:${list}`, this.#mail);
    }
  }

  /** The mail isn't saved while there is such a text. */
  isValid(): Promise<boolean> {
    return Promise.resolve(true);
  }

  save(): Promise<void> {
    return Promise.resolve();
  }
}
