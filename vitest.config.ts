import { globSync, readFileSync } from 'node:fs';
import { join, sep } from 'node:path';
import { defineConfig } from 'vitest/config';

/** Groups run in the order of their names: the longest first, so that short tests fill the processors up to the end. */
const groups = [
  // Each takes a minute or two by itself: begun late, one of them would run on alone at the end.
  {
    name: '1-minutes-long',
    isolate: true,
    holds:
      /^(.*everyProvider|testing\/twoPeople|.*\/noLostWork|main\/git\/repositories|main\/cli\/dataDictionary)\.test/,
  },
  // They start a browser, a command or a worker.
  {
    name: '2-starting-processes',
    isolate: true,
    holds: /openApplication|open\w*Window|launch|child_process|start\.js|createMainProcess|(start|with)Worker/,
  },
  // They leave something behind in their process: a feature, a slice, a mock, a server, a page.
  {
    name: '3-by-themselves',
    isolate: true,
    holds: /^(main|workers|scripts)\/|main\/|[wW]indow\w*\.ts'|app\/features|register\w*\(|createSlice|\bvi\.|jsdom/,
  },
  // Data in, data out: what `npm run test:quick` runs. Loading the code anew for each of these files would take five times as long as their tests.
  { name: '4-quick', isolate: false, holds: /^/ },
];

const root = import.meta.dirname;
const testFiles = globSync('**/*.test.{ts,tsx}', { cwd: root, exclude: ['node_modules', 'build'] });
const filesByGroup = Map.groupBy(
  testFiles.map((path) => path.replaceAll(sep, '/')),
  (path) => {
    const pathAndText = `${path}\n${readFileSync(join(root, path), 'utf8')}`;
    return groups.find(({ holds }) => holds.test(pathAndText))?.name;
  },
);

export default defineConfig({
  test: {
    globalSetup: ['testing/currentBuild.ts', 'testing/temporaryFolder.ts'],
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // A busy machine takes its time; a wait that ends early would blame the code for it.
    expect: { poll: { timeout: 15_000 } },
    projects: groups.map(({ name, isolate }) => ({
      extends: true,
      test: { name, isolate, include: filesByGroup.get(name) ?? [] },
    })),
  },
});
