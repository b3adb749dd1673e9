export type VersionOperator = '<' | '<=' | '>' | '>=' | '=' | '==' | '!=';
type Version = string | number | undefined;

/** Weights of pre-release words. They all sort before the release itself, whose weight is 0. */
const PRE_RELEASE: Record<string, number> = { dev: -4, alpha: -3, a: -3, beta: -2, b: -2, rc: -1 };
const UNKNOWN_WORD = -5;

const OPERATORS: Record<VersionOperator, (order: number) => boolean> = {
  '<': (order) => order < 0,
  '<=': (order) => order <= 0,
  '>': (order) => order > 0,
  '>=': (order) => order >= 0,
  '=': (order) => order === 0,
  '==': (order) => order === 0,
  '!=': (order) => order !== 0,
};

/**
 * Compares two versions part by part as numbers: "11_8" is below "11_20", "7.6.0RC1" below "7.6.0". With an operator,
 * returns whether the comparison is true, otherwise -1, 0 or 1 for sorting.
 */
export function versionCompare(a: Version, b: Version): number;
export function versionCompare(a: Version, b: Version, operator: VersionOperator): boolean;
export function versionCompare(a: Version, b: Version, operator?: VersionOperator): number | boolean {
  const order = compareParts(toParts(a), toParts(b));
  return operator ? OPERATORS[operator](order) : order;
}

function toParts(version: Version): number[] {
  const parts = String(version ?? '').match(/\d+|[a-z]+/gi) ?? [];
  return parts.map((part) =>
    /\d/.test(part) ? Number(part) : (PRE_RELEASE[part.toLowerCase()] ?? UNKNOWN_WORD),
  );
}

function compareParts(a: number[], b: number[]): number {
  const length = Math.max(a.length, b.length);
  for (let index = 0; index < length; index++) {
    const difference = (a[index] ?? 0) - (b[index] ?? 0);
    if (difference) return Math.sign(difference);
  }
  return 0;
}
