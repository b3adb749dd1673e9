import { ExpressionError } from './values.ts';

interface Piece {
  text: string;
  isLast: boolean;
}

/**
 * Yields the arguments of a function one by one, so that the caller reports an error in the first argument before one
 * in the second. Only checks strings at the outermost level. Inner functions split their own arguments.
 */
export function* splitArguments(name: string, list: string, checksVariables: boolean): Generator<Piece> {
  let start = 0;
  let depth = 0;
  let isInString = false;
  let isInVariable = false;
  for (let index = 0; index < list.length; index++) {
    const sign = list[index];
    const isEscaped = list[index - 1] === '\\';
    if (isInString && sign !== '"' && !isEscaped) continue;
    if (sign === ' ' || sign === ',') isInVariable = false;
    if (sign === '(') depth++;
    else if (sign === ')') depth--;
    if (depth !== 0) continue;
    if (sign === ',') {
      yield { text: list.slice(start, index), isLast: false };
      start = index + 1;
    } else if (sign === '"' && !isEscaped) {
      isInString = !isInString;
      if (!isInString) checkAfterString(name, list, index + 1);
    } else if (sign === '$' && !isEscaped && !isInString && checksVariables) {
      const piece = list.slice(start, index);
      if (isInVariable) throw new ExpressionError(`${name}: Syntax Error (unexpeted '$' in  '${piece}')`);
      isInVariable = true;
    }
  }
  yield { text: list.slice(start), isLast: true };
  if (isInString) throw new ExpressionError('Syntax Error (Unterminated String Literal)');
  if (depth !== 0) throw new ExpressionError('Syntax Error (Incorrectly Matched Parantheses)');
}

/** Only spaces can follow a string before the next comma. */
function checkAfterString(name: string, list: string, start: number): void {
  const comma = list.indexOf(',', start);
  const end = comma < 0 ? list.length - 1 : comma;
  const rest = list.slice(start, end);
  if (rest.trim() === '') return;
  throw new ExpressionError(`${name}: Syntax Error (Improperly Terminated String '${rest}')${start} ${end}`);
}
