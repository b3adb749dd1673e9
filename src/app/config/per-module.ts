/** A number that applies to every module, with exceptions for some. */
export interface PerModule {
  default: number;
  modules: Record<string, number>;
}
