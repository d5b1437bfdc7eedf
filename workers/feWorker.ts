import { unpackTexts } from '../common/messages/packedTexts.ts';
import type { PluginCall } from '../common/channels/scripts.ts';
import type { Peer } from '../common/messages/peer.ts';
import { recordOrEmpty } from '../model/objects.ts';
import type { DbtRequest } from './plugins/describeDbtModels.ts';
import { callPlugin, forwardToApplication } from './plugins/callPlugin.ts';
import { failWhenIdle } from './plugins/failWhenIdle.ts';
import { serveWorker } from './serveWorker.ts';

/** A plugin's validator may be a service on the web, so it gets the proxy. */
const withProxy = async (call: PluginCall<unknown>, application: Peer): Promise<PluginCall<unknown>> => {
  if (call.method !== 'validate') return call;
  const { options, ...data } = recordOrEmpty(call.data);
  const { findAnyProxy } = await import('./plugins/readingApi.ts');
  return { ...call, data: { ...data, options: { ...recordOrEmpty(options), proxy: await findAnyProxy(application) } } };
};

/** All requests for a script but one call a method of the plugin's `api.js`. */
const answer = async (call: PluginCall<unknown>, application: Peer): Promise<unknown> =>
  call.method === 'describeDbtModels'
    ? (await import('./plugins/describeDbtModels.ts')).describeDbtModels(call.pluginPath, call.data as DbtRequest)
    : callPlugin(call, forwardToApplication(application, call.runId));

serveWorker({
  'scripts:callPlugin': async (call, application) => {
    const whole = await withProxy({ ...call, data: unpackTexts(call.data) }, application);
    return failWhenIdle(answer(whole, application));
  },
});
