/*
 * Makes a documentation of the open model and writes it to the requested path. A temporary folder
 * and a shelf inside it come first, then the scope, the listings and the texts, then the file, and
 * the folder is removed at the end in any case. Both halves of the work report to one progress
 * bar: the preparation fills it up to the share of the text, the saving fills the rest.
 */
import { createBreather } from '../../common/breathe.ts';
import type {} from '../../common/channels/pages.ts';
import { getText } from '../../config/texts/getText.ts';
import { getChosen } from '../../formats/documentation/content/scope.ts';
import type { DocumentationSelection, DocumentFormat, DocumentPaper } from '../../formats/documentation/request.ts';
import { createShelf, type Shelf } from '../../formats/documentation/shelf.ts';
import { writeDocumentation, type Documentation } from '../../formats/documentation/writeDocumentation.ts';
import type { NameKind } from '../../modelling/labels/objectName.ts';
import { getDiagramSource } from '../editing/diagramViews/diagramSource.ts';
import type { LongRun } from '../frame/longRun/longRun.ts';
import { savePdf } from '../frame/longRun/savePdf.ts';
import type { DocumentationOptions } from '../store/documentationOptions.ts';
import type { Thunk } from '../store/store.ts';
import { logTitle, writeListings } from './listings.ts';
import { readLogo } from './readLogo.ts';
import { findFormerPictures, getPictureFolder, savePictures } from './savePictures.ts';

export interface DocumentRequest {
  readonly format: DocumentFormat;
  readonly path: string;
  readonly selection: DocumentationSelection;
  readonly options: DocumentationOptions;
  readonly displayName?: NameKind | undefined;
  readonly paper?: DocumentPaper | undefined;
}

/**
 * Makes the document and its file, in a process that no window lives in: it may take long, and much memory. What is
 * finished goes to a folder, piece by piece. After a failure or a cancel the old file is as it was.
 */
export const writeDocument = (request: DocumentRequest, run: LongRun): Thunk<Promise<void>> =>
  async function writeDocumentAction(dispatch, _getState, { host: { main, start } }) {
    const folder = await main.request('files:createTemporaryFolder');
    const pathOf = (name: string) => `${folder}${start.pathSeparator}${name}`;
    // The shelf's pages lie in the temporary folder, so everything that reads them has to finish
    // before the folder is removed below.
    const shelf = createShelf({
      write: (page, text) => main.request('files:writeTemporary', { path: pathOf(`page-${page}`), text }),
      read: (page) => main.request('files:readTemporary', { path: pathOf(`page-${page}`) }),
    });
    try {
      const documentation = await dispatch(makeDocumentation(request, shelf, run));
      await dispatch(saveDocument(request, documentation, { ...run, pathOf }));
    } finally {
      // A failed removal is ignored: it must neither spoil a finished document nor replace the
      // error that led here.
      await main.request('files:removeTemporaryFolder', { path: folder }).catch(() => {});
    }
  };

/** The share of the progress bar for all that comes before the file. Printing a PDF takes far longer than that. */
const getShareOfText = (format: DocumentFormat): number => (format === 'pdf' ? 0.2 : 0.8);

interface Saving extends LongRun {
  readonly pathOf: (name: string) => string;
}

/**
 * Three ways lead to a file: a PDF is printed from one HTML text, HTML is joined from pieces, and
 * the other formats are joined from pieces after their pictures have been saved.
 */
