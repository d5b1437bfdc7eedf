import { parseDomain } from '../../../common/git/providerAddress.ts';
import type { FilePlace, ProviderOperations } from '../../../common/git/providerOperations.ts';
import { readFileText } from './api.ts';
import { isResponseError } from '../../http/responses.ts';
import type { ClientContext, ProviderClient } from './providerClient.ts';
import { isWebPage } from './webPage.ts';

type Reader = Required<ProviderClient>['getRepositoryFileFromUrl'];

/**
 * Reads the file of a link. The token is only sent to the provider's API, never with requests to other addresses.
 *
 * @param findFile the file of the connection's own server to which a link leads, as people copy it from the browser
 */
export const createLinkReader =
  (
    { http }: ClientContext,
    findFile: (url: string) => FilePlace | undefined,
    getFile: ProviderClient['getRepositoryFile'],
  ): Reader =>
  async ({ url }): Promise<ReturnType<ProviderOperations['getRepositoryFileFromUrl']>> => {
    const file = findFile(url);
    const readAddress = async () => ({ fileTextContent: await readFileText({ http, address: url }) });
    if (!file) return readAddress();
    return getFile(file).catch(async (error: unknown) => {
      if (!isResponseError(error) || error.status !== 404) throw error;
      // Where a branch has a slash in its name, the link was taken for another file. The address itself has no doubts.
      const found = await readAddress().catch(() => undefined);
      if (!found || isWebPage(found.fileTextContent)) throw error;
      return found;
    });
  };

/** Returns undefined if the link leads to another server. */
export const findPathOnServer = (
  url: string,
  domain: string,
): { readonly path: string; readonly query: URLSearchParams } | undefined => {
  const { origin, basePath } = parseDomain(domain);
  const link = URL.parse(url);
  if (link?.origin !== origin || !link.pathname.startsWith(`${basePath}/`)) return undefined;
  return { path: link.pathname.slice(basePath.length), query: link.searchParams };
};
