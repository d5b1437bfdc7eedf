import { unpackTexts } from '../common/messages/packedTexts.ts';
import type { PluginCall } from '../common/channels/scripts.ts';
import type { Peer } from '../common/messages/peer.ts';
import type { DbtRequest } from './plugins/describeDbtModels.ts';
import { callPlugin, tellApplication } from './plugins/callPlugin.ts';
import { failWhenIdle } from './plugins/failWhenIdle.ts';
import { serveWorker } from './serveWorker.ts';

/** Only one thing that a script needs of a plugin isn't a method of its `api.js`. */
const answer = async (call: PluginCall<unknown>, application: Peer): Promise<unknown> =>
  call.method === 'describeDbtModels'
    ? (await import('./plugins/describeDbtModels.ts')).describeDbtModels(call.pluginPath, call.data as DbtRequest)
    : callPlugin(call, tellApplication(application, call.runId));

serveWorker({
  'scripts:callPlugin': (call, application) =>
    failWhenIdle(answer({ ...call, data: unpackTexts(call.data) }, application)),
});
