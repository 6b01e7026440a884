import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** Vitest starts with the largest files. Those that kill the application are small, and take a minute each. */
class KillsFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const kills = ({ moduleId }: TestSpecification): number => Number(moduleId.includes('killed'));
    return (await super.sort(files)).sort((a, b) => kills(b) - kills(a));
  }
}

export default defineConfig({
  // As the build does.
  define: { VERSION: '"0.0.0"' },
  test: {
    sequence: { sequencer: KillsFirst },
    // What a passing test logs is of no interest.
    silent: 'passed-only',
    // Business dates are local: the tests live where most users do.
    env: { TZ: 'Asia/Shanghai' },
    // The application answers in milliseconds, but a machine may be busy.
    expect: { poll: { timeout: 60_000 } },
    projects: [
      {
        extends: true,
        test: { name: 'unit', include: ['src/**/*.test.ts'], testTimeout: 120_000, sequence: { groupOrder: 0 } },
      },
      {
        extends: true,
        test: {
          name: 'e2e',
          include: ['e2e/**/*.test.ts'],
          setupFiles: ['e2e/harness/setup.ts'],
          testTimeout: 300_000,
          hookTimeout: 300_000,
          maxWorkers: '90%',
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
