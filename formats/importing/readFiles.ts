import { listRows } from '../../model/objects.ts';
import { isCancellation } from '../../common/cancellation.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import type { ChosenFile, FileOutcome, FilesToRead, ReadProgress } from './channels.ts';
import type { TreeItem } from '../../model/field.ts';
import { deepestLevel } from '../modelFile/settleShapes.ts';
import { createReadFailure, isReadFailure } from '../reading/readFailure.ts';
import type { ModelParts, ReadRequest, ReadResult, ReadWarning } from '../reading/reader.ts';
import { findFormat } from './findFormat.ts';
import { readers } from './readers.ts';
import type { SourceFile } from '../reading/sourceFile.ts';
import type { JoinedScripts, Script } from '../sql/joinedScripts.ts';

interface Surroundings extends Pick<ReadRequest, 'ask' | 'adaptSchema' | 'readByPlugin'> {
  readonly openFile: (path: string) => Promise<SourceFile>;
  readonly report: (progress: ReadProgress) => void;
}

/**
 * Hands each file to its reader. One that fails doesn't keep the others from being read: scripts are joined without it,
 * but in a folder for another database, that ends after a few.
 */
export const readFiles = async (
  request: FilesToRead,
  surroundings: Surroundings,
  attemptsToJoin = 5,
): Promise<readonly FileOutcome[]> => {
  const { target, model, options } = request;
  const { openFile, report, ...asking } = surroundings;
  const outcomes: FileOutcome[] = [];
  const earlier: ModelParts[] = [];
  const open = async ({ path, remoteName }: ChosenFile): Promise<SourceFile> => ({
    ...(await openFile(path)),
    ...(remoteName !== undefined && { name: remoteName, open: refuseToOpen }),
  });

  const { joined, undoing = [], databases, files } = await joinSqlScripts(request.files, open, attemptsToJoin > 0);
  if (databases) {
    for (const ofDatabase of databases) {
      outcomes.push(...(await readFiles({ ...request, files: ofDatabase }, surroundings, attemptsToJoin)));
    }
    return withWarnings(outcomes, undoing.map(describeUndoing));
  }
  const leading = options.combine ? files.slice(0, 1) : files;

  for (const [index, chosen] of leading.entries()) {
    try {
      const script = index === 0 ? joined : undefined;
      const file = { ...(await open(chosen)), ...(script && { readText: async () => script.text }) };
      const combined = await Promise.all(files.slice(leading.length).map(open));
      const reading = getText(target, 'IMPORT___READING', { name: file.name });
      const fraction = leading.length > 1 ? index / leading.length : undefined;
      report({ message: reading, fraction });

      const reader = await readers[await findFormat(target, file, chosen.format)](options);
      const tell = (progress: string) => report({ message: `${reading} ${progress}`, fraction });
      const read = await reader({
        file,
        combined,
        target,
        model,
        earlier: [...earlier],
        options,
        report: tell,
        ...asking,
      });
      const locate = (warning: ReadWarning) => ({ ...warning, place: script?.locate(warning.place ?? {}) });
      const result = script ? { ...read, warnings: read.warnings?.map(locate) ?? [] } : read;
      if (isEmpty(result.parts)) throw createEmptyFailure(target, result.warnings);
      if (isTooDeep(result.parts)) throw createReadFailure(getText(target, 'READING___TOO_DEEP'));

      earlier.push(result.parts);
      outcomes.push({ ...chosen, result });
    } catch (thrown) {
      if (isCancellation(thrown)) throw thrown;
      const error = isStackOverflow(thrown) ? createReadFailure(getText(target, 'READING___TOO_DEEP')) : thrown;
      // Of the records that an error holds, nothing crosses by itself.
      const told = isReadFailure(error) ? error.place : undefined;
      const place = (index === 0 && told && joined?.locate(told)) || told;
      if (index === 0 && joined) {
        const failed = request.files.filter(({ path }) => path === place?.file);
        const others = request.files.filter(({ path }) => path !== place?.file);
        const attemptsLeft = failed.length > 0 ? attemptsToJoin - 1 : 0;
        return [
          ...(await readFiles({ ...request, files: failed }, surroundings)),
          ...(await readFiles({ ...request, files: others }, surroundings, attemptsLeft)),
        ];
      }
      outcomes.push({ ...chosen, error: { ...toPlainError(error), place } });
    }
  }
  return withoutSettledWarnings(withWarnings(outcomes, undoing.map(describeUndoing)));
};

