import { createGitError } from '../../../../common/git/errorCodes.ts';
import type { RepositoryPlace } from '../../../../common/git/providerOperations.ts';
import type { RepoFork } from '../../../../common/git/providers.ts';
import type { HttpAnswer } from '../../../http/httpClient.ts';
import { isResponseError } from '../../../http/responses.ts';
import { refuseBranch } from '../branches.ts';
import { directoriesFirst } from '../directoriesFirst.ts';
import { findProviderMessage } from '../explainFailure.ts';
import { checkFileExists } from '../fileExists.ts';
import type { ProviderClient } from '../providerClient.ts';
import type { GitlabApi, GitlabProject } from './api.ts';
import { defaultBranch } from './constants.ts';

const perPage = 100;

/** Reads and changes files and branches of any project, without a clone. */
export const createRepositories = ({ ask, target }: GitlabApi) => {
  const getRepositoryLocationHeadReference: ProviderClient['getRepositoryLocationHeadReference'] = async ({
    pathToLocation,
    branchName,
    ...place
  }) => {
    const path = toPath(place);
    if (!pathToLocation) {
      const query = { ref_name: branchName, per_page: 1 };
      return { commitSHA: (await ask('GET /projects/{id}/repository/commits', { path, query })).body[0]?.id };
    }
    const { headers } = await ask('HEAD /projects/{id}/repository/files/{file_path}', {
      path: { ...path, file_path: pathToLocation },
      query: { ref: branchName ?? defaultBranch },
    });
    return { commitSHA: headers.get('x-gitlab-last-commit-id') ?? undefined };
  };

  return {
    getRepositoryLocationHeadReference,
    getRepositories: async ({ searchName, page = 1 }) => {
      const { body, headers } = await ask('GET /projects', {
        query: {
          simple: true,
          membership: true,
          order_by: 'name',
          sort: 'asc',
          per_page: perPage,
          page: Number(page),
          search: searchName || undefined,
        },
      });
      return {
        list: body.map((project) => ({
          name: project.path,
          ownerName: project.namespace.full_path,
          defaultBranch: project.default_branch ?? '',
        })),
        paginationData: toPagination(headers),
      };
    },
    getRepositoryBranches: async ({ page = 1, ...place }) => {
      const query = { per_page: perPage, page: Number(page) };
      const { body, headers } = await ask('GET /projects/{id}/repository/branches', { path: toPath(place), query });
      return { list: body.map(({ name }) => ({ name })), paginationData: toPagination(headers) };
    },
    getRepositoryDirectoryEntries: async ({ branchName, directoryPath, page = 1, ...place }) => {
      const { body, headers } = await ask('GET /projects/{id}/repository/tree', {
        path: toPath(place),
        query: { ref: branchName, path: directoryPath, per_page: perPage, page: Number(page) },
      });
      return {
        // Submodules have another type and are left out.
        list: directoriesFirst(
          body
            .filter(({ type }) => type === 'tree' || type === 'blob')
            .map(({ name, path, type }) => ({ name, entryPath: path, type: type === 'tree' ? 'directory' : 'file' })),
        ),
        paginationData: toPagination(headers),
      };
    },
    checkRepositoryFileExists: ({ filePath: pathToLocation, branchName, commitHash, ...place }) =>
      checkFileExists(
        () => getRepositoryLocationHeadReference({ ...place, pathToLocation, branchName: commitHash ?? branchName }),
        () => ask('HEAD /projects/{id}', { path: toPath(place) }),
      ),
    getRepositoryFile: async ({ filePath, branchName, commitHash, ...place }) => {
      const { body } = await ask('GET /projects/{id}/repository/files/{file_path}', {
        path: { ...toPath(place), file_path: filePath },
        query: { ref: commitHash ?? branchName ?? defaultBranch },
      });
      const fileTextContent = new TextDecoder().decode(Buffer.from(body.content, 'base64'));
      return { fileTextContent, commitSHA: body.last_commit_id };
    },
    createCommitInRemoteRepository: async ({ branchName, commitMessage, filePath, fileTextContent, ...given }) => {
      const isEdit = given.changeType === 'edit';
      const action = {
        action: isEdit ? 'update' : 'create',
        file_path: filePath,
        content: fileTextContent,
        ...(isEdit && { last_commit_id: given.parentCommitSHA }),
      } as const;
      const { body } = await ask('POST /projects/{id}/repository/commits', {
        path: toPath(given),
        body: { branch: branchName, commit_message: commitMessage, actions: [action] },
      }).catch((error: unknown) => {
        const message = isResponseError(error) ? findProviderMessage(error.body) : '';
        throw /has changed since/.test(message) ? createGitError('requestConflictError', message) : error;
      });
      return { commitSHA: body.id };
    },
    createBranchInRemoteRepository: async ({ branchName, parentCommitSHA, ...place }) => {
      const { body } = await ask('POST /projects/{id}/repository/branches', {
        path: toPath(place),
        body: { branch: branchName, ref: parentCommitSHA },
      }).catch(refuseBranch(400));
      return { commitSHA: body.commit.id };
    },
    getRepoMetadata: async () => {
      const { id, forked_from_project: parent } = (await ask('GET /projects/{id}', { path: { id: target } })).body;
      return {
        isFork: parent !== undefined,
        repoId: String(id),
        ...(parent && {
          parentRepoId: String(parent.id),
          parentRepoGitUrl: parent.http_url_to_repo,
          parentRepoGitSSHUrl: parent.ssh_url_to_repo,
          parentRepoFullName: parent.path_with_namespace,
          parentRepoHtmlUrl: parent.web_url,
          parentDefaultBranch: parent.default_branch,
          parentPushedAt: parent.last_activity_at,
        }),
      };
    },
    getRepoForks: async () => {
      const { body } = await ask('GET /projects/{id}/forks', { path: { id: target }, query: { per_page: perPage } });
      const parent = body[0]?.forked_from_project;
      return { ...(parent && { repository: toFork(parent) }), childForks: body.map(toFork), grandchildForks: [] };
    },
  } satisfies Partial<ProviderClient>;
};

const toPath = ({ repoOwner, repoName }: RepositoryPlace) => ({ id: `${repoOwner}/${repoName}` });

const toPagination = (headers: HttpAnswer<unknown>['headers']) => ({
  nextPage: Number(headers.get('x-next-page')) || undefined,
});

const toFork = (project: GitlabProject): RepoFork => ({
  nameWithOwner: project.path_with_namespace,
  url: project.http_url_to_repo,
  sshUrl: project.ssh_url_to_repo,
});
