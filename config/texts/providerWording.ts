import type { GitProviderId } from '../../common/git/providers.ts';
import { memoizeFew } from '../../common/memoize.ts';
import type { TargetTexts, Wording } from './getText.ts';
import { sharedTexts } from './shared.ts';

/** The shared texts in the words of a hosting provider, to be passed to getTargetText in place of a target. */
export const wordingOfProvider = memoizeFew((provider: string): Wording | undefined => {
  const ends = keyEnds.get(provider);
  return ends && { enDbJson: Object.assign({}, ...ends.map(textsWithEnd)) as TargetTexts };
});

export const titleOfProvider = (provider: GitProviderId): string => titles[provider];

const titles: Readonly<Record<GitProviderId, string>> = {
  github: sharedTexts.GIT_PROVIDER_GITHUB,
  githubServer: sharedTexts.GIT_PROVIDER_GITHUB_SERVER,
  gitlab: sharedTexts.GIT_PROVIDER_GITLAB,
  gitlabServer: sharedTexts.GIT_PROVIDER_GITLAB_SERVER,
  bitbucketCloud: sharedTexts.GIT_PROVIDER_BITBUCKET_CLOUD,
  bitbucketServer: sharedTexts.GIT_PROVIDER_BITBUCKET_SERVER,
  azureDevOps: sharedTexts.GIT_PROVIDER_AZURE_DEVOPS,
};

/** A key with such an end has the provider's own words for the key without it. The last end wins. */
const keyEnds: ReadonlyMap<string, readonly string[]> = new Map([
  ['github', ['_GITHUB']],
  ['githubServer', ['_GITHUB']],
  ['gitlab', ['_GITLAB']],
  ['gitlabServer', ['_GITLAB']],
  ['bitbucketServer', ['_BITBUCKET']],
  ['bitbucketCloud', ['_BITBUCKET', '_BITBUCKET_CLOUD']],
  ['azureDevOps', ['_AZURE_DEVOPS']],
]);

const textsWithEnd = (end: string): TargetTexts =>
  Object.fromEntries(
    Object.entries(sharedTexts)
      .filter(([key]) => key.endsWith(end) && key.slice(0, -end.length) in sharedTexts)
      .map(([key, text]) => [key.slice(0, -end.length), text]),
  );
