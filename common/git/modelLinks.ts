import { isAddress } from '../address.ts';
import type { ModelSourceMeta, RepositorySource } from './modelSource.ts';
import { cloudDomains, parseDomain } from './providerAddress.ts';
import { gitProviderIds, type GitProviderId } from './providers.ts';

/** The protocol of links to models. The desktop opens them with this application (`main/desktop/`). */
export const modelLinkProtocol = 'quorvelan';

const placeNames = ['organizationName', 'repoOwner', 'repoName', 'filePath', 'branchName'] as const;

/** Makes a link that a colleague can open after a question. It holds no secret, and names only a fixed version. */
export const buildModelLink = (source: ModelSourceMeta): string => {
  const words = new URLSearchParams();
  const add = (name: string, value: string | undefined) => value && words.set(name, value);
  if (source.type === 'shareableModelLink') {
    add('modelUrl', source.shareableModelParams.downloadUrl);
    add('host', source.shareableModelParams.host);
  } else {
    add('gitProvider', source.gitProvider);
    if (!cloudDomains[source.gitProvider]) add('gitProviderDomain', source.gitProviderDomain);
    for (const name of placeNames) add(name, source[name]);
    add('versionRef', source.commitHash);
  }
  // Some programs that pass a link on would take a "+" for a plus, and not for a blank.
  return `${modelLinkProtocol}://open?${words.toString().replaceAll('+', '%20')}`;
};

/** What is wrong with a link. */
export type ModelLinkFault = 'invalidUrl' | 'invalidMetadata';

/** Reads a link that a stranger may have written: its words only name what to ask for, and allow nothing. */
export const readModelLink = (link: string): ModelSourceMeta | ModelLinkFault => {
  const address = URL.parse(link.trim());
  if (!address) return 'invalidUrl';
  const get = (name: string) => address.searchParams.get(name) || undefined;

  const modelUrl = get('modelUrl');
  if (modelUrl !== undefined) {
    const file = isAddress(modelUrl) ? URL.parse(modelUrl) : null;
    // A name before the host, as in "github.com@evil.example", could be mistaken for the host.
    if (!file || file.username !== '') return 'invalidUrl';
    // The person reads this address before agreeing. `href` has the host in plain letters, so none can only look like
    // another.
    const shareableModelParams = { downloadUrl: file.href, host: toProvider(get('host')) };
    return { type: 'shareableModelLink', shareableModelParams };
  }

  const gitProvider = toProvider(get('gitProvider'));
  const gitProviderDomain = gitProvider && (cloudDomains[gitProvider] ?? readDomain(get('gitProviderDomain') ?? ''));
  const repoOwner = get('repoOwner');
  const repoName = get('repoName');
  const filePath = get('filePath');
  const more = {
    organizationName: get('organizationName'),
    branchName: get('branchName'),
    commitHash: get('versionRef'),
  };
  if (!gitProvider || !gitProviderDomain) return 'invalidMetadata';
  if (!repoOwner || !repoName || !filePath) return 'invalidMetadata';
  if ([repoOwner, repoName, filePath, ...Object.values(more)].some(isWayOut)) return 'invalidMetadata';
  return {
    type: 'gitProviderApi',
    gitProvider,
    gitProviderDomain,
    repoOwner,
    repoName,
    filePath,
    ...withoutGaps(more),
  };
};

/**
 * In the path of a request, "../.." would lead to anything that the provider lets the person do. With a line's end in a
 * name, a link could put sentences of its own into the question whether it may be opened, and turn those that are there
 * with a mark that makes text run backwards.
 */
const isWayOut = (name = ''): boolean =>
  /[\p{Cc}\p{Bidi_Control}]/u.test(name) || name.split(/[/\\]/).some((step) => step === '.' || step === '..');

const toProvider = (name: string | undefined): GitProviderId | undefined => gitProviderIds.find((id) => id === name);

/** "github.com@evil.example" is a server of evil.example, and with a Cyrillic "i" it isn't GitHub either. */
const readDomain = (domain: string): string | undefined => {
  try {
    const { origin, host, basePath } = parseDomain(domain);
    if (host === '' || domain.includes('@')) return undefined;
    return /^[!-~]+$/.test(domain) ? domain : origin + basePath;
  } catch {
    return undefined;
  }
};

const withoutGaps = (words: Partial<RepositorySource>): Partial<RepositorySource> =>
  Object.fromEntries(Object.entries(words).filter(([, value]) => value !== undefined));
