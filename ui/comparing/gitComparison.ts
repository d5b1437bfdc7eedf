import { createBreather, inSlices, type Breathe } from '../../common/breathe.ts';
import { hasBinaryBeginning } from '../../common/git/binaryText.ts';
import { isEqual } from '../../common/records.ts';
import type {
  CommitDetails,
  CompareType,
  ConflictedModel,
  FileVersions,
  Origins,
  RepositoryFile,
} from '../../common/git/records.ts';
import type { CommonVersion } from '../../compare/merging/compareWithBase.ts';
import { joinOrigins } from '../../compare/merging/joinOrigins.ts';
import { getConfigsByTarget, type TargetRegistry } from '../../config/registry/targetRegistry.ts';
import { getText } from '../../config/texts/getText.ts';
import { keepTexts, type KnownEntries } from '../../formats/modelFile/parseEntries.ts';
import { readModelInSlices, type ModelReading } from '../../formats/modelFile/readModelFile.ts';
import type { LostItem } from '../../formats/modelFile/repairs/repairDocument.ts';
import type { Document } from '../../model/document.ts';
import type { Entity } from '../../model/entity.ts';
import { indexById } from '../../model/indexById.ts';
import { emptyLayout } from '../../model/layout.ts';
import { definitionBlocks } from '../../model/modelParts.ts';
import { omit, pick } from '../../model/objects.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { runHook } from '../frame/hook.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { pluginNeeded, type PluginNeed } from '../lifecycle/hooks.ts';
import type { Thunk } from '../store/store.ts';
import type { ComparedFile, ComparedSides } from './comparedFile.ts';
import type { ComparisonRequest } from './comparing.ts';
import { describeVersion } from './versionTitles.ts';
import { mergeUndisputed, type MergedVersions } from './mergeUndisputed.ts';
import { openComparison } from './runComparison.ts';

/** What git knows comes in as functions: nothing here asks a repository. */
export interface GitModelComparison {
  readonly compareType: CompareType;
  readonly filesForReview: readonly RepositoryFile[];
  /** The place of the file that is shown first. */
  readonly fileIndex?: number | undefined;
  readonly getVersions: (file: RepositoryFile) => Promise<FileVersions>;
  /** Where the file lies in the open repository: a delta model is saved beside it. */
  readonly getPath?: (file: RepositoryFile) => string;
  /** For the titles over the versions. */
  readonly getCommit?: (hash: string) => Promise<CommitDetails | undefined>;
  /** Shows a version in a window of its own. */
  readonly openVersion?: (file: RepositoryFile, side: 'current' | 'incoming') => Thunk<unknown>;
  /** What becomes of the decisions, of a commit or of conflicts. Without it, the versions are only looked at. */
  readonly merge?: ComparisonRequest['merge'];
}

/**
 * Shows two versions of each of the files, the one at `fileIndex` first. Ends when the window is closed; rejects when
 * the versions can't be had.
 */
export const gitModelComparison = (comparison: GitModelComparison): Thunk<Promise<boolean>> =>
  openComparison({
    files: comparison.filesForReview.map((file) => toComparedFile(comparison, file)),
    fileIndex: comparison.fileIndex,
    isReview: comparison.compareType === 'commit',
    ...(comparison.merge && { merge: comparison.merge }),
  });

const toComparedFile = (comparison: GitModelComparison, file: RepositoryFile): ComparedFile => ({
  name: file.filePath,
  read: (dispatch) =>
    dispatch(
      readWithPlugins((reading) =>
        dispatch(
          runLong({ title: file.filePath }, ({ signal }) =>
            readSides(comparison, file, { ...reading, breathe: createBreather(signal), known: new Map() }),
          ),
        ),
      ),
    ),
});

/** Whoever has just cloned a repository may lack the plugin of its models: they are read again once it is there. */
const readWithPlugins = <Result>(
  read: (reading: Pick<Reading, 'targets' | 'onPluginNeeded'>) => Promise<Result>,
): Thunk<Promise<Result>> =>
  async function readWithPluginsAction(dispatch, getState) {
    const needs: PluginNeed[] = [];
    const result = await read({ targets: getState().targets, onPluginNeeded: (need) => needs.push(need) });
    const [need] = needs;
    const isSupplied = need && (await Promise.all(dispatch(runHook(pluginNeeded, need)))).includes(true);
    return isSupplied ? dispatch(readWithPlugins(read)) : result;
  };

interface Reading {
  readonly targets: TargetRegistry;
  readonly breathe: Breathe;
  /** What the versions read so far have in them. */
  readonly known: KnownEntries;
  readonly ahead?: VersionAhead | undefined;
  readonly onPluginNeeded?: (need: PluginNeed) => void;
}

/** A version that was read before anybody asked for it. */
export interface VersionAhead extends Pick<Reading, 'known'> {
  readonly text: string;
  readonly model: ReadModel | undefined;
}

