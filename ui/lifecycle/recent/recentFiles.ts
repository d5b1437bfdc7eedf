import { isSameModelSourceMeta, type ModelSourceMeta } from '../../../common/git/modelSource.ts';
import { parseJsonText } from '../../../common/parseJson.ts';
import { isEqual } from '../../../common/records.ts';
import { isRecord, omit, recordOrEmpty } from '../../../model/objects.ts';
import { saveSetting } from '../../store/savedSettings.ts';
import { createSlice } from '../../store/slice.ts';
import type { Thunk } from '../../store/store.ts';

export interface RecentFileEntry {
  /** Null for a model that came from elsewhere: `modelSourceMeta` says from where. */
  readonly filePath: string | null;
  readonly modelSourceMeta?: ModelSourceMeta;
}

/** A file that definitions were taken from; `value` is its path. */
export interface RecentExternalDefinition {
  readonly value: string;
  readonly [property: string]: unknown;
}

export interface RecentRepository {
  readonly path: string;
  readonly pathToFolder: string;
  readonly folderName: string;
  readonly hasRemote: boolean;
  readonly remoteLabel: string | null;
}

/** What was worked with last, the newest first. It lasts beyond a run, and is the same in all windows. */
interface RecentState {
  readonly recentFiles: readonly RecentFileEntry[];
  readonly recentExternalDefinitionFiles: readonly RecentExternalDefinition[];
  readonly recentRepositories: readonly RecentRepository[];
}

const nothing: RecentState = { recentFiles: [], recentExternalDefinitionFiles: [], recentRepositories: [] };

declare module '../../store/state.ts' {
  interface WindowState {
    readonly recent: RecentState;
  }
}

/** Each list is a setting of the same name. */
const recent = createSlice('recent', nothing, {
  recentChanged: (state, changes: Partial<RecentState>): RecentState => ({ ...state, ...changes }),
});

const { recentChanged } = recent.actions;

/** At the start, takes over the recent files that an older version stored under another name. */
export const migrateRecentFiles = (settings: Readonly<Record<string, unknown>>): Thunk =>
  function migrateRecentFilesAction(dispatch) {
    if (Array.isArray(settings['recentFiles'])) return;

    // Older versions stored their lists as texts.
    const [older, oldest] = [settings['recentFiles_v5'], settings['recentFiles_v4']].map(parseJsonText);
    if (Array.isArray(older)) dispatch(saveRecent('recentFiles', older.map(withSourceType)));
    else if (Array.isArray(oldest)) dispatch(saveRecent('recentFiles', oldest.flatMap(fromOldestForm)));
  };

/** Earlier versions told where a model comes from by what they knew of the place. */
const withSourceType = (entry: RecentFileEntry): RecentFileEntry => {
  const source = recordOrEmpty(recordOrEmpty(entry)['modelSourceMeta']);
  const type = source['shareableModelParams'] ? 'shareableModelLink' : source['gitProvider'] && 'gitProviderApi';
  return type ? { ...entry, modelSourceMeta: { type, ...source } as unknown as ModelSourceMeta } : entry;
};

/** Models in repositories were listed with how to download them. What is needed today for Azure DevOps wasn't there. */
const fromOldestForm = (entry: unknown): readonly RecentFileEntry[] => {
  const { modelSourceMeta = entry } = recordOrEmpty(entry);
  const { requestParamsToDownloadFile, ...source } = recordOrEmpty(modelSourceMeta);
  const { gitProvider, filePath } = source;
  if (gitProvider === undefined) return isLocal(entry) ? [entry] : [];
  if (gitProvider === 'azureDevOps' || typeof filePath !== 'string') return [];

  const { repoOwner } = recordOrEmpty(requestParamsToDownloadFile);
  const rebuilt = { ...omit(source, ['urlToDownloadFile']), type: 'gitProviderApi', repoOwner };
  return [{ filePath: null, modelSourceMeta: rebuilt as unknown as ModelSourceMeta }];
};

const isLocal = (entry: unknown): entry is RecentFileEntry => isRecord(entry) && typeof entry['filePath'] === 'string';

