import type { GitProviderConnection } from '../../common/git/providers.ts';
import { hosts as azureHosts } from '../../main/git/providers/azureDevOps/constants.ts';
import type { TestRepository } from '../gitRepository.ts';
import { startFakeAzure } from './fakeAzure.ts';
import { startFakeBitbucketCloud } from './fakeBitbucketCloud.ts';
import { startFakeBitbucketServer } from './fakeBitbucketServer.ts';
import { startFakeGithub } from './fakeGithub.ts';
import { startFakeGitlab } from './fakeGitlab.ts';
import type { FakeServer } from './fakeServer.ts';

interface FakeProvider {
  readonly start: (files: Readonly<Record<string, string>>) => Promise<FakeServer>;
  /** The values that a person enters to connect, in addition to the token. */
  readonly typed?: Partial<GitProviderConnection>;
  /** The path of the provider on its server. */
  readonly basePath?: string;
  /** For a provider in the cloud: the address of its repositories, and that of its API. */
  readonly cloud?: { readonly site: string; readonly hosts: readonly string[] };
}

/** A server that imitates each hosting provider, all with the same people and pull requests. */
export const fakeProviders = {
  githubServer: { start: startFakeGithub },
  gitlabServer: { start: startFakeGitlab },
  azureDevOps: {
    start: startFakeAzure,
    typed: { organizationName: 'acme' },
    cloud: { site: 'http://dev.azure.com', hosts: Object.values(azureHosts) },
  },
  bitbucketCloud: {
    start: startFakeBitbucketCloud,
    typed: { email: 'somebody@shop.example' },
    cloud: { site: 'http://bitbucket.org', hosts: ['https://api.bitbucket.org'] },
  },
  bitbucketServer: { start: startFakeBitbucketServer, basePath: '/bitbucket' },
} satisfies Readonly<Record<string, FakeProvider>>;

export type FakeProviderId = keyof typeof fakeProviders;

/** Redirects the application's requests to the imitated provider. */
export const routeToProvider = ({ cloud }: FakeProvider, server: FakeServer) => ({
  routesMap: Object.fromEntries((cloud?.hosts ?? []).map((host) => [`${host}/*`, server.origin])),
});

/** Redirects git to the imitated provider. */
export const joinProvider = ({ cloud }: FakeProvider, server: FakeServer, clone: TestRepository): void => {
  clone.git('remote', 'set-url', 'origin', server.getAddress('ann', cloud?.site));
  if (cloud) clone.git('config', `http.${cloud.site}.proxy`, server.origin);
};