export const readVersionAhead = async (
  text: string,
  targets: TargetRegistry,
  breathe: Breathe,
): Promise<VersionAhead> => {
  const known: KnownEntries = new Map();
  // Git may have given the file the line ends of this system. Versions have none of those.
  const version = text.replaceAll('\r\n', '\n');
  return { known, text: version, model: await readModel(version, { targets, breathe, known }) };
};

const readSides = async (
  { compareType, getCommit, getPath, getVersions, openVersion }: GitModelComparison,
  file: RepositoryFile,
  reading: Reading,
): Promise<ComparedSides> => {
  const versions = await getVersions(file);
  const { current, incoming, currentCommitHash, incomingCommitHash } = versions;
  const findCommit = async (hash: string | undefined) => (hash ? await getCommit?.(hash) : undefined);
  const [currentCommit, incomingCommit] = await Promise.all([currentCommitHash, incomingCommitHash].map(findCommit));
  // Git says only of committed files whether they are binary.
  const isBinary = file.isBinary || hasBinaryBeginning(current) || hasBinaryBeginning(incoming);
  const documents = isBinary ? undefined : await readVersions(versions, reading);
  const isConflict = compareType === 'conflicts';
  // A window shows models, and no file that isn't there.
  const open = (side: 'current' | 'incoming') =>
    documents && versions[side] !== '' && openVersion && { open: openVersion(file, side) };
  const path = getPath?.(file);
  const left = {
    path,
    ...describeVersion({ side: 'left', compareType, commit: currentCommit, text: current }),
    ...open('current'),
  };
  const right = {
    path,
    ...describeVersion({ side: 'right', compareType, commit: incomingCommit, text: incoming }),
    ...open('incoming'),
  };
  if (isBinary) {
    const isEmpty = (text: string) => text === '' && { text };
    return {
      left: { ...left, ...isEmpty(current) },
      right: { ...right, ...isEmpty(incoming) },
      obstacle: getText('MODEL_COMPARISON_VIEW__PREVIEW_NOT_AVAILABLE_BINARY'),
    };
  }
  // Where one side has deleted a model, it stays or goes as a whole: object by object, only what was changed would stay.
  return documents && !(isConflict && (current === '' || incoming === ''))
    ? {
        left: { ...left, document: documents.current, lost: documents.lost.current },
        right: { ...right, document: documents.incoming, lost: documents.lost.incoming },
        base: documents.base ?? (isConflict ? createEmpty(documents.current, reading.targets) : undefined),
      }
    : { left: { ...left, text: current }, right: { ...right, text: incoming } };
};

interface Documents {
  readonly current: Document;
  readonly incoming: Document;
  readonly base?: CommonVersion | undefined;
  /** What the files have, and the documents haven't. */
  readonly lost: Readonly<Record<'current' | 'incoming', readonly LostItem[]>>;
}

/** Nothing where a version is no model: such files are compared line by line. */
const readVersions = async (versions: FileVersions, reading: Reading): Promise<Documents | undefined> => {
  const lost = { current: [] as readonly LostItem[], incoming: [] as readonly LostItem[] };
  const read = async (version: keyof typeof lost): Promise<Document | undefined> => {
    const model = await readModel(versions[version], reading);
    if (model?.lost) lost[version] = model.lost;
    return model?.document;
  };
  const current = await read('current');
  const incoming = shareEntities(current, await read('incoming'));
  if ((versions.current && !current) || (versions.incoming && !incoming)) return undefined;

  const present = current ?? incoming;
  const absent = present && createAbsent(present, reading.targets);
  const base = await readBase(versions.base ?? '', reading);
  return (
    absent && {
      current: current ?? absent,
      incoming: incoming ?? absent,
      base: shareEntities(current, base),
      lost,
    }
  );
};

type ReadModel = Extract<ModelReading, { readonly kind: 'document' }>;

const readModel = async (
  text: string,
  { targets, breathe, known, ahead, onPluginNeeded }: Reading,
): Promise<ReadModel | undefined> => {
  if (ahead?.model && text === ahead.text) return ahead.model;
  const reading = text ? await inSlices(readModelInSlices(text, targets, { known }), breathe) : undefined;
  if (reading?.kind === 'missingPlugin') onPluginNeeded?.(reading);
  return reading?.kind === 'document' ? reading : undefined;
};

/** Nothing where they are no models of one target. Then both sides are asked about all in which they differ. */
const readBase = async (base: string | Origins, reading: Reading): Promise<CommonVersion | undefined> => {
  if (typeof base === 'string') return (await readModel(base, reading))?.document;

  const [first, ...others] = await Promise.all(base.versions.map((text) => readBase(text, reading)));
  const target = first && getConfigsByTarget(reading.targets, first.model.appTarget);
  const before = (await readBase(base.before, reading)) ?? (first && createEmpty(first, reading.targets));
  if (!target || !before) return undefined;
  let joined = first;
  for (const other of others) {
    if (other?.model.appTarget !== joined.model.appTarget) return undefined;
    const request = { target, left: joined, right: shareEntities(joined, other) };
    joined = await inSlices(joinOrigins(request, shareEntities(joined, before)), reading.breathe);
  }
  return joined;
};