const describeUndoing = (file: string): ReadWarning => ({
  message: 'This script is left out: it takes back what the others do.',
  place: { file },
  skipped: 'script',
});

const withWarnings = (outcomes: readonly FileOutcome[], more: readonly ReadWarning[]): readonly FileOutcome[] => {
  const first = outcomes.find((outcome) => 'result' in outcome);
  return outcomes.map((outcome) =>
    outcome === first && 'result' in outcome
      ? { ...outcome, result: { ...outcome.result, warnings: [...more, ...(outcome.result.warnings ?? [])] } }
      : outcome,
  );
};

/** Several scripts may be one that somebody wrote piece by piece. */
const joinSqlScripts = async (
  files: readonly ChosenFile[],
  open: (file: ChosenFile) => Promise<SourceFile>,
  canJoin: boolean,
): Promise<SqlScripts> => {
  if (files.length < 2 || files.some(({ format }) => format !== 'ddl')) return { files };
  const { findDatabases, findUndoingScripts, joinScripts } = await import('../sql/joinedScripts.ts');
  const scripts = new Map<string, Script & ChosenFile>();
  const unreadable: ChosenFile[] = [];
  let size = 0;
  for (const chosen of files) {
    try {
      const file = await open(chosen);
      size += file.size;
      if (size > mostBytesJoined) return { files };
      scripts.set(chosen.path, { ...chosen, text: await file.readText() });
    } catch {
      // It is read once more by itself, and tells then what is wrong with it.
      unreadable.push(chosen);
    }
  }
  const undoing = findUndoingScripts([...scripts.values()]);
  const doing = [...scripts.values()].filter(({ path }) => !undoing.has(path));
  const joined = canJoin ? joinScripts(doing) : undefined;
  const databases = joined ? findDatabases(doing) : [];
  if (databases.length > 1) {
    const paths = databases.map((ofDatabase) => new Set(ofDatabase.map(({ path }) => path)));
    const chosen = paths.map((ofDatabase) => files.filter(({ path }) => ofDatabase.has(path)));
    return { files, undoing: [...undoing], databases: unreadable.length > 0 ? [...chosen, unreadable] : chosen };
  }
  return {
    files: joined
      ? [...files.filter(({ path }) => path === doing[0]?.path).slice(0, 1), ...unreadable]
      : files.filter(({ path }) => !undoing.has(path)),
    undoing: [...undoing],
    joined,
  };
};

/** No text can be much longer. */
const mostBytesJoined = 400_000_000;

interface SqlScripts {
  /** What is read one by one. The joined ones are read in place of the first of them. */
  readonly files: readonly ChosenFile[];
  readonly joined?: JoinedScripts | undefined;
  readonly undoing?: readonly string[];
  /** Each is read by itself, so that none takes the place of another's tables. */
  readonly databases?: readonly (readonly ChosenFile[])[];
}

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

/** A script may hold nothing but the foreign keys of tables that are there already, or the indexes of buckets. */
const isEmpty = ({ buckets, collections, views, definitions, relationships }: ModelParts): boolean =>
  [collections, views, definitions, relationships].every((list) => !list?.length) &&
  !buckets?.some((bucket) => listRows(bucket['indexes']).length > 0);

/** A model with these could be saved, but never opened again. Its own blocks and folders take some levels too. */
const isTooDeep = ({ collections, views, definitions }: ModelParts): boolean =>
  [collections, views, definitions].some((items) => exceeds(items, deepestLevel - 10));

const exceeds = (items: readonly TreeItem[] | undefined, levels: number): boolean =>
  items?.some(
    ({ properties, definitions }) =>
      levels === 0 || exceeds(properties, levels - 1) || exceeds(definitions?.properties, levels - 1),
  ) ?? false;

/** What was skipped first mostly tells why there is nothing: the file is of another kind, or of another dialect. */
const createEmptyFailure = (target: FilesToRead['target'], warnings: ReadResult['warnings'] = []): Error => {
  const nothing = getText(target, 'MODAL_WINDOW___NO_DATA_TO_BE_IMPORTED');
  const [first] = warnings;
  const failure = createReadFailure(first ? `${nothing}. ${first.message}` : nothing, { place: first?.place });
  return Object.assign(failure, { type: 'warning' });
};

/** Readers follow what a file nests or chains, and a file may do so thousands of times. */
const isStackOverflow = (error: unknown): boolean =>
  error instanceof RangeError && error.message.includes('call stack');
