/*
 * Turns a path or fetched text into a document to show, or tells the person why that failed.
 * readModel starts tryToRead as a long run and acts on the kind of reading it gets: a document
 * goes back to the caller, a problem is shown, a needed plugin may lead to another attempt.
 * tryToRead gets the text, parses it in slices and has missing boxes arranged. The open model
 * isn't replaced here; that is left to the caller.
 */
import type {} from '../../../common/channels/files.ts';
import type { LogRecord } from '../../../common/channels/log.ts';
import { assertNever } from '../../../common/assertNever.ts';
import { createBreather, inSlices } from '../../../common/breathe.ts';
import { isCancellation } from '../../../common/cancellation.ts';
import { getFileName } from '../../../common/fileName.ts';
import { toPlainError } from '../../../common/messages/plainError.ts';
import { getText } from '../../../config/texts/getText.ts';
import { runHook } from '../../frame/hook.ts';
import { runLong, type LongRunRequest } from '../../frame/longRun/longRun.ts';
import type { Thunk } from '../../store/store.ts';
import { hasConflictMarkers } from '../../../formats/modelFile/parseModelFile.ts';
import { readModelInSlices, type ModelReading } from '../../../formats/modelFile/readModelFile.ts';
import { pluginNeeded, type FetchedModel } from '../hooks.ts';
import { removeWrongPathFromRecentFiles } from '../recent/recentFiles.ts';
import { repairDiagramViews } from '../../../formats/modelFile/repairs/repairDiagramViews.ts';
import { showProblem } from '../../frame/dialogs/messageBox.ts';

type ReadDocument = Extract<ModelReading, { readonly kind: 'document' }>;

export interface ReadModel extends Pick<ReadDocument, 'document' | 'lost' | 'unsound'> {
  /** When the file was last changed before this text was read. */
  readonly changedAt?: number | undefined;
  /** The path of a file as the disk spells it, whatever was typed. */
  readonly path?: string | undefined;
}

/** The path of a file, or what was fetched. */
export type ModelOrigin = string | FetchedModel;

export const nameOrigin = (origin: ModelOrigin): string => (typeof origin === 'string' ? origin : origin.name);

/** Reads a whole document. Where that isn't possible the person is told why, and nothing comes back. */
export const readModel = (origin: ModelOrigin): Thunk<Promise<ReadModel | undefined>> =>
  async function readModelAction(dispatch) {
    const reading = await dispatch(
      runLong(describeOpening(origin), ({ signal }) => dispatch(tryToRead(origin, signal))),
    );
    switch (reading?.kind) {
      case 'document':
        return reading;
      case 'problem':
        await dispatch(showProblem(title, `${reading.message}\n${nameOrigin(origin)}`));
        return undefined;
      case 'missingPlugin':
      case 'oldPlugin':
        // One handler that answers true is enough to read the origin again from the start, with
        // the targets that the store has by then. Without one, opening ends with no further
        // message.
        return (await Promise.all(dispatch(runHook(pluginNeeded, reading)))).includes(true)
          ? dispatch(readModel(origin))
          : undefined;
      // The long run gave no reading, so there is nothing to tell.
      case undefined:
        return undefined;
      default:
        // A new kind of reading without a case of its own fails to compile here.
        return assertNever(reading);
    }
  };

const title = getText('MODAL_WINDOW___ERROR_OPENING_FILE');

/**
 * For "/models/shop.json" the middle part of the message is "shop".
 */
const describeOpening = (origin: ModelOrigin): LongRunRequest => ({
  title: getText('WELCOME_PAGE___OPEN_MODEL'),
  message: [
    getText('FULL_PAGE_LOADER_MODEL'),
    getFileName(nameOrigin(origin)).replace(/\.json$/, ''),
    getText('FULL_PAGE_LOADER_IS_OPENING'),
  ].join(' '),
});

/**
 * Failures with a code come back as a problem, so the caller decides whether to show them.
 * Cancellations and errors without a code are thrown.
 */
