import type { Peer } from '../../common/messages/peer.ts';
import type { ViewStatement } from '../../formats/sql/views/channels.ts';
import type { ViewPackage } from '../../formats/sql/views/reverseView.ts';
import { getFirstRow } from '../../model/objects.ts';
import { createFileApi, unlessUndefined } from './readingApi.ts';

/** What the target's plugin makes of a view's statement. Where it doesn't care to, the statement is a plain query. */
export const describeView = async ({ target, statement }: ViewStatement, application: Peer): Promise<ViewPackage> => {
  const call = target.target.pluginPath ? createFileApi({ target, application, findProxy: undefined }) : undefined;
  const answer = call && (await unlessUndefined(call('parseViewStatement', { statement })));
  return answer ? getFirstRow(answer) : { query: statement };
};
