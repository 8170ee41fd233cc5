import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** Where single files take as long as dozens of others. */
const SLOW = /\/(app\/clinical\/treatment|tests\/soak\/lives)\//

/**
 * A file that takes long must not begin when the others end, for then most workers are idle. The runner knows how long
 * each took only where it has run before, and else begins with the largest.
 */
export class SlowestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files)
    const isSlow = ({ moduleId }: TestSpecification) => SLOW.test(moduleId)
    return [...sorted.filter(isSlow), ...sorted.filter(file => !isSlow(file))]
  }
}
