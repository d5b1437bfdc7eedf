/*
 * Answers a window's requests about engineering scripts and plugin runs. Expecting, calling and
 * ending a run all go to one set of runs per window, which is made when the first of these
 * requests arrives. Progress travels the other way, pushed to the window that owns the runs, which
 * is why it has no handler here.
 */
import type { ScriptChannels } from '../../common/channels/scripts.ts';
import { memoize } from '../../common/memoize.ts';
import type { Handlers, Peer } from '../../common/messages/peer.ts';
import { createProxyFinder } from '../databases/proxyFinder.ts';
import { startEngineeringLog } from '../log/engineeringLog.ts';
import type { HandlerContext } from '../mainProcess.ts';
import { createPluginRuns } from '../plugins/pluginRuns.ts';
import { getApplicationFacts } from '../applicationFacts.ts';

export const createHandlers = ({
  loadHttp,
}: HandlerContext): Handlers<Exclude<keyof ScriptChannels, 'scripts:progress'>> => {
  /** The runs of a window, which end with it at the latest. */
  const runsOf = memoize((window: Peer) => {
    const runs = createPluginRuns((report) => window.push('scripts:progress', report), createProxyFinder(loadHttp));
    // Registered where the runs are made, so a window that never asks for a run gets no listener.
    window.onClose(runs.endAll);
    return runs;
  });

  return {
    'scripts:startLog': (facts) => startEngineeringLog('forwardEngineering', { ...facts, ...getApplicationFacts() }),
    'scripts:expectRun': (_request, window) => runsOf(window).expect(),
    'scripts:callPlugin': (call, window) => runsOf(window).call(call),
    'scripts:endRun': ({ runId }, window) => runsOf(window).end(runId),
  };
};
