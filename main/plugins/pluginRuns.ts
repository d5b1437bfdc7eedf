import type { PluginCall, PluginProgress } from '../../common/channels/scripts.ts';
import { startPluginProcess, type PluginProcess } from './pluginProcess.ts';

/** Milliseconds after which a process that was started in advance ends if it isn't used. */
const longestWait = 120_000;

/**
 * The plugin calls of one window, each run in a process of its own. A process takes longer to start than most scripts
 * need, so one can be started in advance. It hasn't loaded any plugin's code yet.
 */
export const createPluginRuns = (
  onProgress: (report: PluginProgress) => void,
  findProxy?: (address: string) => Promise<string | undefined>,
) => {
  const runs = new Map<string, PluginProcess>();
  let ready: PluginProcess | undefined;
  let timer: NodeJS.Timeout | undefined;

  const takeReadyProcess = (): PluginProcess | undefined => {
    const taken = ready?.hasEnded() ? undefined : ready;
    ready = undefined;
    clearTimeout(timer);
    return taken;
  };
  const getProcess = (): PluginProcess => takeReadyProcess() ?? startPluginProcess({ onProgress, findProxy });

  return {
    expect: (): void => {
      ready = getProcess();
      timer = setTimeout(() => takeReadyProcess()?.end(), longestWait).unref();
    },
    call: (call: PluginCall): Promise<unknown> => {
      const run = runs.get(call.runId) ?? getProcess();
      runs.set(call.runId, run);
      return run.call(call);
    },
    end: (runId: string): void => {
      runs.get(runId)?.end();
      runs.delete(runId);
    },
    endAll: (): void => {
      takeReadyProcess()?.end();
      for (const run of runs.values()) run.end();
    },
  };
};
