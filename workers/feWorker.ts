import { callPlugin } from './plugins/callPlugin.ts';
import { serveWorker } from './serveWorker.ts';

serveWorker({ 'scripts:callPlugin': callPlugin });
