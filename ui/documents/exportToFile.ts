import { createBreather } from '../../common/breathe.ts';
import type {} from '../../common/channels/pages.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import { getChosen } from '../../formats/documentation/content/scope.ts';
import type { DocumentationSelection, DocumentFormat } from '../../formats/documentation/request.ts';
import { writeDocumentation, type Documentation } from '../../formats/documentation/writeDocumentation.ts';
import { ownValue } from '../../model/objects.ts';
import type { NameKind } from '../../modelling/labels/objectName.ts';
import { getDiagramSource } from '../editing/diagramViews/diagramSource.ts';
import { runLong, type LongRun } from '../frame/longRun/longRun.ts';
import { savePdf } from '../frame/longRun/savePdf.ts';
import { documentationOptions, type DocumentationOptions } from '../store/documentationOptions.ts';
import type { Thunk } from '../store/store.ts';
import { logTitle, writeListings } from './listings.ts';

export interface ExportRequest {
  readonly format: DocumentFormat;
  readonly path: string;
  readonly selection: DocumentationSelection;
  readonly openDoc: boolean;
  /** In place of what the person has set. */
  readonly options?: Partial<DocumentationOptions>;
  readonly displayName?: NameKind;
}

/** Writes the documentation of the open model, for a dialog or a command. False after a cancel: the old file stays. */
export const exportToFile = (request: ExportRequest): Thunk<Promise<boolean>> =>
  async function exportToFileAction(dispatch, getState, { host: { main } }) {
    const { format, path } = request;
    if ((await main.request('files:describe', { path }))?.isFolder) {
      throw new Error(getText(undefined, 'DOCUMENTATION___IS_FOLDER', { path }));
    }
    const options = { ...documentationOptions.get(getState()), ...request.options };
    const write = async (long: LongRun): Promise<true> => {
      const run = withTimeLimit(long, options.timeLimit);
      try {
        await dispatch(saveDocument(request, await dispatch(writeText(request, options, run)), run));
        return true;
      } catch (error) {
        run.signal.throwIfAborted();
        const isTooLarge = format === 'pdf' && /Printing failed|Target closed/.test(toPlainError(error).message);
        if (!isTooLarge) throw error;
        throw new Error(getText(undefined, 'DOCUMENTATION___ERROR_GENERATING_PDF_MESSAGE_BIG_FILE'), { cause: error });
      } finally {
        run.end();
      }
    };

    const isWritten = await dispatch(runLong({ title: getText(undefined, 'DOCUMENTATION___PROGRESS_TITLE') }, write));
    if (isWritten && request.openDoc) await main.request('links:openPath', { path });
    return isWritten === true;
  };

/** How much of the bar the text takes. Printing takes far longer than all before it. */
const getShareOfText = (format: DocumentFormat): number => (format === 'pdf' ? 0.2 : 0.95);

const saveDocument = (
  { format, path }: ExportRequest,
  { chunks, bookmarks }: Documentation,
  { signal, report }: LongRun,
): Thunk<Promise<void>> =>
  function saveDocumentAction(dispatch, _getState, { host: { main } }) {
    const share = getShareOfText(format);
    signal.throwIfAborted();
    report({ message: getText(undefined, 'DOCUMENTATION___PROGRESS_WRITING', { path }), fraction: share });
    if (format === 'html') return main.request('pages:writeHtml', { path, chunks });
    if (format === 'md') return main.request('files:writeText', { path, text: chunks });

    const onProgress = (fraction: number) => report({ fraction: share + (1 - share) * fraction });
    return dispatch(savePdf({ path, html: chunks.join(''), bookmarks, onProgress }, signal));
  };

/** A run that also stops when its time is up. That is a failure, and says so. */
const withTimeLimit = ({ signal, report }: LongRun, timeLimit: number): LongRun & { readonly end: () => void } => {
  const controller = new AbortController();
  const late = new Error(getText(undefined, 'DOCUMENTATION___TIME_IS_UP', { timeLimit }));
  const timer = setTimeout(() => controller.abort(late), Math.min(timeLimit, 2 ** 31 - 1));
  signal.addEventListener('abort', () => controller.abort(signal.reason));
  return { signal: controller.signal, report, end: () => clearTimeout(timer) };
};

const writeText = (
  { format, selection, displayName }: ExportRequest,
  options: DocumentationOptions,
  { signal, report }: LongRun,
): Thunk<Promise<Documentation>> =>
  async function writeTextAction(dispatch, getState, { host }) {
    const open = getDiagramSource(getState());
    const source = displayName ? { ...open, options: { ...open.options, namingConvention: { displayName } } } : open;
    const breathe = createBreather(signal);
    const half = getShareOfText(format) / 2;
    const chosen = getChosen({ source, selection });
    const listings = await dispatch(
      writeListings(chosen, options, {
        signal,
        report: ({ fraction = 0, ...progress }) => report({ ...progress, fraction: half * fraction }),
      }),
    );

    return writeDocumentation({
      format,
      source,
      selection,
      options,
      listings,
      logo: await dispatch(readLogo(options.documentationLogo)),
      filePath: getState().openFile.path,
      printedOn: new Date().toLocaleDateString('en-GB', { dateStyle: 'long' }),
      log: (kind, data) => host.main.push('log:write', { kind, title: logTitle, data }),
      progress: (name, fraction) => {
        report({
          message: getText(undefined, 'DOCUMENTATION___PROGRESS_OBJECT', { name }),
          fraction: half * (1 + fraction),
        });
        return breathe();
      },
    });
  };

const imageTypes = {
  svg: 'svg+xml',
  png: 'png',
  jpg: 'jpeg',
  jpeg: 'jpeg',
  gif: 'gif',
  webp: 'webp',
  bmp: 'bmp',
  ico: 'x-icon',
};

/** A logo that can't be read costs no document. Only an image goes into it: others will get the file. */
export const readLogo = (path: string): Thunk<Promise<string | undefined>> =>
  async function readLogoAction(_dispatch, _getState, { host }) {
    if (!path) return undefined;
    const type = ownValue(imageTypes, path.split('.').at(-1)?.toLowerCase() ?? '');
    const bytes = type && (await host.main.request('files:readBytes', { path }).catch(() => undefined));
    if (bytes) return `data:image/${type};base64,${bytes}`;

    const problem = `Unable to read the logo ${path}`;
    host.main.push('log:write', { kind: 'info', title: 'Documentation', data: problem });
    host.unattended?.warn(problem);
    return undefined;
  };
