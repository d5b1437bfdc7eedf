import type {} from '../../../common/channels/secrets.ts';
import { textOf } from '../../../model/objects.ts';
import type { Host } from '../../host/host.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';

// New Couchbase buckets may start with a password of the person's. It is kept in the encrypted store, and apart from
// the window's state. An edit can't wait for it, so it is fetched at the start.

export const bucketPasswordKey = 'couchbaseBucketPassword';
const passwords = new WeakMap<Host, string | undefined>();

export const loadBucketPassword: Thunk<Promise<void>> = async function loadBucketPasswordAction(
  _dispatch,
  _getState,
  { host },
) {
  passwords.set(host, textOf(await host.main.request('secrets:get', { key: bucketPasswordKey })));
};

export const getNewBucketSecrets: Thunk<{ readonly password?: string }> = (_dispatch, getState, { host }) => {
  const password = getTarget(getState()).target.link === 'COUCHBASE' && passwords.get(host);

  return password ? { password } : {};
};
