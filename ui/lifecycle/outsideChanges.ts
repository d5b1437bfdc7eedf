import type {} from '../../common/channels/files.ts';
import type { Thunk } from '../store/store.ts';

/**
 * When somebody else changed the open model's file since it was read or written here: a colleague, an editor, a tool
 * that merges versions. Nothing when nobody did.
 */
export const findOutsideChange: Thunk<Promise<number | undefined>> = async function findOutsideChangeAction(
  _dispatch,
  getState,
  { host },
) {
  const { path, changedAt: known } = getState().openFile;
  if (path === undefined) return undefined;

  // Where nothing can be asked, the write that follows says so.
  const file = await host.main.request('files:describe', { path }).catch(() => undefined);
  return !file || file.isOwn || file.changedAt === known ? undefined : file.changedAt;
};
