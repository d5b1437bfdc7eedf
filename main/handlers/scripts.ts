import type { ScriptChannels } from '../../common/channels/scripts.ts';
import type { Handlers, Peer } from '../../common/messages/peer.ts';
import { startEngineeringLog } from '../log/engineeringLog.ts';
import { startPluginProcess, type PluginProcess } from '../plugins/pluginProcess.ts';
import { readApplicationVersion } from '../version.ts';

export const createHandlers = (): Handlers<Exclude<keyof ScriptChannels, 'scripts:progress'>> => {
  const runs = new Map<string, PluginProcess>();
  const endRun = (runId: string): void => {
    runs.get(runId)?.end();
    runs.delete(runId);
  };
  const startRun = (runId: string, window: Peer): PluginProcess => {
    const run = startPluginProcess({ onProgress: (report) => window.push('scripts:progress', report) });
    runs.set(runId, run);
    window.onClose(() => endRun(runId));
    return run;
  };

  return {
    'scripts:startLog': (facts) =>
      startEngineeringLog('forwardEngineering', { ...facts, appVersion: readApplicationVersion().text }),
    'scripts:callPlugin': (call, window) => (runs.get(call.runId) ?? startRun(call.runId, window)).call(call),
    'scripts:endRun': ({ runId }) => endRun(runId),
  };
};
