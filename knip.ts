import type { KnipConfig } from 'knip';

/** What only tests call has no caller. `knip --production` doesn't count them; `knip` looks at the tests themselves, too. */
const isProduction = process.argv.includes('--production');

/** Packages that are loaded by their names, or run as programs. */
const foundByName = ['@fontsource/ibm-plex-sans', 'antlr-ng', 'async', 'azurite', 'dynalite', 's3rver'];

const config: KnipConfig = {
  entry: [
    'main/start.{js,ts}!',
    'workers/*Worker.ts!',
    'ui/app/page.tsx!',
    'ui/diagram/graph/forcesWorker.tsx!',
    'scripts/*.{js,ts}!',
    // Found by their names.
    'main/handlers/*.ts!',
    'main/cli/commands/*.ts!',
    'ui/*/screens.tsx!',
    'main/git/askpass/askpass.js!',
    'scripts/bench/{bench,mergeAlone,*.bench}.ts',
    'testing/{openAndSave,runCommands,writeSettings}.ts',
    // Lent to plugins.
    'formats/scripts/plugins/ddlFeUtils.ts!',
  ],
  project: ['**/*.{js,ts,tsx}!', '!testing/**!', '!scripts/bench/**!', '!examples/**', '!build/**'],
  // A test may look at a part of its subject, and a type that others only infer must have a name for them.
  ignoreExportsUsedInFile: isProduction || { interface: true, type: true },
  ignoreDependencies: isProduction ? [...foundByName, '@vitejs/plugin-react'] : foundByName,
  // Generated parsers are large, and nobody asks what is unused in them.
  compilers: { ts: (text: string, path: string) => (/[/\\]build[/\\]/.test(path) ? '' : text) },
};

export default config;
