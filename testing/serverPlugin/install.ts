/*
 * Sets up a plugin in a temporary home folder whose reverse engineering is answered by the
 * imitated API in api.cjs. The example plugin is copied first, then the API and the generated JSON
 * files are put over it. The API records its calls in a file in the same folder, and the returned
 * function reads and removes that file.
 */
import { cpSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ConnectionTemplate } from '../../config/connections/connection.ts';
import { optionsOf, password, select, text } from '../../config/connections/forms/inputs.ts';
import type { ReConfig, Scenario } from '../../config/connections/reverseEngineering.ts';
import { examplePluginFolder } from '../examplePlugin.ts';

const scenarios: readonly Scenario[] = [
  'connectToDB',
  'getDatabases',
  'getDocumentKinds',
  'getSpecificContainersTables',
  'directSubmit',
  'noTest',
];

/**
 * Each scenario depends on the form field with the key "scenario", whose options come from the
 * same list. A new scenario therefore needs to be added to that list alone.
 */
const config: readonly ReConfig[] = [
  {
    reType: 'database',
    scenarios: scenarios.map((scenario) => ({ scenario, dependency: { key: 'scenario', value: scenario } })),
    errors: { WRONG_CONNECTION: 'The shop cannot be reached.' },
    options: [{ inputKeyword: 'withTriggers', inputLabel: 'Include triggers' }],
    hasVersions: true,
  },
  { reType: 'file', name: 'Names', extensions: ['names'] },
  { reType: 'schemaRegistry' },
];

const template: ConnectionTemplate = [
  {
    lowerTab: 'Server',
    structure: [
      text('name', 'Name'),
      text('host', 'Host'),
      password('pin', 'PIN'),
      select('scenario', 'Scenario', { options: optionsOf(...scenarios) }),
    ],
  },
];

interface Call {
  readonly method: string;
  readonly database?: string;
  readonly host?: string;
  readonly pid: number;
}

/** Installs the example plugin with a server to read below this home folder. The connection selects the scenario. */
export const installServerPlugin = (home: string) => {
  const plugin = join(home, '.quorvelan', 'plugins', 'plainsql');
  const inFolder = (name: string) => join(plugin, 'reverse_engineering', name);
  cpSync(examplePluginFolder, plugin, { recursive: true });
  // The copy is called api.js, so the package.json written below has to declare CommonJS for its
  // `require` to work.
  cpSync(join(import.meta.dirname, 'api.cjs'), inFolder('api.js'));
  const files = { 'config.json': config, 'connectionConfig.json': template, 'package.json': { type: 'commonjs' } };
  for (const [name, content] of Object.entries(files)) writeFileSync(inFolder(name), JSON.stringify(content));

  return {
    /** Returns the plugin's calls since the last time. */
    takeCalls: (): readonly Call[] => {
      const path = inFolder('calls.ndjson');
      const lines = existsSync(path) ? readFileSync(path, 'utf8').trim().split('\n') : [];
      // Removing the file makes the next call return newer entries only. `force` covers the case
      // that nothing was recorded, for which the list is empty.
      rmSync(path, { force: true });
      return lines.map((line) => JSON.parse(line) as Call);
    },
  };
};
