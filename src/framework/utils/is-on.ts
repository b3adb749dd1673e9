/** Whether a flag is set. Servers send true, 1 or "1" for this. */
export function isOn(flag: unknown): boolean {
  return flag === true || flag === 1 || flag === '1';
}
