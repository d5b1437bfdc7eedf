import { whenChanged } from './freshness.ts';

/** Bundles the window's page into build/page/. */
export const buildPage = (): Promise<void> =>
  whenChanged(
    {
      stamp: 'build/page/.stamp',
      sources: ['{common,model,config,modelling,ui}/**/*.*', 'vite.config.ts', 'package-lock.json'],
    },
    async () => {
      console.log('Building the window…');
      const { build } = await import('vite');
      await build({ logLevel: 'warn' });
    },
  );
