import {
  gitProviderIds,
  type GitProviderConnection,
  type GitProviderId,
  type ProviderRepository,
} from './providers.ts';
import type { RemoteAddress } from './records.ts';
import { withoutEscapes } from '../withoutEscapes.ts';

/** The server that a person has typed: a host, a host and port, or an address with scheme and path. No slash ends it. */
export const parseDomain = (
  domain: string,
): { readonly origin: string; readonly host: string; readonly basePath: string } => {
  const { origin, host, pathname } = new URL(/^https?:/i.test(domain) ? domain : `https://${domain}`);
  return { origin, host, basePath: pathname.replace(/\/+$/, '') };
};

/** The providers that everybody reaches at the same host. */
export const cloudDomains: Readonly<Partial<Record<GitProviderId, string>>> = {
  github: 'github.com',
  gitlab: 'gitlab.com',
  bitbucketCloud: 'bitbucket.org',
  azureDevOps: 'dev.azure.com',
};

type RemoteServer = Pick<RemoteAddress, 'protocol' | 'host'>;
type ConnectedPlace = Pick<GitProviderConnection, 'domain' | 'organizationName'>;

/** What a connection is for: a server, or one organization there. Each has one connection. */
export const isForSamePlace = (one: ConnectedPlace, other: ConnectedPlace): boolean =>
  parseDomain(one.domain.trim()).host === parseDomain(other.domain.trim()).host &&
  toComparableName(one.organizationName) === toComparableName(other.organizationName);

const toComparableName = (organization = ''): string => organization.trim().toLowerCase();

/** The account that reaches a remote. */
export const findRemoteConnection = <Connection extends ConnectedPlace & Partial<GitProviderConnection>>(
  remote: RemoteAddress,
  connections: readonly Connection[],
): Connection | undefined => {
  const azureDevOps = { provider: 'azureDevOps', domain: toWebHost(remote.host) } as const;
  const isAzure = azureDevOps.domain === cloudDomains.azureDevOps;
  const organizationName = isAzure ? toProviderRepository(remote, azureDevOps).organizationName : undefined;
  return findConnection({ ...remote, organizationName }, connections);
};

/** The account that reaches a server, and there the organization if one is named. */
export const findConnection = <Connection extends ConnectedPlace & Partial<GitProviderConnection>>(
  remote: RemoteServer & { readonly organizationName?: string | undefined },
  connections: readonly Connection[],
): Connection | undefined => {
  // The port of a shell says nothing about that of the web server.
  const toComparable = (host: string) => (isWeb(remote) ? host : host.replace(/:\d+$/, ''));
  const wanted = toComparable(toWebHost(remote.host));
  const organization = toComparableName(remote.organizationName);
  const onServer = connections.filter(({ domain }) => toComparable(parseDomain(domain).host) === wanted);
  return (
    onServer.find(({ organizationName }) => toComparableName(organizationName) === organization) ??
    // A token is good for one organization. Who signs in with the browser reaches all of their own.
    onServer.find((each) => !organization || !each.organizationName || each.connectWith === 'oAuth')
  );
};

export const findCloudProvider = ({ host }: RemoteServer): GitProviderId | undefined =>
  gitProviderIds.find((provider) => cloudDomains[provider] === toWebHost(host));

const isWeb = ({ protocol }: RemoteServer): boolean => protocol === 'https' || protocol === 'http';

/** Some clouds have hosts of their own for ssh, and Azure DevOps had one for each organization. */
const toWebHost = (host: string): string => {
  if (/(^|\.)visualstudio\.com$/.test(host)) return 'dev.azure.com';
  return host.replace(/^(ssh|altssh)\.(github|gitlab|bitbucket|dev\.azure)\./, '$2.').replace(/:(443|22)$/, '');
};

/**
 * The path of a Bitbucket server, whose clones tell it: "/bitbucket" for ".../bitbucket/scm/shop/models.git". Nothing for
 * other remotes.
 */
export const findBitbucketPath = ({ protocol, host, owner }: RemoteAddress): string | undefined =>
  isWeb({ protocol, host }) ? /^(.*)\/scm\/[^/]+$/.exec(`/${owner}`)?.[1] : undefined;

/** The repository behind a remote, as requests to its provider name it. */
export const toProviderRepository = (
  { protocol, host, owner, name }: RemoteAddress,
  { provider, domain }: Pick<GitProviderConnection, 'provider' | 'domain'>,
): ProviderRepository => {
  const basePath = isWeb({ protocol, host }) ? parseDomain(domain).basePath.slice(1) : '';
  const isBelow = basePath !== '' && `${owner}/`.startsWith(`${basePath}/`);
  const steps = (isBelow ? owner.slice(basePath.length + 1) : owner).split('/').filter(Boolean).map(withoutEscapes);
  const repository = { owner: steps.join('/'), name: withoutEscapes(name) };

  switch (provider) {
    case 'bitbucketServer':
      return { ...repository, owner: steps.at(-1) ?? '' };
    case 'azureDevOps': {
      const [old] = /^[^.]+(?=\.visualstudio\.com$)/.exec(host) ?? [];
      const words = steps.filter(
        (step, index) => step !== '_git' && step !== 'DefaultCollection' && !(index === 0 && step === 'v3'),
      );
      const [organizationName = '', project = repository.name] = old && old !== 'vs-ssh' ? [old, ...words] : words;
      return { name: repository.name, owner: project, organizationName };
    }
    default:
      return repository;
  }
};

/** Where a browser shows it: seldom where git finds it. */
export const toRepositoryPage = (
  { owner, name, organizationName }: ProviderRepository,
  { provider, domain }: Pick<GitProviderConnection, 'provider' | 'domain'>,
): string => {
  const { origin, basePath } = parseDomain(domain);
  const toAddress = (...steps: readonly (string | undefined)[]) =>
    [origin + basePath, ...steps.flatMap((step) => step?.split('/') ?? []).map(encodeURIComponent)].join('/');
  switch (provider) {
    case 'bitbucketServer':
      return owner.startsWith('~')
        ? toAddress('users', owner.slice(1), 'repos', name)
        : toAddress('projects', owner, 'repos', name);
    case 'azureDevOps':
      return toAddress(organizationName, owner, '_git', name);
    default:
      return toAddress(owner, name);
  }
};