/** Takes the lists that are among these settings: all at the start, and later those that another window changed. */
export const restoreRecent = (settings: Readonly<Record<string, unknown>>): Thunk =>
  function restoreRecentAction(dispatch) {
    const lists = Object.entries(settings).flatMap(([key, value]) => {
      if (!Object.hasOwn(nothing, key) || !Array.isArray(value)) return [];
      return [[key, value.filter(key === 'recentFiles' ? isShowable : isRecord)]];
    });
    if (lists.length > 0) dispatch(recentChanged(Object.fromEntries(lists)));
  };

/** A newer version has the same settings, and may keep models in places that this one doesn't know. */
const isShowable = (entry: unknown): boolean => {
  const source = isRecord(entry) && entry['modelSourceMeta'];
  return isLocal(entry) || (isRecord(source) && sourceTypes.includes(source['type'] as ModelSourceMeta['type']));
};
const sourceTypes: readonly ModelSourceMeta['type'][] = ['gitProviderApi', 'shareableModelLink'];

const addFilePathToRecentFiles = (filePath: string): Thunk =>
  function addFilePathToRecentFilesAction(dispatch, getState) {
    const others = getState().recent.recentFiles.filter((entry) => entry.filePath !== filePath);
    dispatch(saveRecent('recentFiles', [{ filePath }, ...others]));
  };

interface RecentModel {
  readonly path?: string | undefined;
  readonly source?: ModelSourceMeta | undefined;
}

/** A pasted model has no place that it could be opened from again. */
export const addModelToRecentFiles = ({ path, source }: RecentModel): Thunk =>
  function addModelToRecentFilesAction(dispatch, getState) {
    if (path !== undefined) return dispatch(addFilePathToRecentFiles(path));
    if (!source) return;
    const others = getState().recent.recentFiles.filter(
      ({ modelSourceMeta }) => !modelSourceMeta || !isSameModelSourceMeta(modelSourceMeta, source),
    );
    dispatch(saveRecent('recentFiles', [{ filePath: null, modelSourceMeta: source }, ...others]));
  };

export const addFilePathToExternalDefinitions = (file: RecentExternalDefinition): Thunk =>
  function addFilePathToExternalDefinitionsAction(dispatch, getState) {
    const others = getState().recent.recentExternalDefinitionFiles.filter(({ value }) => value !== file.value);
    dispatch(saveRecent('recentExternalDefinitionFiles', [file, ...others]));
  };

export const clearRecentFiles: Thunk = function clearRecentFilesAction(dispatch) {
  dispatch(saveRecent('recentFiles', []));
};

/** For a file that isn't there any more. */
export const removeWrongPathFromRecentFiles = (path: string): Thunk =>
  function removeWrongPathFromRecentFilesAction(dispatch, getState) {
    const { recentFiles, recentExternalDefinitionFiles } = getState().recent;
    dispatch(
      saveRecent(
        'recentFiles',
        recentFiles.filter(({ filePath }) => filePath !== path),
      ),
    );
    dispatch(
      saveRecent(
        'recentExternalDefinitionFiles',
        recentExternalDefinitionFiles.filter(({ value }) => value !== path),
      ),
    );
  };

const shownRepositories = 10;

/** A repository that is known and has changed, by a new remote for example, keeps its place. */
export const addRecentRepositoryPath = (repository: RecentRepository): Thunk =>
  function addRecentRepositoryPathAction(dispatch, getState) {
    const { recentRepositories: list } = getState().recent;
    const index = list.findIndex(({ path }) => path === repository.path);
    const known = list[index];
    const next =
      known && !isEqual(known, repository)
        ? list.with(index, repository)
        : [repository, ...list.filter((each) => each !== known)];
    dispatch(saveRecent('recentRepositories', next.slice(0, shownRepositories)));
  };

export const removeRecentRepository = (path: string): Thunk =>
  function removeRecentRepositoryAction(dispatch, getState) {
    const others = getState().recent.recentRepositories.filter((repository) => repository.path !== path);
    dispatch(saveRecent('recentRepositories', others));
  };

const saveRecent = <Key extends keyof RecentState>(key: Key, list: RecentState[Key]): Thunk =>
  function saveRecentAction(dispatch) {
    dispatch(recentChanged({ [key]: list }));
    void dispatch(saveSetting(key, list));
  };