export const tryToRead = (origin: ModelOrigin, signal?: AbortSignal): Thunk<Promise<ModelReading & FileState>> =>
  async function tryToReadAction(dispatch, getState, { host }) {
    try {
      const { text, ...file } = await dispatch(readText(origin));
      const log = (record: LogRecord) => host.main.push('log:write', record);
      const onFailure = (error: unknown) => log({ kind: 'error', title: 'Reading a model', data: toPlainError(error) });
      const breathe = createBreather(signal);
      const reading = await inSlices(readModelInSlices(text, getState().targets, { onFailure, log }), breathe);
      // The signal may be aborted after the last pause between slices; without this check a
      // cancelled reading would still go on to be arranged.
      signal?.throwIfAborted();
      return { ...(await dispatch(arrangeUnplaced(reading))), ...file };
    } catch (error) {
      const { code, message } = error as Error & { readonly code?: string };
      // Cancellation needs its own check, since an abort error can carry a code too and would
      // otherwise be shown as a problem.
      if (code === undefined || isCancellation(error)) throw error;
      if (code === 'EACCES' || code === 'EPERM') {
        return { kind: 'problem', message: getText('MODAL_WINDOW___ERROR_UNREADABLE_FILE') };
      }
      if (code === 'EISDIR') return { kind: 'problem', message: getText('MODAL_WINDOW___MODEL_IS_FOLDER') };
      if (code !== 'ENOENT') return { kind: 'problem', message };

      // Only ENOENT gets this far. A file that is merely unreadable keeps its place among the
      // recent files.
      dispatch(removeWrongPathFromRecentFiles(nameOrigin(origin)));
      return { kind: 'problem', message: getText('MODAL_WINDOW___THERE_IS_NO_FILE') };
    }
  };

type FileState = Pick<ReadModel, 'changedAt' | 'path'>;
type ReadText = Pick<FetchedModel, 'text'> & FileState;

/**
 * Fetched text has neither a path nor a time of change, so both stay undefined.
 */
const readText = (origin: ModelOrigin): Thunk<Promise<ReadText>> =>
  typeof origin === 'string' ? readWhenMerged(origin) : () => Promise.resolve({ text: origin.text });

/** In milliseconds. */
const timeToMerge = 2000;

/** Conflicts that a merge tool is solving at this moment are gone at a second look. */
const readWhenMerged = (path: string): Thunk<Promise<ReadText>> =>
  async function readWhenMergedAction(_dispatch, _getState, { host }) {
    const read = async () => {
      // Asked before the text is read: if somebody writes the file in between, the time is too old
      // rather than too new, and the change can still be noticed later. A failure here is ignored,
      // as reading the text reports its own.
      const file = await host.main.request('files:describe', { path }).catch(() => undefined);
      return {
        changedAt: file?.changedAt,
        path: file?.path,
        text: await host.main.request('files:readText', { path }),
      };
    };
    const logTitle = (title: string) => host.main.push('log:write', { kind: 'info', title, data: path });
    const first = await read();
    // The plain search is cheap and spares most files the closer look.
    if (!first.text.includes('\n<<<<<<<') || !hasConflictMarkers(first.text)) return first;

    logTitle('Model appears to have merge conflicts, waiting 2 seconds to verify');
    await new Promise<void>((resolve) => setTimeout(resolve, timeToMerge));
    // Describes the file anew as well, so that the time fits the second text. That text is
    // returned even if it still has markers.
    const second = await read();
    logTitle(
      `Verified merge conflicts after delay: ${hasConflictMarkers(second.text) ? 'conflicts confirmed' : 'no conflicts found'}`,
    );
    return second;
  };

/** A file from a script or another tool may have no boxes. */
const arrangeUnplaced = (reading: ModelReading): Thunk<Promise<ModelReading>> =>
  async function arrangeUnplacedAction(dispatch) {
    if (reading.kind !== 'document' || !reading.toArrange) return reading;
    // Loaded only when a file lacks boxes, so other models open without it.
    const { arrangeNewObjects } = await import('../../editing/diagramViews/arrangeNewObjects.ts');
    const arranged = await dispatch(arrangeNewObjects({ model: reading.document.model, layout: reading.toArrange }));
    // Only the document is exchanged; what was lost or unsound in the reading is still reported.
    return { ...reading, document: repairDiagramViews(arranged) };
  };
