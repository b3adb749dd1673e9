/** Whether a flag is set. Servers send true, 1 or "1" for this. */
export function isOn(flag: unknown): boolean {
  return flag === true || flag === 1 || flag === '1';
}

const FLAGS = new Map<unknown, boolean>([
  ['0', false],
  ['false', false],
  ['1', true],
  ['true', true],
]);

/** A flag that a server has written as text. Returns other values unchanged. */
export function readFlag(flag: unknown): unknown {
  return FLAGS.get(flag) ?? flag;
}
