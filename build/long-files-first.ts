import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** Short files with long tests. */
const LONG = /\/simulation\/|\/tests\/(damaged-stores|every-screen|forms-on-top|leftovers)\./;

/**
 * Vitest starts with the files that took longest the last time. In a new clone it goes by their size, and one of these could
 * still run for half a minute when all others are done.
 */
export class LongFilesFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files);
    const isLong = ({ moduleId }: TestSpecification) => LONG.test(moduleId);
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))];
  }
}
