/*
 * Writes the pages of a document to an HTML file or a PDF. HTML is streamed from pieces on the
 * disk, while a PDF run reports its progress and can be cancelled by its id.
 */
import { readFile } from 'node:fs/promises';
import { createCancellation } from '../../common/cancellation.ts';
import type { PageChannels } from '../../common/channels/pages.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { readInTurn } from '../files/readInTurn.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';
import { embedFonts, findLetters } from '../pages/embedFonts.ts';
import { writePdf } from '../pages/writePdf.ts';

async function* joinHtml([first = '', ...others]: readonly string[]): AsyncGenerator<Uint8Array> {
  const letters = new Set<string>();
  // The pieces are read twice. The first piece is written first and gets the fonts, so the letters
  // of the others must be known before anything is yielded.
  for await (const piece of readInTurn(others)) for (const letter of findLetters(piece.toString())) letters.add(letter);
  yield Buffer.from(await embedFonts(await readFile(first, 'utf8'), letters));
  yield* readInTurn(others);
}

export const createHandlers = (): Handlers<Exclude<keyof PageChannels, 'pages:progress'>> => {
  const runs = new Map<string, AbortController>();
  const cancel = (runId: string) => runs.get(runId)?.abort(createCancellation());

  return {
    'pages:joinHtml': ({ path, pieces }) => writeWholeFile(path, joinHtml(pieces), { chosen: 'file' }),
    'pages:writePdf': ({ runId, ...request }, window) => {
      const controller = new AbortController();
      runs.set(runId, controller);
      // Closing the window cancels its run. Once a run has settled its id is gone from the map,
      // and cancelling does nothing.
      window.onClose(() => cancel(runId));
      const onProgress = (fraction: number) => window.push('pages:progress', { runId, fraction });
      return writePdf({ ...request, onProgress }, controller.signal).finally(() => runs.delete(runId));
    },
    'pages:cancel': ({ runId }) => cancel(runId),
  };
};