/**
 * Most of a large model is the same in all versions. Entities that are equal become one object, which comparing then
 * skips. What they refer to must be equal, too, or they would show something else.
 */
const shareEntities = <Version extends Document | undefined>(
  known: Document | undefined,
  version: Version,
): Version => {
  const { collections } = version?.model ?? {};
  const [referred, alsoReferred] = [known, version].map((each) => each && pick(each.model, definitionBlocks));
  if (!version || !collections || !isEqual(referred, alsoReferred)) return version;

  const entities = indexById(known?.model.collections);
  const share = (entity: Entity): Entity => {
    const same = entities.get(entity.id);
    return same && isEqual(same, entity) ? same : entity;
  };
  return { ...version, model: { ...version.model, collections: collections.map(share) } };
};

/** A file that one version lacks is compared with a model that has nothing in it, but for what every new one has. */
const createAbsent = ({ model }: Document, targets: TargetRegistry): Document | undefined => {
  const target = getConfigsByTarget(targets, model.appTarget);
  if (!target) return undefined;
  const empty = getEmptyModel(target);
  const given = Object.keys(empty).filter((key) => typeof empty[key as keyof typeof empty] !== 'object');
  return { model: { ...omit(empty, given), ...pick(model, given) }, layout: emptyLayout };
};

/** Where both sides have added a model, they come from none: all that both have in it is theirs. */
export const createEmpty = ({ model: { id, appTarget } }: Document, targets: TargetRegistry): Document | undefined => {
  const target = getConfigsByTarget(targets, appTarget);
  return target && { model: { ...getEmptyModel(target), id }, layout: emptyLayout };
};

export interface SortedConflicts {
  /** The files with conflicts that can be solved, each with what both sides make of it together. */
  readonly resolvableConflicts: readonly { readonly filePath: string; readonly merged: Document }[];
  readonly unresolvableConflicts: readonly RepositoryFile[];
  /** Files that can't be merged as models: what git makes of their lines stays, unless some are in conflict. */
  readonly filesToJoin: readonly RepositoryFile[];
}

/**
 * Merges the models in which no change of one side meets one of the other: git compares lines, and stops where two
 * changes only stand beside each other. Files that are no models are never among them.
 */
export const gitAutoModelComparison = ({
  conflictedModels,
  getVersions,
  findReadAhead = async () => undefined,
  signal,
}: Pick<GitModelComparison, 'getVersions'> & {
  readonly conflictedModels: readonly (RepositoryFile & Partial<ConflictedModel>)[];
  readonly findReadAhead?: ((filePath: string) => Promise<VersionAhead | undefined>) | undefined;
  readonly signal?: AbortSignal | undefined;
}): Thunk<Promise<SortedConflicts>> =>
  function gitAutoModelComparisonAction(dispatch, getState) {
    return dispatch(
      readWithPlugins(async (reading) => {
        const resolvableConflicts: { filePath: string; merged: Document }[] = [];
        const unresolvableConflicts: RepositoryFile[] = [];
        const filesToJoin: RepositoryFile[] = [];
        const breathe = createBreather(signal);
        // One after the other: each may be a large model.
        for (const file of conflictedModels) {
          const { filePath, isQuorvelanModel, isUnresolvable, incomingName } = file;
          const isAsked = isQuorvelanModel && !isUnresolvable;
          const [versions, ahead] = isAsked ? await Promise.all([getVersions(file), findReadAhead(filePath)]) : [];
          const documents = versions && (await readBothSides(versions, { ...reading, ahead, breathe }));
          const isWhole = documents && Object.values(documents.lost).every((items) => items.length === 0);
          const merged = documents && isWhole && (await mergeUndisputed(documents, getState(), breathe));
          if (merged) resolvableConflicts.push({ filePath, merged });
          else if (incomingName !== undefined && !(documents && haveOneOrigin(documents))) filesToJoin.push(file);
          else unresolvableConflicts.push(file);
        }
        return { resolvableConflicts, unresolvableConflicts, filesToJoin };
      }),
    );
  };

/** A file that one side has deleted is a question, even if nothing is in it. */
const readBothSides = async (versions: FileVersions, request: Omit<Reading, 'known'>) => {
  const reading = { ...request, known: request.ahead?.known ?? new Map() };
  const documents = versions.current && versions.incoming ? await readVersions(versions, reading) : undefined;
  keepTexts(reading.known);
  return documents && { ...documents, left: documents.current, right: documents.incoming };
};

const haveOneOrigin = ({ base, left, right }: MergedVersions): boolean =>
  base !== undefined && left.model.appTarget === right.model.appTarget;
