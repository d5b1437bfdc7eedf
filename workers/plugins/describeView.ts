import type { Peer } from '../../common/messages/peer.ts';
import type { ViewStatement } from '../../formats/sql/views/channels.ts';
import type { ViewPackage } from '../../formats/sql/views/reverseView.ts';
import { isRecord } from '../../model/objects.ts';
import { callPlugin, tellApplication } from './callPlugin.ts';

/** What the target's plugin makes of a view's statement. Where it doesn't care to, the statement is a plain query. */
export const describeView = async (
  { target: { target }, statement }: ViewStatement,
  application: Peer,
): Promise<ViewPackage> => {
  const { link, pluginPath } = target;
  if (!pluginPath) return { query: statement };
  try {
    const data = { target: link, statement };
    const answer = await callPlugin({ pluginPath, method: 'parseViewStatement', data }, tellApplication(application));
    return isRecord(answer) ? answer : {};
  } catch (error) {
    if ((error as { readonly code?: unknown }).code === 'HANDLER_IS_NOT_DEFINED') return { query: statement };
    throw error;
  }
};
