import type {} from '../../../common/channels/secrets.ts';
import { textOf } from '../../../model/objects.ts';
import type { Host } from '../../host/host.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';

// New Couchbase buckets may start with a password of the person's. It is kept in the encrypted store, and apart from
// the window's state. An edit can't wait for it, so it is fetched at the start.

const key = 'couchbaseBucketPassword';
const passwords = new WeakMap<Host, string | undefined>();

export const loadBucketPassword: Thunk<Promise<void>> = async function loadBucketPasswordAction(
  _dispatch,
  _getState,
  { host },
) {
  passwords.set(host, textOf(await host.main.request('secrets:get', { key })));
};

/** Without one, new buckets get none. */
export const changeBucketPassword = (value: string | undefined): Thunk<Promise<void>> =>
  async function changeBucketPasswordAction(_dispatch, _getState, { host }) {
    await host.main.request('secrets:set', { key, value });
    passwords.set(host, value);
  };

export const hasBucketPassword: Thunk<boolean> = (_dispatch, _getState, { host }) => Boolean(passwords.get(host));

export const getNewBucketSecrets: Thunk<{ readonly password?: string }> = (_dispatch, getState, { host }) => {
  const password = getTarget(getState()).target.link === 'COUCHBASE' && passwords.get(host);

  return password ? { password } : {};
};
