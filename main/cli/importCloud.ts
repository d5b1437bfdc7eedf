/*
 * Reads schema files from cloud storage or a registry into a model. The connection comes from a
 * saved definition or straight from the options, and is checked against the target before a model
 * is opened. Listing and importing share one session: the listing opens it, the import reads the
 * found files through a source, and it is closed whatever happens. The model is saved before
 * failed files are judged, so a command that ends with their error may still have written the
 * files that worked.
 */
import type { Peer } from '../../common/messages/peer.ts';
import { type CloudConnection, cloudSslTypes, cloudTypes } from '../../config/connections/cloudConnections.ts';
import { findRegistry, isCloudConnection } from '../../config/connections/cloudConnections.ts';
import { listCloudTypes } from '../../config/connections/reverseEngineering.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { isOfTarget } from '../../formats/clouds/cloudFiles.ts';
import type { CloudEntry } from '../../formats/databases/service.ts';
import { createCloudSource } from '../../ui/clouds/cloudSource.ts';
import { listDeeply, listFolder } from '../../ui/clouds/fileTree.ts';
import { closeSession, openSession, watchSession } from '../../ui/connections/session.ts';
import { runLong } from '../../ui/frame/longRun/longRun.ts';
import type { ImportReport } from '../../ui/importing/runImport.ts';
import type { Thunk } from '../../ui/store/store.ts';
import { getTarget } from '../../ui/store/targets.ts';
import { validateTarget, validateTargetVersion } from './checks.ts';
import type { cloudOptions } from './cloudOptions.ts';
import { getConnectionOfCommand } from './connectionOfCommand.ts';
import type { CommandRun } from './defineCommand.ts';
import { errors } from './errors.ts';
import { changeVersion, getCommonRequest, importOrFail, printImport, summarizeFailures } from './importIntoModel.ts';
import { parseArray } from './notations.ts';

type Run = CommandRun<typeof cloudOptions>;
type Options = Run['options'];

/** Checks the arguments, reads the files and saves the result. */
export const importCloud = async ({ options, output, openWindow }: Run): Promise<void> => {
  const window = await openWindow(options.target);
  const target = validateTarget(window.getState().targets, options.target);
  const targetVersion = validateTargetVersion(target, options.targetVersion);
  // Either option is enough to use a saved connection. Then --path replaces only the saved path,
  // and the other connection options are not merged in here.
  const isSaved = options.connectName !== undefined || options.connectFile !== undefined;
  const connection = isSaved
    ? { ...(await getConnectionOfCommand(window, target, options)), ...(options.path && { path: options.path }) }
    : describeConnection(options);
  // This guards both origins of the connection, and it stands before the model is opened, so an
  // unsuitable connection leaves the model untouched.
  if (!isCloudConnection(connection) || !listCloudTypes(target).some((type) => type === connection.connectionType))
    throw new Error(`${target.target.name} reads no files from ${connection.connectionType ?? connection.name}.`);

  await window.openOrCreateModel({ path: options.model, target, targetVersion });
  // The conversion touches what the model holds now. Doing it before the reading means that the
  // files' content is added to a model that already has the new version.
  if (targetVersion) await window.perform(changeVersion(targetVersion));
  const report = await window.perform(readFiles(connection, options));
  const isWritten = await window.saveModel();
  printImport(output, report, isWritten);
  if (report.failures.length > 0) {
    const failures = summarizeFailures(report, report.failures.length);
    // When a whole registry or folder is read, files that fail are left out. Objects that were named must not be
    // missing.
    if (options.selectedObjects) throw new Error(failures);
    output.warn(failures);
  }
  output.report('Reverse engineering from cloud has been successfully finished.');
};

/**
 * Builds a connection that lives for this run only. Without a typed connection type it is S3.
 */
const describeConnection = (options: Options): CloudConnection => {
  const {
    connectionType = 's3',
    path,
    accessKeyId,
    secretAccessKey,
    privateKey,
    storageAccount,
    tenant,
    sslCa,
  } = options;
  if (!path) throw new Error('Say where the files are with --path, or name a connection with --connectName.');

  return {
    name: path.replace(/\/\/[^/]*@|\?.*/g, ''),
    connectionSourceType: 'cloud',
    connectionType: cloudTypes[connectionType],
    path,
    accessKeyId,
    secretAccessKey,
    storageAccessKey: secretAccessKey,
    privateKey,
    storageAccount,
    tenant,
    ...(sslCa && { sslType: cloudSslTypes.server, certAuthorityPath: sslCa }),
  };
};

