/*
 * Writes a document inside a worker by running the window's own action there. The packed work is
 * split into a request and a state, a new window store starts from that state, and `writeDocument`
 * is dispatched to it. Its host reaches the application through `answeringItself`, while progress
 * goes back as pushed messages.
 */
import type { Handlers, Peer } from '../common/messages/peer.ts';
import type {} from '../ui/documents/channels.ts';
import { unpackWork } from '../ui/documents/documentWork.ts';
import { writeDocument } from '../ui/documents/writeDocument.ts';
import type { Host } from '../ui/host/host.ts';
import type { Progress } from '../ui/frame/longRun/longRun.ts';
import { createWindowStore } from '../ui/store/store.ts';
import { serveWorker } from './serveWorker.ts';
import { temporaryTexts } from './temporaryTexts.ts';

/** In milliseconds. A window draws no faster. */
const reportInterval = 100;

const answeringItself = (application: Peer): Peer => ({
  ...application,
  request: (channel, ...words) => {
    // A channel that `temporaryTexts` handles is answered here without a message to the
    // application. Such a handler gets the first word of the request and the application itself.
    const own = (temporaryTexts as Partial<Handlers>)[channel];
    return own ? Promise.resolve(own(words[0] as never, application)) : application.request(channel, ...words);
  },
});

serveWorker({
  'documents:write': async (work, application) => {
    // With -Infinity the first report passes, whatever the clock says. Reports that come too early
    // are dropped, not delayed, so the last one may never arrive.
    let reportedAt = -Infinity;
    const report = (progress: Progress) => {
      if (performance.now() - reportedAt < reportInterval) return;
      reportedAt = performance.now();
      application.push('documents:progress', progress);
    };
    const { request, state } = unpackWork(work);
    const nobodyLooks = () => {};
    const host: Host = {
      main: answeringItself(application),
      start: work.start,
      holdClosing: nobodyLooks,
      setTitle: nobodyLooks,
      onAppearanceOfSystem: nobodyLooks,
      onActivation: nobodyLooks,
      onInput: nobodyLooks,
    };
    const { dispatch } = createWindowStore({ services: { host }, preloadedState: state });
    // A cancellation ends this process, so the signal is never used.
    await dispatch(writeDocument(request, { signal: new AbortController().signal, report }));
  },
});
