/*
 * Keeps what was chosen for each target in the window state, and writes it to JSON files through
 * the host. Data read from option files or from a setting passes through one reader, which drops
 * the parts that are no records. A save changes the state first, then writes one file per changed
 * option, and last stores the change as a setting. `restoreTargetOptions` repeats such a change
 * from the setting, in the state alone.
 */
import type { OptionFiles } from '../../common/channels/plugins.ts';
import { mapValues } from '../../common/records.ts';
import type { GenerationChoices } from '../../formats/scripts/generationOptions.ts';
import type { WorkbookOptions } from '../../formats/workbooks/workbookOptions.ts';
import { isRecord } from '../../model/objects.ts';
import {
  defaultNamingOptions,
  readNamingOptions,
  type NamingOptions,
} from '../../modelling/names/conventions/namingOptions.ts';
import { saveSetting } from './savedSettings.ts';
import { createSlice } from './slice.ts';
import type { WindowState } from './state.ts';
import type { Thunk } from './store.ts';

/** What a person chose for one target. Each is a file in its folder of custom properties, which a team can share. */
export interface TargetOptions {
  readonly namingConventions?: NamingOptions;
  readonly scriptGenerationOptions?: GenerationChoices;
  /** Which properties are columns of a workbook. */
  readonly excelOptions?: WorkbookOptions;
}

export type OptionsByTarget = Readonly<Record<string, TargetOptions>>;

declare module './state.ts' {
  interface WindowState {
    readonly targetOptions: OptionsByTarget;
  }
}

const targetOptions = createSlice(
  'targetOptions',
  {},
  {
    // The former state is ignored, so a target that is missing from `files` has no options
    // afterwards.
    optionFilesRead: (_, files: OptionFiles): OptionsByTarget => mapValues(files, readTargetOptions),
    // Merges by option, not deeper: with namingConventions A and excelOptions B stored, a change
    // of excelOptions to C keeps A and replaces B as a whole. A target without an entry starts
    // empty, since spreading undefined adds nothing.
    targetOptionsChanged: (all, { target, changes }: { readonly target: string; readonly changes: TargetOptions }) => ({
      ...all,
      [target]: { ...all[target], ...changes },
    }),
  },
);

export const { optionFilesRead } = targetOptions.actions;

/**
 * A part that is no record leaves its key out, as spreading `false` adds nothing. Were the key
 * there with undefined, merging the result in `targetOptionsChanged` would wipe the stored option.
 */
const readTargetOptions = ({
  namingConventions,
  scriptGenerationOptions,
  excelOptions,
}: OptionFiles[string]): TargetOptions => ({
  ...(isRecord(namingConventions) && { namingConventions: readNamingOptions(namingConventions) }),
  ...(isRecord(scriptGenerationOptions) && { scriptGenerationOptions: scriptGenerationOptions as GenerationChoices }),
  ...(isRecord(excelOptions) && { excelOptions: excelOptions as WorkbookOptions }),
});

export const getNamingOptions = (state: Pick<WindowState, 'targetOptions'>, target: string): NamingOptions =>
  state.targetOptions[target]?.namingConventions ?? defaultNamingOptions;

/** The options hold at once; the promise resolves when their files are written. */
export const saveTargetOptions = (target: string, changes: TargetOptions): Thunk<Promise<void>> =>
  async function saveTargetOptionsAction(dispatch) {
    dispatch(targetOptions.actions.targetOptionsChanged({ target, changes }));
    // The files are written one after another, each named after its key, such as
    // excelOptions.json. A failed write rejects the promise and skips the remaining files and the
    // setting, while the state keeps the change.
    for (const [name, options] of Object.entries(changes))
      await dispatch(writeOptionsFile(target, { name: `${name}.json`, options }));
    await dispatch(saveSetting(lastChangeKey, { target, changes }));
  };

/** Instances are told of each other's settings, not of files. So the last change of a file is a setting, too. */
const lastChangeKey = 'lastTargetOptions';

/** Takes over what another instance has written, if these settings tell of it. */
export const restoreTargetOptions = (settings: Readonly<Record<string, unknown>>): Thunk =>
  function restoreTargetOptionsAction(dispatch) {
    // A setting that is absent or no record becomes {}, so `target` is undefined and the next line
    // returns.
    const { target, changes } = isRecord(settings[lastChangeKey]) ? settings[lastChangeKey] : {};
    if (typeof target !== 'string' || !isRecord(changes)) return;
    dispatch(targetOptions.actions.targetOptionsChanged({ target, changes: readTargetOptions(changes) }));
  };

export const writeOptionsFile = (
  target: string,
  { name, options }: { readonly name: string; readonly options: object },
): Thunk<Promise<void>> =>
  async function writeOptionsFileAction(dispatch, getState, { host }) {
    const { customPropertiesPath } = getState().options.paths;
    await host.main.request('files:writeText', {
      path: await dispatch(getOptionsFilePath(target, name)),
      text: JSON.stringify(options, null, 4),
      chosen: customPropertiesPath ? { folder: customPropertiesPath } : 'file',
    });
  };

export const getOptionsFilePath = (target: string, name: string): Thunk<Promise<string>> =>
  async function getOptionsFilePathAction(_dispatch, getState, { host }) {
    const { customPropertiesPath } = getState().options.paths;
    // The key is left out, not sent as undefined, when no folder is set.
    const request = { target, ...(customPropertiesPath && { customPropertiesPath }) };
    return `${await host.main.request('plugins:prepareCustomization', request)}${host.start.pathSeparator}${name}`;
  };
