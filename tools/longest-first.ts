import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** Begins with the tests in real windows: they take longest, and wait for other programs most of the time. */
export default class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const hasWindows = ({ project }: TestSpecification) => Number(project.name === 'windows');
    // As far as earlier runs tell, each kind is sorted by its duration already.
    return (await super.sort(files)).sort((a, b) => hasWindows(b) - hasWindows(a));
  }
}
