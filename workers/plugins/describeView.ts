import type { Peer } from '../../common/messages/peer.ts';
import type { ViewStatement } from '../../formats/sql/views/channels.ts';
import type { ViewPackage } from '../../formats/sql/views/reverseView.ts';
import { getFirstRow } from '../../model/objects.ts';
import { createFileApi, unlessUndefined } from './readingApi.ts';

/**
 * Lets the target's plugin describe a view by its statement. If the plugin doesn't support that, the statement is read
 * as a plain query.
 */
export const describeView = async ({ target, statement }: ViewStatement, application: Peer): Promise<ViewPackage> => {
  const call = target.target.pluginPath ? createFileApi({ target, application, findProxy: undefined }) : undefined;
  const answer = call && (await unlessUndefined(call('parseViewStatement', { statement })));
  return answer ? getFirstRow(answer) : { query: statement };
};
