import { isAddress } from '../address.ts';
import type { ModelSourceMeta, RepositorySource } from './modelSource.ts';
import { cloudDomains, parseDomain } from './providerAddress.ts';
import { gitProviderIds, type GitProviderId } from './providers.ts';

/** What addresses of this application begin with. The desktop opens them with it (`main/desktop/`). */
export const modelLinkProtocol = 'quorvelan';

const placeNames = ['organizationName', 'repoOwner', 'repoName', 'filePath', 'branchName'] as const;

/** For a colleague, who is asked before anything is opened. It holds no secret, and leads to no version but a fixed one. */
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
  // A blank as "+" is a plus for some of the programs on the way.
  return `${modelLinkProtocol}://open?${words.toString().replaceAll('+', '%20')}`;
};

/** What is wrong with a link. */
export type ModelLinkFault = 'invalidUrl' | 'invalidMetadata';

/** A stranger may have written it: nothing in it is more than a name to ask for. */
export const readModelLink = (link: string): ModelSourceMeta | ModelLinkFault => {
  const address = URL.parse(link.trim());
  if (!address) return 'invalidUrl';
  const get = (name: string) => address.searchParams.get(name) || undefined;

  const downloadUrl = get('modelUrl');
  if (downloadUrl !== undefined) {
    // A name before the host would pass for the host.
    if (!isAddress(downloadUrl) || URL.parse(downloadUrl)?.username !== '') return 'invalidUrl';
    const shareableModelParams = { downloadUrl, host: toProvider(get('host')) };
    return { type: 'shareableModelLink', shareableModelParams };
  }

  const gitProvider = toProvider(get('gitProvider'));
  const gitProviderDomain = gitProvider && (cloudDomains[gitProvider] ?? get('gitProviderDomain'));
  const [repoOwner, repoName, filePath] = [get('repoOwner'), get('repoName'), get('filePath')];
  const more = {
    organizationName: get('organizationName'),
    branchName: get('branchName'),
    commitHash: get('versionRef'),
  };
  if (!gitProvider || !gitProviderDomain || !isDomain(gitProviderDomain)) return 'invalidMetadata';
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
 * name, a link could put sentences of its own into the question whether it may be opened.
 */
const isWayOut = (name = ''): boolean =>
  /\p{Cc}/u.test(name) || name.split(/[/\\]/).some((step) => step === '.' || step === '..');

const toProvider = (name: string | undefined): GitProviderId | undefined => gitProviderIds.find((id) => id === name);

/** "github.com@evil.example" is a server of evil.example. */
const isDomain = (domain: string): boolean => {
  try {
    return parseDomain(domain).host !== '' && !domain.includes('@');
  } catch {
    return false;
  }
};

const withoutGaps = (words: Partial<RepositorySource>): Partial<RepositorySource> =>
  Object.fromEntries(Object.entries(words).filter(([, value]) => value !== undefined));
