import { toPlainDigits } from '../framework/utils/numbers';

/** All phone numbers with their labels. Numbers without a label are labeled 1, 2, 3. */
export function getSplitPhoneNumbers(
  value: string | (string | Record<string, unknown>)[],
): Record<string, string>[] {
  const entries = Array.isArray(value) ? value : [value];
  return entries.flatMap((entry) => {
    if (typeof entry === 'string')
      return splitNumbers(entry).map((number, index) => ({ [index + 1]: number }));
    return Object.entries(entry).flatMap(([label, text]) =>
      splitNumbers(String(text ?? '')).map((number) => ({ [label]: number })),
    );
  });
}

/** Also reads Arabic commas and digits. Phones only dial plain digits, and find callers by them. */
function splitNumbers(text: string): string[] {
  return toPlainDigits(text)
    .split(/[;,؛،]/)
    .map((piece) => piece.trim())
    .filter(Boolean);
}
