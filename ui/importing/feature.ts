/*
 * Turns each kind of import into a command and a menu entry, beside one general command that asks
 * for the kind first. Commands and menu derive their ids from the same function, so an entry finds
 * its command.
 */
import type { Command } from '../frame/commands/commands.ts';
import type { Feature } from '../frame/feature.ts';
import { readOnlyModes } from '../frame/readOnlyMode.ts';
import { findTarget } from '../store/targets.ts';
import { canImport, importKinds, kindNames, type KindName } from './importKinds.ts';
import { importFiles, importSomeFiles } from './importFromMenu.ts';

const getCommandId = (kind: KindName): string => `reverseEngineer:${kind}`;

const createCommand = (kind: KindName): Command => ({
  text: importKinds[kind].menuText,
  // With no target to be found all kinds are shown, since the import then starts with the choice
  // of one.
  isVisible: (state) => {
    const target = findTarget(state);
    return !target || canImport(target, kind);
  },
  readOnly: readOnlyModes,
  run: importFiles(kind),
});

export const importingFeature: Feature = {
  commands: {
    reverseEngineerFiles: { text: 'IMPORT___MENU', readOnly: readOnlyModes, run: importSomeFiles },
    ...Object.fromEntries(kindNames.map((kind) => [getCommandId(kind), createCommand(kind)])),
  },
  menus: { '+open': ['reverseEngineerFiles'], '+readFiles': kindNames.map(getCommandId) },
};
