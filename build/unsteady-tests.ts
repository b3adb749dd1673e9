import type { Reporter, TestCase } from 'vitest/node';

/** Names the tests that only passed when they were repeated, with their first failure: it can be a fault of the app. */
export class UnsteadyTests implements Reporter {
  readonly #tests: string[] = [];

  onTestCaseResult(test: TestCase): void {
    if (!test.diagnostic()?.flaky) return;
    const [failure] = test.result().errors ?? [];
    this.#tests.push(
      `${test.module.relativeModuleId} > ${test.fullName}\n${failure?.stack ?? failure?.message}`,
    );
  }

  onTestRunEnd(): void {
    if (this.#tests.length) console.log(['Passed only the second time:', ...this.#tests, ''].join('\n\n'));
  }
}
