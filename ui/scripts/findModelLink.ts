import { toPlainError } from '../../common/messages/plainError.ts';
import type { Thunk } from '../store/store.ts';

/**
 * The model's address, for people who read about it elsewhere. Most models have none: they are in no repository that
 * others can reach.
 */
export const findModelLink = (title: string): Thunk<Promise<string | undefined>> =>
  async function findModelLinkAction(dispatch, _getState, { host: { main } }) {
    const { getShareModelLink } = await import('../remote/sharing/getShareModelLink.ts');
    return dispatch(getShareModelLink).then(
      ({ shareModelLink }) => shareModelLink,
      (error: unknown) => {
        main.push('log:write', { log: 'forwardEngineering', kind: 'info', title, data: toPlainError(error).message });
        return undefined;
      },
    );
  };