const saveDocument = (
  { format, path }: DocumentRequest,
  { texts, textCount, bookmarks, pictures }: Documentation,
  { signal, report, pathOf }: Saving,
): Thunk<Promise<void>> =>
  async function saveDocumentAction(dispatch, _getState, { host: { main } }) {
    const share = getShareOfText(format);
    signal.throwIfAborted();
    report({ message: getText('DOCUMENTATION___PROGRESS_WRITING', { path }), fraction: share });
    // For a PDF, half of the saving shows as 0.2 + 0.8 * 0.5 = 0.6, for other formats as 0.9. The
    // limit keeps the bar from passing its end if there are more texts than were counted.
    const onProgress = (fraction: number) => report({ fraction: share + (1 - share) * Math.min(1, fraction) });
    if (format === 'pdf') {
      const parts: string[] = [];
      for await (const text of texts) parts.push(text);
      return dispatch(savePdf({ path, html: parts.join(''), bookmarks, onProgress }, signal));
    }
    const pieces: string[] = [];
    let done = 0;
    // Each piece is on disk before the next is gathered, so only about one piece is in memory
    // here.
    for await (const list of joinToPieces(texts)) {
      signal.throwIfAborted();
      // Counts texts, not letters, because `textCount` does too.
      onProgress((done += list.length) / textCount);
      const piece = pathOf(`piece-${pieces.length}`);
      // Joined, since each of the list's thousands of texts would be written on its own otherwise.
      await main.request('files:writeTemporary', { path: piece, text: list.join('') });
      // Added after the write, since the length of the list gives the next piece its number. The
      // list keeps the order of the document.
      pieces.push(piece);
    }
    signal.throwIfAborted();
    if (format === 'html') return main.request('pages:joinHtml', { path, pieces });
    const saved = pictures && (await dispatch(savePictures(path, pictures, signal)));
    // Has to come before the join, because it reads the old document to find its logo. The
    // pictures it finds are removed only after the join, so a failed join doesn't cost the old
    // document these files.
    const former = saved ? await dispatch(findFormerPictures(path, saved)) : [];
    await main.request('files:join', { path, pieces, chosen: 'file' });
    for (const picture of former) await main.request('files:remove', { path: picture });
  };

/** In letters. */
const pieceLength = 4_000_000;

/**
 * Cuts after the text that reaches the limit, never inside one: texts of 3, 2 and 1 million
 * letters give a piece of 5 million and one of 1 million.
 */
async function* joinToPieces(texts: AsyncIterable<string>): AsyncGenerator<readonly string[]> {
  let piece: string[] = [];
  let length = 0;
  for await (const text of texts) {
    piece.push(text);
    length += text.length;
    if (length < pieceLength) continue;
    yield piece;
    // A new array, since the receiver still holds the one it was given.
    piece = [];
    length = 0;
  }
  // Comes even if it is empty, so there is at least one piece to join.
  yield piece;
}

const makeDocumentation = (
  { format, path, selection, options, displayName, paper }: DocumentRequest,
  shelf: Shelf,
  { signal, report }: LongRun,
): Thunk<Promise<Documentation>> =>
  async function makeDocumentationAction(dispatch, getState, { host }) {
    const open = getDiagramSource(getState());
    // Replaces the whole naming convention, but in a copy: the options in the store stay as they
    // are.
    const source = displayName ? { ...open, options: { ...open.options, namingConvention: { displayName } } } : open;
    const breathe = createBreather(signal);
    // Listings and texts get equal parts of what precedes the file: 0.1 each for a PDF, 0.4 each
    // otherwise.
    const half = getShareOfText(format) / 2;
    const chosen = getChosen({ source, selection });
    const listings = await dispatch(
      writeListings(
        { chosen, options, shelf },
        {
          signal,
          report: ({ fraction = 0, ...progress }) => report({ ...progress, fraction: half * fraction }),
        },
      ),
    );

    return writeDocumentation({
      format,
      paper,
      source,
      selection,
      options,
      shelf,
      listings,
      logo: await dispatch(readLogo(options.documentationLogo)),
      pictureFolder: getPictureFolder(path),
      filePath: getState().openFile.path,
      printedOn: new Date().toLocaleDateString('en-GB', { dateStyle: 'long' }),
      log: (kind, data) => host.main.push('log:write', { kind, title: logTitle, data }),
      progress: async (name, fraction) => {
        // Continues where the listings ended: outside of PDF, a fraction of 0.5 shows as 0.4 * 1.5
        // = 0.6.
        report({
          message: getText('DOCUMENTATION___PROGRESS_OBJECT', { name }),
          fraction: half * (1 + fraction),
        });
        await breathe();
      },
    });
  };
