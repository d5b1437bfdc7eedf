import { unpackTexts } from '../common/messages/packedTexts.ts';
import { callPlugin, tellApplication } from './plugins/callPlugin.ts';
import { failWhenIdle } from './plugins/failWhenIdle.ts';
import { serveWorker } from './serveWorker.ts';

serveWorker({
  'scripts:callPlugin': (call, application) =>
    failWhenIdle(callPlugin({ ...call, data: unpackTexts(call.data) }, tellApplication(application, call.runId))),
});
