import { createCancellation } from '../../common/cancellation.ts';
import type { PageChannels } from '../../common/channels/pages.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';
import { embedFonts } from '../pages/embedFonts.ts';
import { writePdf } from '../pages/writePdf.ts';

export const createHandlers = (): Handlers<Exclude<keyof PageChannels, 'pages:progress'>> => {
  const runs = new Map<string, AbortController>();
  const cancel = (runId: string) => runs.get(runId)?.abort(createCancellation());

  return {
    'pages:writeHtml': async ({ path, chunks: [first = '', ...others] }) =>
      writeWholeFile(path, [await embedFonts(first, others), ...others]),
    'pages:writePdf': ({ runId, ...request }, window) => {
      const controller = new AbortController();
      runs.set(runId, controller);
      window.onClose(() => cancel(runId));
      const onProgress = (fraction: number) => window.push('pages:progress', { runId, fraction });
      return writePdf({ ...request, onProgress }, controller.signal).finally(() => runs.delete(runId));
    },
    'pages:cancel': ({ runId }) => cancel(runId),
  };
};
