import { listRows } from '../../model/objects.ts';
import { isCancellation } from '../../common/cancellation.ts';
import { isStackOverflow, toPlainError } from '../../common/messages/plainError.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import type { ChosenFile, FileOutcome, FilesToRead, ReadFile, ReadProgress } from './channels.ts';
import type { TreeItem } from '../../model/field.ts';
import { deepestLevel } from '../../model/repairShapes.ts';
import { createReadFailure, isReadFailure } from '../reading/readFailure.ts';
import type { ModelParts, ReadRequest, ReadResult } from '../reading/reader.ts';
import { findFormat } from './findFormat.ts';
import { readers } from './readers.ts';
import type { SourceFile } from '../reading/sourceFile.ts';
import { asTextFile } from '../reading/textOnly.ts';

interface Surroundings extends Pick<ReadRequest, 'ask' | 'adaptSchema' | 'readByPlugin'> {
  readonly openFile: (path: string) => Promise<SourceFile>;
  readonly report: (progress: ReadProgress) => void;
}

/** Reads each file with its reader. A file that fails doesn't keep the others from being read. */
export const readFiles = async (
  request: FilesToRead,
  { openFile, report, ...asking }: Surroundings,
): Promise<readonly FileOutcome[]> => {
  const { files, target, model, options } = request;
  const outcomes: FileOutcome[] = [];
  const earlier: ModelParts[] = [];
  const opened: { readonly path: string; readonly file: SourceFile }[] = [];
  const open = async ({ path, remoteName, format }: ChosenFile): Promise<SourceFile> => {
    const file = {
      ...(format === 'plugin' ? await openFile(path) : asTextFile(await openFile(path))),
      ...(remoteName !== undefined && { name: remoteName, open: refuseToOpen }),
    };
    opened.push({ path, file });
    return file;
  };
  const reportFile = ({ name }: SourceFile, index: number, count: number) => {
    const message = getTargetText(target, 'IMPORT___READING', { name });
    const fraction = count > 1 ? index / count : undefined;
    report({ message, fraction });
    return (progress: string) => report({ message: `${message} ${progress}`, fraction });
  };

  const areScripts = files.length > 1 && files.every(({ format }) => format === 'ddl');
  const readings = await (areScripts ? readTogether : readOneByOne)({ ...request, open, tell: reportFile });
  // A view may come before the collection that it shows, as in the files of a dump. It is read again behind all others.
  const late = new Set<Reading>();
  const all = [...readings];
  for (const reading of all) {
    const { chosen, lineage, read } = reading;
    try {
      const result = await read({ target, model, earlier: [...earlier], options, ...asking });
      if (isViewAlone(result) && readings.length > 1 && !late.has(reading)) {
        late.add(reading);
        all.push(reading);
        continue;
      }
      if (isEmpty(result.parts)) throw createEmptyFailure(target, result.warnings);
      if (isTooDeep(result.parts)) throw createReadFailure(getTargetText(target, 'READING___TOO_DEEP'));

      earlier.push(result.parts);
      outcomes.push({ ...chosen, result, ...(lineage && { lineage }) });
    } catch (thrown) {
      if (isCancellation(thrown)) throw thrown;
      const error = isStackOverflow(thrown) ? createReadFailure(getTargetText(target, 'READING___TOO_DEEP')) : thrown;
      // Records in an error aren't sent to the window by themselves.
      const place = isReadFailure(error) ? error.place : undefined;
      outcomes.push({ ...chosen, error: { ...toPlainError(error), place } });
    }
  }
  return withGuesses(withoutSettledWarnings(outcomes), opened);
};

/** Names the files that don't say how they are encoded. Those that were read together are named with their first one. */
const withGuesses = (
  outcomes: readonly FileOutcome[],
  opened: readonly { readonly path: string; readonly file: SourceFile }[],
): readonly FileOutcome[] => {
  const read = new Set(outcomes.map(({ path }) => path));
  const guesses = new Map(
    opened.flatMap(({ path, file }) => {
      const encoding = file.getGuessedEncoding?.();
      // A report begins with the name of the outcome's file.
      const name = read.has(path) ? 'The file' : file.name;
      return encoding ? [[path, getText('READING___GUESSED_ENCODING', { name, encoding })] as const] : [];
    }),
  );
  const others = [...guesses].filter(([path]) => !read.has(path));
  return outcomes.map((outcome, place) => {
    if (!('result' in outcome)) return outcome;
    const own = [...guesses].filter(([path]) => path === outcome.path);
    const warnings = [...own, ...(place === 0 ? others : [])].map(([, message]) => ({ message }));
    if (warnings.length === 0) return outcome;
    return { ...outcome, result: { ...outcome.result, warnings: [...warnings, ...(outcome.result.warnings ?? [])] } };
  });
};

