/*
 * Runs imports in a worker. `readFiles` does the reading, and gets from here what it needs from
 * outside: opening files, plugins, questions to the application and reports. The target arrives
 * serialized and must be restored first.
 */
import { deserializeTarget } from '../config/registry/serializeTarget.ts';
import { readFiles } from '../formats/importing/readFiles.ts';
import { readers } from '../formats/importing/readers.ts';
import { openSourceFile } from './openSourceFile.ts';
import { adaptSchema } from './plugins/adaptSchema.ts';
import { serveWorker } from './serveWorker.ts';

/** In milliseconds. Readers report every statement, which is faster than anybody can read. */
const reportInterval = 50;

serveWorker({
  'importing:loadReader': async ({ format, ...options }) => void (await readers[format](options)),
  'importing:read': (request, asking) => {
    // Each import starts its own clock, and its first report is sent at once. With reports at 0,
    // 20 and 60 ms, the second is dropped and the third is sent.
    let reportedAt = -Infinity;
    return readFiles(
      { ...request, target: deserializeTarget(request.target) },
      {
        openFile: openSourceFile,
        adaptSchema: (named) => adaptSchema(named, request, asking),
        readByPlugin: async (reading) => (await import('./plugins/readByPlugin.ts')).readByPlugin(reading, asking),
        ask: (question) => asking.request('importing:question', question),
        report: (progress) => {
          if (performance.now() - reportedAt < reportInterval) return;
          reportedAt = performance.now();
          asking.push('importing:progress', progress);
        },
      },
    );
  },
});
