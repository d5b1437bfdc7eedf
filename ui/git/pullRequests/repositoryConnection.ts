/*
 * Turns what is known of a repository's hosting into a title, a tooltip and a mark of trouble for
 * display. It checks the address first, then the account, and falls back to an invitation to
 * connect.
 */
import type { GitProviderId } from '../../../common/git/providers.ts';
import type { RemoteAddress } from '../../../common/git/records.ts';
import { getText } from '../../../config/texts/getText.ts';
import { titleOfProvider } from '../../../config/texts/providerWording.ts';
import type { ProviderAccount } from '../../providers/accounts.ts';
import { isTokenCloseToExpire } from '../../providers/connectionForm.ts';

interface Hosting {
  readonly address: RemoteAddress | undefined;
  readonly provider: GitProviderId | undefined;
  readonly account: ProviderAccount | undefined;
}

interface ConnectionLabel {
  readonly title: string;
  readonly tooltip: string;
  readonly trouble?: 'error' | 'warning' | undefined;
}

/** The person's account where the repository is hosted, or the offer to connect one. Nothing if no server has it. */
export const describeRepositoryConnection = ({ address, provider, account }: Hosting): ConnectionLabel | undefined => {
  if (!address) return undefined;
  if (account) {
    // Without a display name the tooltip repeats the user name, which works because `title` is
    // bound first.
    const { username: title = '', displayName: tooltip = title } = account;
    // A refused account shows as an error even if its token is about to expire as well.
    return { title, tooltip, trouble: account.error ? 'error' : isTokenCloseToExpire(account) ? 'warning' : undefined };
  }
  const title = provider
    ? getText('GIT_PROVIDER_CONNECT_TO', { provider: titleOfProvider(provider) })
    : getText('GIT_PROVIDER_CONNECT_TO_PROVIDER');
  return { title, tooltip: title };
};
