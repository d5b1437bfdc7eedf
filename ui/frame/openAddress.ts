import type {} from '../../common/channels/links.ts';
import type { Thunk } from '../store/store.ts';

/** Opens an address in the person's own browser. */
export const openAddress = (address: string): Thunk =>
  function openAddressAction(_dispatch, _getState, { host }) {
    void host.main.request('links:open', { address });
  };
