import { app } from '../framework/app';
import { isolate } from '../framework/language/isolate';

/** A single text, or a list of texts, most of them with a label as in {Office: '555-0100'}. */
export type Choices = string | (string | Record<string, unknown>)[];

interface Choice {
  label: string;
  value: string;
}

interface Question {
  /** The key of the title's label. */
  title: string;
  /** Shows the values next to their labels. */
  withValues?: boolean;
}

/**
 * Returns the only value, or lets the user choose among several. Undefined if there is no value or the user cancels.
 */
export async function choose(choices: Choices, question: Question): Promise<string | undefined> {
  const entries = [choices].flat().map(readChoice);
  return entries.length > 1 ? ask(entries, question) : entries[0]?.value;
}

async function ask(choices: Choice[], { title, withValues }: Question): Promise<string | undefined> {
  const texts = choices.map(({ label, value }) =>
    withValues ? `${label} - ${isolate(value, label)}` : label,
  );
  const index = await app.dialogs.showActionSheet(texts, { title: app.lang.get(title) });
  return index === undefined ? undefined : choices[index]?.value;
}

function readChoice(choice: string | Record<string, unknown>): Choice {
  if (typeof choice === 'string') return { label: choice, value: choice };
  const [[label, value] = ['', '']] = Object.entries(choice);
  return { label, value: String(value ?? '') };
}
