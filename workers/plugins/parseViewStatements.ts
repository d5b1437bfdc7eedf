/*
 * Turns the statements of views into views with columns, one result for each statement and in the
 * same order. A statement is described by the plugin or taken as a query, and `reverseView` then
 * builds the view from that and the model's collections.
 */
import type { Peer } from '../../common/messages/peer.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { deserializeTarget } from '../../config/registry/serializeTarget.ts';
import { getShownContent } from '../../formats/importing/derivedEntities.ts';
import { addDefinitionsToPaths } from '../../modelling/polyglot/addDefinitionsToPaths.ts';
import { findSyntaxError } from '../../formats/sql/toModel/selectColumns.ts';
import type { ParsedStatement, ViewStatement, ViewStatements } from '../../formats/sql/views/channels.ts';
import { reverseView } from '../../formats/sql/views/reverseView.ts';
import type { Entity } from '../../model/entity.ts';
import { describeView } from './describeView.ts';

export const parseViewStatements = async ({ statements, ...request }: ViewStatements, application: Peer) => {
  const parsed: ParsedStatement[] = [];
  for (const statement of statements) {
    const reading = parseViewStatement({ ...request, ...statement }, application);
    // A failed statement becomes an entry with its error, so the others are still read. They run
    // one after another.
    parsed.push(await reading.catch((error: unknown) => ({ error: toPlainError(error) })));
  }
  return parsed;
};

const parseViewStatement = async (request: ViewStatement, application: Peer): Promise<ParsedStatement> => {
  const { model, viewId } = request;
  // `id` comes last, so an id in the description can't replace that of the view.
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
  // Thrown errors leave no view in the result, whereas a syntax error found below is returned
  // together with the view.
  if (!view.properties?.length)
    throw new Error('No column was found in the statement. The view keeps those that it has.');
  // What a plugin has read is right in its own dialect.
  const message = viewData.query === undefined ? undefined : await findSyntaxError(viewData.query);
  return { view: addDefinitionsToPaths(model, view), error: message === undefined ? undefined : { message } };
};
