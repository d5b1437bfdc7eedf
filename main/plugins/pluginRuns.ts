import type { PluginCall, PluginProgress } from '../../common/channels/scripts.ts';
import { startPluginProcess, type PluginProcess } from './pluginProcess.ts';

/** In milliseconds: how long a process that was started ahead waits for its run. */
const longestWait = 120_000;

/**
 * The runs of one window, each in a process of its own. Starting one takes longer than most scripts do, so one may
 * stand ready. That one has none of a plugin's code in it yet.
 */
export const createPluginRuns = (
  onProgress: (report: PluginProgress) => void,
  findProxy?: (address: string) => Promise<string | undefined>,
) => {
  const runs = new Map<string, PluginProcess>();
  let ready: PluginProcess | undefined;
  let timer: NodeJS.Timeout | undefined;

  const takeReady = (): PluginProcess | undefined => {
    const taken = ready?.hasEnded() ? undefined : ready;
    ready = undefined;
    clearTimeout(timer);
    return taken;
  };
  const takeProcess = (): PluginProcess => takeReady() ?? startPluginProcess({ onProgress, findProxy });

  return {
    expect: (): void => {
      ready = takeProcess();
      timer = setTimeout(() => takeReady()?.end(), longestWait).unref();
    },
    call: (call: PluginCall): Promise<unknown> => {
      const run = runs.get(call.runId) ?? takeProcess();
      runs.set(call.runId, run);
      return run.call(call);
    },
    end: (runId: string): void => {
      runs.get(runId)?.end();
      runs.delete(runId);
    },
    endAll: (): void => {
      takeReady()?.end();
      for (const run of runs.values()) run.end();
    },
  };
};
