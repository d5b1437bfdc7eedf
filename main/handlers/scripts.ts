import type { ScriptChannels } from '../../common/channels/scripts.ts';
import { memoize } from '../../common/memoize.ts';
import type { Handlers, Peer } from '../../common/messages/peer.ts';
import { startEngineeringLog } from '../log/engineeringLog.ts';
import { startPluginProcess, type PluginProcess } from '../plugins/pluginProcess.ts';
import { readApplicationVersion } from '../version.ts';

export const createHandlers = (): Handlers<Exclude<keyof ScriptChannels, 'scripts:progress'>> => ({
  'scripts:startLog': (facts) =>
    startEngineeringLog('forwardEngineering', { ...facts, appVersion: readApplicationVersion().text }),
  'scripts:callPlugin': (call, window) => {
    const run =
      runsOf(window).get(call.runId) ??
      startPluginProcess({ onProgress: (report) => window.push('scripts:progress', report) });
    runsOf(window).set(call.runId, run);
    return run.call(call);
  },
  'scripts:endRun': ({ runId }, window) => {
    runsOf(window).get(runId)?.end();
    runsOf(window).delete(runId);
  },
});

/** They end with their window, at the latest. */
const runsOf = memoize((window: Peer) => {
  const runs = new Map<string, PluginProcess>();
  window.onClose(() => runs.forEach((run) => run.end()));
  return runs;
});
