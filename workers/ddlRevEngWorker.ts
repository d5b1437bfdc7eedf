import type { Peer } from '../common/messages/peer.ts';
import { deserializeTarget } from '../config/registry/serializeTarget.ts';
import { getShownContent, addDefinitionsToPaths } from '../formats/importing/derivedEntities.ts';
import type { ViewStatement } from '../formats/sql/views/channels.ts';
import { reverseView } from '../formats/sql/views/reverseView.ts';
import type { Entity } from '../model/entity.ts';
import type { View } from '../model/view.ts';
import { describeView } from './plugins/describeView.ts';
import { serveWorker } from './serveWorker.ts';

const parseViewStatement = async (request: ViewStatement, application: Peer): Promise<View> => {
  const { model, viewId } = request;
  const viewData = { ...(await describeView(request, application)), id: viewId };
  const bucketId = model.views?.find(({ id }) => id === viewId)?.bucketId;
  // A query may also name columns that tables get from their polyglot model.
  const collections = model.collections?.map((entity) => getShownContent(model, entity) as Entity);
  const view = await reverseView({
    target: deserializeTarget(request.target),
    model: { ...model, collections },
    viewData,
    bucketId,
  });
  if (!view.properties?.length)
    throw new Error('No column was found in the statement. The view keeps those that it has.');
  return addDefinitionsToPaths(model, view);
};

serveWorker({ 'ddl:parseViewStatement': parseViewStatement });
