import type { TargetTexts, Wording } from './getText.ts';
import { sharedTexts } from './shared.ts';

/** The shared texts as a hosting provider words them: hand it to getText where a target would stand. */
export const wordingOfProvider = (provider: string): Wording | undefined => wordings.get(provider);

/** A key that ends so holds the provider's own wording of the key without this end. The last end wins. */
const keyEnds: Readonly<Record<string, readonly string[]>> = {
  github: ['_GITHUB'],
  githubServer: ['_GITHUB'],
  gitlab: ['_GITLAB'],
  gitlabServer: ['_GITLAB'],
  bitbucketServer: ['_BITBUCKET'],
  bitbucketCloud: ['_BITBUCKET', '_BITBUCKET_CLOUD'],
  azureDevOps: ['_AZURE_DEVOPS'],
};

const textsWithEnd = (end: string): TargetTexts =>
  Object.fromEntries(
    Object.entries(sharedTexts)
      .filter(([key]) => key.endsWith(end) && key.slice(0, -end.length) in sharedTexts)
      .map(([key, text]) => [key.slice(0, -end.length), text]),
  );

const wordings: ReadonlyMap<string, Wording> = new Map(
  Object.entries(keyEnds).map(([provider, ends]) => [
    provider,
    { enDbJson: Object.assign({}, ...ends.map(textsWithEnd)) as TargetTexts },
  ]),
);
