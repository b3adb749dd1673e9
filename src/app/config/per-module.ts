/** A number that holds for every module, with exceptions for some of them. */
export interface PerModule {
  default: number;
  modules: Record<string, number>;
}
