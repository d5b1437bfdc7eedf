import { getFileName } from '../fileName.ts';
import type { FilePlace, RemoteFile } from './providerOperations.ts';
import type { GitProviderId } from './providers.ts';

/** Where a model lives that is open without being a file of this computer. */
export type ModelSourceMeta = RepositorySource | LinkSource;

/** A file of a repository at a hosting provider. */
export interface RepositorySource extends FilePlace {
  readonly type: 'gitProviderApi';
  readonly gitProvider: GitProviderId;
  /** As the person's connection to it has it. */
  readonly gitProviderDomain: string;
  /** The version that the open model was made of, as the provider tells it. */
  readonly latestCommitSHA?: RemoteFile['commitSHA'];
  readonly latestFileSHA?: RemoteFile['fileSHA'];
}

/** An address from which it was downloaded. Nothing can be saved there. */
export interface LinkSource {
  readonly type: 'shareableModelLink';
  readonly shareableModelParams: ShareableDownload;
  readonly modelName?: string | undefined;
}

interface ShareableDownload {
  readonly downloadUrl: string;
  /** Whose file it is, so that the person's account there can be asked for it. */
  readonly host?: GitProviderId | undefined;
}

const places = [
  'filePath',
  'gitProviderDomain',
  'repoName',
  'repoOwner',
  'branchName',
  'commitHash',
  'organizationName',
] as const satisfies readonly (keyof RepositorySource)[];

/** Whether both are the same model, whatever version of it. */
export const isSameModelSourceMeta = (one: ModelSourceMeta, other: ModelSourceMeta): boolean => {
  if (one.type === 'shareableModelLink') {
    return other.type === one.type && other.shareableModelParams.downloadUrl === one.shareableModelParams.downloadUrl;
  }
  // What a setting keeps, or a link says, may be null.
  return other.type === one.type && places.every((key) => (one[key] ?? undefined) === (other[key] ?? undefined));
};

/** For lists of models: "shop.json" in "acme/models · main". */
export const describeModelSource = (
  source: ModelSourceMeta,
): { readonly id: string; readonly name: string; readonly place: string } => {
  if (source.type === 'shareableModelLink') {
    const { shareableModelParams, modelName } = source;
    const { downloadUrl: id } = shareableModelParams;
    const place = URL.parse(id)?.host ?? id;
    return { id, name: modelName ?? place, place };
  }
  const { gitProviderDomain, organizationName, repoOwner, repoName, branchName, commitHash, filePath } = source;
  const repository = [organizationName, repoOwner, repoName].filter(Boolean).join('/');
  const place = [repository, commitHash?.slice(0, 7) ?? branchName].filter(Boolean).join(' · ');
  return { id: [gitProviderDomain, place, filePath].join(' '), name: getFileName(filePath), place };
};
