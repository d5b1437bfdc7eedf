import type { GitProviderConnection } from '../../common/git/providers.ts';
import { hosts as azureHosts } from '../../main/git/providers/azureDevOps/constants.ts';
import type { TestRepository } from '../gitRepository.ts';
import { startLivingAzure } from './livingAzure.ts';
import { startLivingBitbucketCloud } from './livingBitbucketCloud.ts';
import { startLivingBitbucketServer } from './livingBitbucketServer.ts';
import { startLivingGithub } from './livingGithub.ts';
import { startLivingGitlab } from './livingGitlab.ts';
import type { LivingServer } from './livingServer.ts';

interface LivingProvider {
  readonly start: (files: Readonly<Record<string, string>>) => Promise<LivingServer>;
  /** What a person types to connect, beside the token. */
  readonly typed?: Partial<GitProviderConnection>;
  /** Below the address of the server. */
  readonly basePath?: string;
  /** Of a provider in the cloud: where its clones come from, and where its API is. */
  readonly cloud?: { readonly site: string; readonly hosts: readonly string[] };
}

/** A stand-in for each hosting provider, all with the same people and pull requests. */
export const livingProviders = {
  githubServer: { start: startLivingGithub },
  gitlabServer: { start: startLivingGitlab },
  azureDevOps: {
    start: startLivingAzure,
    typed: { organizationName: 'acme' },
    cloud: { site: 'http://dev.azure.com', hosts: Object.values(azureHosts) },
  },
  bitbucketCloud: {
    start: startLivingBitbucketCloud,
    typed: { email: 'somebody@shop.example' },
    cloud: { site: 'http://bitbucket.org', hosts: ['https://api.bitbucket.org'] },
  },
  bitbucketServer: { start: startLivingBitbucketServer, basePath: '/bitbucket' },
} satisfies Readonly<Record<string, LivingProvider>>;

export type LivingProviderId = keyof typeof livingProviders;

/** By which the application reaches the stand-in as its provider. */
export const routeToProvider = ({ cloud }: LivingProvider, server: LivingServer) => ({
  routesMap: Object.fromEntries((cloud?.hosts ?? []).map((host) => [`${host}/*`, server.origin])),
});

/** By which git does. */
export const joinProvider = ({ cloud }: LivingProvider, server: LivingServer, clone: TestRepository): void => {
  clone.git('remote', 'set-url', 'origin', server.getAddress('ann', cloud?.site));
  if (cloud) clone.git('config', `http.${cloud.site}.proxy`, server.origin);
};
