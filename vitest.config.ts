import { defineConfig } from 'vitest/config';

const tests = (place: string) => `${place}.test.{ts,tsx}`;

/** A test's name or place says its group. They run in the order of their names: the longest first, so that short tests fill the processors up to the end. */
const groups = [
  // Each takes a minute or two by itself: begun late, one of them would run on alone at the end.
  { name: '1-minutes-long', isolate: true, include: [tests('**/*.long')] },
  // They start a browser, a command or a worker.
  { name: '2-starting-processes', isolate: true, include: [tests('**/*.process')] },
  // They leave something behind in their process: a feature, a slice, a mock, a server, a page.
  { name: '3-by-themselves', isolate: true, include: [tests('**/*.alone'), tests('{main,workers,scripts}/**/*')] },
  // Data in, data out: what `npm run test:quick` runs. Loading the code anew for each of these files would take five times as long as their tests.
  { name: '4-quick', isolate: false, include: [tests('**/*')] },
];

export default defineConfig({
  test: {
    globalSetup: ['testing/currentBuild.ts', 'testing/temporaryFolder.ts', 'testing/browsersOfWorkers.ts'],
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // A busy machine takes its time; a wait that ends early would blame the code for it.
    expect: { poll: { timeout: 15_000 } },
    projects: groups.map(({ name, isolate, include }, index) => ({
      extends: true,
      test: {
        name,
        isolate,
        include,
        // The first group that a test fits is its own.
        exclude: ['**/node_modules/**', 'build/**', ...groups.slice(0, index).flatMap((earlier) => earlier.include)],
      },
    })),
  },
});
