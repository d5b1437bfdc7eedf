import type { FilePlace } from '../../../../common/git/providerOperations.ts';
import { withoutEscapes } from '../../../../common/withoutEscapes.ts';
import { findPathOnServer } from '../linkedFiles.ts';
import type { ServerRepository } from './routes.ts';

type Links = ServerRepository['links'];

/** Finds the first link with one of these names, or else the first one. */
export const findLink = (links: Links, kind: 'self' | 'clone', names: readonly string[] = []): string => {
  const given = (links?.[kind] ?? []) as readonly { readonly href?: string; readonly name?: string }[];
  const [link] = names.length > 0 ? names.flatMap((name) => given.filter((known) => known.name === name)) : given;
  return link?.href ?? '';
};

/** Returns the addresses for a clone. On most servers, the one for the web is named "http", with or without TLS. */
export const toCloneAddresses = ({ links }: Pick<ServerRepository, 'links'>) => ({
  ssh: findLink(links, 'clone', ['ssh']),
  https: findLink(links, 'clone', ['https', 'http']),
});

/**
 * Parses links like ".../projects/SHOP/repos/models/browse/crm/a.json?at=refs%2Fheads%2Fmain". Repositories may also
 * belong to a person.
 */
export const findLinkedFile = (url: string, { domain }: { readonly domain: string }): FilePlace | undefined => {
  const { path = '', query } = findPathOnServer(url, domain) ?? {};
  const [, kind, ...words] = /^\/(projects|users)\/([^/]+)\/repos\/([^/]+)\/(?:browse|raw)\/(.+)$/.exec(path) ?? [];
  if (!kind) return undefined;
  const [owner = '', repoName = '', filePath = ''] = words.map(withoutEscapes);
  return {
    repoOwner: kind === 'users' ? `~${owner}` : owner,
    repoName,
    filePath,
    branchName: query?.get('at') ?? undefined,
  };
};
