import { join } from 'node:path';
import { removeEarlierFiles } from '../main/window/pageFiles.ts';
import { topOrder } from './folderOrder.ts';
import { projectRoot, whenChanged } from './freshness.ts';

/** The page may contain files from these folders. It imports nothing from folders after `ui/`. */
const folders = topOrder.slice(0, topOrder.indexOf('ui') + 1);

/** Bundles the window's page. The version for measuring gives benchmarks and tests access to its state. */
export const buildPage = (purpose: 'production' | 'measuring' = 'production'): Promise<void> => {
  const folder = purpose === 'production' ? 'build/page' : 'build/page-measuring';
  return whenChanged(
    {
      stamp: `${folder}/.stamp`,
      sources: [`{${folders.join()}}/**/*.*`, 'vite.config.ts', 'scripts/buildPage.ts', 'package-lock.json'],
    },
    async () => {
      console.log(purpose === 'production' ? 'Building the window…' : 'Building the window for measuring…');
      // Whoever builds from within a test, or has set it otherwise, would get the slow libraries of developers.
      process.env['NODE_ENV'] = 'production';
      const { build } = await import('vite');
      const outDir = join(projectRoot, folder);
      const built = await build({ logLevel: 'error', mode: purpose, build: { outDir } });
      const outputs = [built].flat().flatMap((each) => ('output' in each ? each.output : []));
      removeEarlierFiles(outDir, new Set(outputs.map(({ fileName }) => fileName)));
    },
  );
};
