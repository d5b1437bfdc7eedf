/*
 * Answers two requests about sample data, and loads the code for each only when it is needed.
 */
import type {} from '../common/channels/samples.ts';
import { serveWorker } from './serveWorker.ts';

serveWorker({
  'samples:evaluateFakes': async (request) => (await import('./sampleWorker/fakerEngine.ts')).evaluateFakes(request),
  'samples:validate': async (request) => (await import('./sampleWorker/findViolations.ts')).findViolations(request),
});
