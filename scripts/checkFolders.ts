/** Checks that each folder only imports from those before it, including types. Part of `npm run check`. */
import { globSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { findWrongImports } from './folderOrder.ts';
import { projectRoot } from './freshness.ts';

const paths = globSync('*/**/*.{ts,tsx}', { cwd: projectRoot, exclude: ['node_modules', 'build', '**/*.test.*'] });
const files = paths.map((path) => ({
  path: path.replaceAll('\\', '/'),
  text: readFileSync(join(projectRoot, path), 'utf8'),
}));
const faults = findWrongImports(files);
for (const fault of faults) console.error(fault);
if (faults.length > 0) process.exitCode = 1;
