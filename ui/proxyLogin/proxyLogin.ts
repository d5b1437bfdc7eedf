import type { ProxyLogin, ProxyLoginQuestion } from '../../common/channels/proxy.ts';
import type { Thunk } from '../store/store.ts';
import { defineDialog, openDialog } from '../frame/dialogs/dialogs.ts';

export const proxyLogin = defineDialog<ProxyLoginQuestion, Pick<ProxyLogin, 'username' | 'password'>>('proxyLogin');

/** Asks the person when a proxy wants a login. After a cancel, the waiting request has none and fails. */
export const answerProxyLogins: Thunk = function answerProxyLoginsAction(dispatch, _getState, { host }) {
  host.main.listen('proxy:loginWanted', async (question) => {
    const login = await dispatch(openDialog(proxyLogin, question));
    await host.main.request('proxy:answerLogin', { id: question.id, ...(login && { login }) });
  });
};