const readFiles = (connection: CloudConnection, options: Options): Thunk<Promise<ImportReport>> =>
  async function readFilesAction(dispatch, getState, { host: { unattended } }) {
    const target = getTarget(getState());
    // An empty option counts as not typed; otherwise it would ask for a list without names.
    const names = parseArray(options.selectedObjects || undefined);
    const list = async (main: Peer): Promise<readonly CloudEntry[]> => {
      await dispatch(openSession({ connection }));
      // Subjects of a registry are listed completely and picked afterwards, while named files of a
      // storage are searched folder by folder.
      if (findRegistry(connection)) return pickSubjects(await listDeeply(main, ''), names);
      if (names) return findFiles(main, names);

      // Without names, only the first level is read. Its folders are told in a warning instead of
      // being entered, and files that don't fit the target are dropped. Named files skip that
      // filter, because the user chose them.
      const { file: files = [], folder: folders = [] } = Object.groupBy(await listAll(main), ({ kind }) => kind);
      if (folders.length > 0)
        unattended?.warn(`${errors.FOLDERS_LEFT_OUT}${folders.map(({ name }) => name).join(', ')}`);
      return files.filter((file) => isOfTarget(target, file));
    };

    try {
      const files = await dispatch(runLong({ title: '' }, (run) => dispatch(watchSession(run, list))));
      // Covers both an empty listing and a long run that ended without a result.
      if (!files?.length) throw new Error(getTargetText(target, 'CLOUDS___NOTHING_TO_READ'));
      const source = createCloudSource(connection, { files, combineSchemas: options.combineSchemas ?? false });
      // The files come from the source, so the list of local files stays empty. Failed files may
      // be left out here, but importOrFail overrules this when the strategy is "replace".
      return await dispatch(importOrFail({ ...getCommonRequest(options), files: [], source, isAllOrNothing: false }));
    } finally {
      // The session is opened inside the try, so this also runs after a failed opening or listing.
      await dispatch(closeSession);
    }
  };

const listAll = async (main: Peer): Promise<readonly CloudEntry[]> => {
  const entries: CloudEntry[] = [];
  for await (const entry of listFolder(main, '')) entries.push(entry);
  return entries;
};

/** Fails if something that was named is missing: otherwise the incomplete model would look like a success. */
const refuseMissing = (names: readonly string[]): void => {
  if (names.length > 0) throw new Error(`${errors.NOT_ON_SERVER}${names.join(', ')}`);
};

/**
 * An entry can be named by its path or its bare name. A bare name that several entries share picks
 * all of them.
 */
const pickSubjects = (all: readonly CloudEntry[], names: readonly string[] | undefined): readonly CloudEntry[] => {
  if (!names) return all;
  const wanted = new Set(names);
  const there = new Set(all.flatMap(({ path, name }) => [path, name]));
  refuseMissing(names.filter((name) => !there.has(name)));
  return all.filter(({ path, name }) => wanted.has(path) || wanted.has(name));
};

/**
 * Finds files by their names, which begin at the connection's folder or at the container. Only folders on these paths
 * are listed.
 */
const findFiles = async (main: Peer, names: readonly string[]): Promise<readonly CloudEntry[]> => {
  // Names are deleted as their files turn up, so what remains at the end is what the storage
  // lacks.
  const missing = new Set(names);
  const found: CloudEntry[] = [];
  let root: string | undefined;
  const search = async (current: string): Promise<void> => {
    for await (const entry of listFolder(main, current)) {
      const { kind, path, name } = entry;
      // The first entry tells where the connection's folder begins: path "box/data/a.json" with
      // name "a.json" gives "box/data/". It is set once, because entries of deeper folders would
      // give a longer start.
      root ??= path.slice(0, path.lastIndexOf(name));
      const spellings = [path, path.slice(root.length)];
      if (kind === 'folder') {
        // A folder is entered only if a name still missing begins with one of its two spellings.
        if ([...missing].some((each) => spellings.some((start) => each.startsWith(start)))) await search(path);
      } else if (spellings.filter((each) => missing.delete(each)).length > 0) found.push(entry);
      // Checked after a nested search too, so the last hit ends the listing on every level.
      if (missing.size === 0) return;
    }
  };

  await search('');
  refuseMissing([...missing]);
  return found;
};
