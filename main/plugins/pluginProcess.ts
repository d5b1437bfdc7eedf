import { isCancellation } from '../../common/cancellation.ts';
import type { PluginCall, PluginProgress } from '../../common/channels/scripts.ts';
import { startWorker } from '../processes/startWorker.ts';

export interface PluginProcess {
  /** Runs one call. The next one may only start when it has ended. */
  call(request: PluginCall): Promise<unknown>;
  end(): void;
  hasEnded(): boolean;
}

interface PluginProcessOptions {
  readonly onProgress: (report: PluginProgress) => void;
  readonly findProxy?: ((address: string) => Promise<string | undefined>) | undefined;
  /** Milliseconds that a plugin may work without reporting progress. */
  readonly patience?: number;
}

/** Starts a process for a plugin's code. Whatever that code does, each call ends with its result or with an error. */
export const startPluginProcess = ({
  onProgress,
  findProxy,
  patience = 120_000,
}: PluginProcessOptions): PluginProcess => {
  const worker = startWorker({ name: 'feWorker', runsForeignCode: true });
  let timer: NodeJS.Timeout | undefined;
  let whyEnded: Error | undefined;
  worker.onClose((reason) => (whyEnded = reason));
  worker.listen('scripts:progress', (report) => {
    timer?.refresh();
    onProgress(report);
  });

  worker.answer('databases:findProxy', async ({ address }) => findProxy?.(address));

  const call = async (request: PluginCall): Promise<unknown> => {
    const silence = Promise.withResolvers<never>();
    timer = setTimeout(() => {
      silence.reject(new Error(`The plugin gave no answer for ${patience / 1000} seconds, and was stopped. ${advice}`));
      worker.close();
    }, patience);
    try {
      return await Promise.race([silence.promise, worker.request('scripts:callPlugin', request)]);
    } catch (error) {
      if (error !== whyEnded || isCancellation(error)) throw error;
      throw new Error(`The plugin ended before it had answered. ${advice}`, { cause: error });
    } finally {
      clearTimeout(timer);
      timer = undefined;
    }
  };

  return { call, end: () => worker.close(), hasEnded: () => whyEnded !== undefined };
};

const advice = 'Look for a newer version of it, or tell its maker.';
