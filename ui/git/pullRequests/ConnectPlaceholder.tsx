/*
 * Invites the person to connect an account at the repository's provider, or says that this isn't
 * available when the repository has no hosted address. While it is shown, it also tries to adopt a
 * login that git already has, so the button may turn out not to be needed.
 */
import hardDriveIcon from 'lucide-static/icons/hard-drive.svg?raw';
import { useEffect } from 'react';
import { getDefaultRemote } from '../../../common/git/remoteAddress.ts';
import { getText } from '../../../config/texts/getText.ts';
import { titleOfProvider } from '../../../config/texts/providerWording.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { Icon } from '../../look/Icon.tsx';
import { ProviderLogo } from '../../providers/ProviderLogo.tsx';
import { adoptGitLogin } from '../credentials/sharedLogins.ts';
import { connectRepository } from '../connectRepository.ts';
import { findRepositoryAddress, findRepositoryProvider } from '../repositoryAccount.ts';

/** Shown instead of a provider's answers while the person has no account there. */
export const ConnectPlaceholder = ({ isToOpen = false }: { readonly isToOpen?: boolean }) => {
  const dispatch = useWindowDispatch();
  const isHosted = useWindowState((state) => findRepositoryAddress(state) !== undefined);
  const known = useWindowState(findRepositoryProvider);
  // A string rather than the remote itself, so the effect below runs again only when the address
  // changes, not when the list of remotes is renewed.
  const url = useWindowState(({ gitContext }) => getDefaultRemote(gitContext.remotes)?.ref);
  // A failure is ignored on purpose, since the button remains as the other way to connect.
  useEffect(() => {
    // Git may know how to log in there.
    if (url) dispatch(adoptGitLogin({ url })).catch(() => {});
  }, [dispatch, url]);
  // This return has to stay below the hooks, because React needs the same hooks in the same order
  // on each render.
  if (!isHosted) {
    return (
      <div className="placeholder">
        <Icon name={{ drawing: hardDriveIcon }} />
        {getText('GIT_CONTEXT_CONNECT_TO_PROVIDER_SCREEN___NOT_AVAILABLE_FOR_LOCAL_REPO')}
      </div>
    );
  }
  const provider = known ? titleOfProvider(known) : getText('GIT_CONTEXT_CONNECT_TO_PROVIDER_SCREEN___PROVIDER');
  // With an unknown provider, the text for opening has a variant without a name, while the text
  // for checking uses the general word from above.
  const text = isToOpen
    ? known
      ? getText('GIT_CONTEXT_CONNECT_TO_PROVIDER_SCREEN___PLACEHOLDER_TEXT_OPEN', { provider })
      : getText('GIT_CONTEXT_CONNECT_TO_PROVIDER_SCREEN___PLACEHOLDER_TEXT_OPEN_UNKNOWN_PROVIDER')
    : getText('GIT_CONTEXT_CONNECT_TO_PROVIDER_SCREEN___PLACEHOLDER_TEXT_CHECK', { provider });
  return (
    <div className="placeholder git-connect">
      <ProviderLogo provider={known} />
      {text}
      <button type="button" className="button primary" onClick={() => void dispatch(connectRepository)}>
        {getText('GIT_CONTEXT_CONNECT_TO_PROVIDER_SCREEN___PLACEHOLDER_BUTTON_TEXT', { provider })}
      </button>
    </div>
  );
};