const isViewAlone = ({ parts, warnings = [] }: ReadResult): boolean =>
  isEmpty(parts) && warnings.some(({ skipped }) => skipped === 'view');

/** One file, or several that belong together. */
interface Reading extends Pick<ReadFile, 'lineage'> {
  readonly chosen: ChosenFile;
  readonly read: (request: Omit<ReadRequest, 'file' | 'report'>) => Promise<ReadResult>;
}

interface Opening extends FilesToRead {
  readonly open: (chosen: ChosenFile) => Promise<SourceFile>;
  /** Reports that a file is being read, and then its progress. */
  readonly tell: (file: SourceFile, index: number, count: number) => ReadRequest['report'];
}

const readOneByOne = ({ files, target, options, open, tell: reportFile }: Opening): readonly Reading[] => {
  const leading = options.combine ? files.slice(0, 1) : files;
  let all: Promise<readonly SourceFile[]> | undefined;
  // One that can't be opened fails when its turn comes.
  const openAll = () =>
    (all ??= Promise.all(files.map((each) => open(each).catch(() => []))).then((opened) => opened.flat()));
  return leading.map((chosen, index) => ({
    chosen,
    read: async (request) => {
      const file = await open(chosen);
      const combined = await Promise.all(files.slice(leading.length).map(open));
      const report = reportFile(file, index, leading.length);
      const reader = await readers[await findFormat(target, file, chosen.format)](options);
      return reader({ ...request, report, file, combined, openAll });
    },
  }));
};

const readTogether = async ({
  files,
  target,
  options,
  open,
  tell: reportFile,
}: Opening): Promise<readonly Reading[]> => {
  const { readScripts } = await import('../sql/readDdl.ts');
  const scripts = [...new Map(files.map((chosen) => [chosen.path, chosen])).values()];
  const readings = await readScripts(
    scripts.map((chosen) => ({ chosen, path: chosen.path, open: () => open(chosen) })),
    { target, options, report: (file, index) => void reportFile(file, index, scripts.length) },
  );
  return readings.map(({ file: { chosen }, folder, read }) => ({
    chosen,
    ...(folder && { lineage: { kind: 'ddl', path: folder } }),
    read: (request) => read({ ...request, report: () => {} }),
  }));
};

const withoutSettledWarnings = (outcomes: readonly FileOutcome[]): readonly FileOutcome[] => {
  const read = outcomes.flatMap((outcome) => ('result' in outcome ? (outcome.result.parts.collections ?? []) : []));
  const names = new Set(read.map(({ collectionName }) => collectionName));
  return outcomes.map((outcome) => {
    if (!('result' in outcome) || !outcome.result.warnings) return outcome;
    const warnings = outcome.result.warnings.filter(
      ({ missingEntity }) => missingEntity === undefined || !names.has(missingEntity),
    );
    return { ...outcome, result: { ...outcome.result, warnings } };
  });
};

const refuseToOpen = (reference: string) => Promise.reject(createReadFailure(`${reference} is not on the server.`));

/**
 * Whether nothing was read. A script may hold only the foreign keys of tables that are there already, or the indexes of
 * buckets.
 */
const isEmpty = ({
  buckets,
  collections,
  altered,
  renamed,
  droppedIds,
  views,
  definitions,
  relationships,
}: ModelParts): boolean =>
  [collections, altered, renamed, droppedIds, views, definitions, relationships].every((list) => !list?.length) &&
  !buckets?.some((bucket) => listRows(bucket.indexes).length > 0);

/**
 * A model with deeper nesting could be saved, but not opened again. Its own blocks and folders also take some levels.
 */
const isTooDeep = ({ collections, views, definitions }: ModelParts): boolean =>
  [collections, views, definitions].some((items) => exceeds(items, deepestLevel - 10));

const exceeds = (items: readonly TreeItem[] | undefined, levels: number): boolean =>
  items?.some(
    ({ properties, definitions }) =>
      levels === 0 || exceeds(properties, levels - 1) || exceeds(definitions?.properties, levels - 1),
  ) ?? false;

/** The first thing that was skipped mostly explains why nothing was read: the file is of another kind or dialect. */
const createEmptyFailure = (target: FilesToRead['target'], warnings: ReadResult['warnings'] = []): Error => {
  const nothing = getTargetText(target, 'MODAL_WINDOW___NO_DATA_TO_BE_IMPORTED');
  const [first] = warnings;
  const failure = createReadFailure(first ? `${nothing}. ${first.message}` : nothing, { place: first?.place });
  return Object.assign(failure, { type: 'warning' });
};
