/*
 * Lists projects, repositories, branches, folders and forks, and reads or commits single files
 * through the API of the server. Operations on files and branches get the place of their
 * repository from the caller, while those about forks use the target of the connection. A file is
 * read at a fixed commit, which is returned with the text, so that a later edit can name the
 * commit it is based on. If the server has no default branch, a folder is read from the branch
 * that was changed last.
 */
import { basename } from 'node:path/posix';
import { createGitError } from '../../../../common/git/errorCodes.ts';
import type { RepositoryPlace } from '../../../../common/git/providerOperations.ts';
import type { DirectoryEntry } from '../../../../common/git/providers.ts';
import { getText } from '../../../../config/texts/getText.ts';
import { isResponseError } from '../../../http/responses.ts';
import { refuseBranch } from '../branches.ts';
import { directoriesFirst } from '../directoriesFirst.ts';
import { findProviderMessage } from '../explainFailure.ts';
import { checkFileExists } from '../fileExists.ts';
import { isFoundBy } from '../../../../common/git/isFoundBy.ts';
import { searchPages } from '../searchPages.ts';
import { toOffset, toPageInfo, withCursors } from '../offsetPaging.ts';
import type { ProviderClient } from '../providerClient.ts';
import { whenGone } from '../whenGone.ts';
import { findNextStart, toPath, type ServerApi } from './api.ts';
import { repository, type ServerEntry } from './routes.ts';
import { forgeryRefusal, noDefaultBranch, perLongPage, perPage } from './constants.ts';
import { findLink, toCloneAddresses } from './links.ts';

/**
 * Reads and changes files and branches of any repository, without a clone. Pages are identified by the index of their
 * first entry.
 */
export const createRepositories = ({ ask, target }: ServerApi) => {
  const getRepositoryLocationHeadReference: ProviderClient['getRepositoryLocationHeadReference'] = async ({
    branchName,
    pathToLocation,
    ...place
  }) => {
    // The path limits the list to commits that changed this location, and the limit of 1 keeps the
    // newest. So the result may be older than the head of the branch, and it is undefined if the
    // list is empty.
    const query = { until: branchName, path: pathToLocation, limit: 1 };
    const { body } = await ask(`GET ${repository}/commits`, { path: toPath(place), query });
    return { commitSHA: body.values?.[0]?.id };
  };
  const findDefaultBranch = async (place: RepositoryPlace): Promise<string | undefined> => {
    const path = toPath(place);
    const found = await ask(`GET ${repository}/default-branch`, { path }).catch(whenGone(undefined));
    // Older servers only have this route, which newer ones will remove.
    const { body } = found ?? (await ask(`GET ${repository}/branches/default`, { path }));
    // An empty repository has no branch, and the answer is empty.
    return (body as typeof body | undefined)?.displayId;
  };
  const findLatestBranch = async (place: RepositoryPlace): Promise<string | undefined> => {
    // Ordered by MODIFICATION, the branch that was changed last comes first, so one entry is
    // enough.
    const query = { orderBy: 'MODIFICATION', limit: 1 } as const;
    return (await ask(`GET ${repository}/branches`, { path: toPath(place), query })).body.values?.[0]?.displayId;
  };
  const getRepositoryDirectoryEntries: ProviderClient['getRepositoryDirectoryEntries'] = async (given) => {
    const { branchName, directoryPath, page = 0, ...place } = given;
    const path = toPath(place);
    const query = { start: Number(page), limit: perLongPage, at: branchName, blame: true, noContent: true };
    try {
      // The root folder has an empty path and a route of its own. Other paths are split into their
      // segments, so "crm/models" becomes ["crm", "models"].
      const { children } = (
        directoryPath
          ? await ask(`GET ${repository}/browse/{path}`, { path: { ...path, path: directoryPath.split('/') }, query })
          : await ask(`GET ${repository}/browse`, { path, query })
      ).body;
      return {
        list: directoriesFirst((children.values ?? []).flatMap((entry) => toEntry(entry, directoryPath))),
        paginationData: { nextPage: findNextStart(children) },
      };
    } catch (error) {
      const isUndecided = isResponseError(error) && noDefaultBranch.test(findProviderMessage(error.body));
      // A second try makes sense only if the caller has named no branch. It can't repeat forever,
      // since the next call has a branchName, which leaves latest undefined and throws the error.
      const latest = isUndecided && !branchName ? await findLatestBranch(place) : undefined;
      // Also the way out for all other failures, so the caller sees the original error.
      if (!latest) throw error;
      return getRepositoryDirectoryEntries({ ...given, branchName: latest });
    }
  };

  return {
    getRepositoryLocationHeadReference,
    getRepositoryDirectoryEntries,
    getProjects: async ({ searchName, page = 0 }) => {
      const query = { start: Number(page), limit: perPage, name: searchName || undefined };
      const { body } = await ask('GET /api/latest/projects', { query });
      // A project without a name is listed by its key.
      return {
        list: (body.values ?? []).map(({ key = '', name = key }) => ({ id: key, name })),
        paginationData: { nextPage: findNextStart(body) },
      };
    },
    // The list of all repositories can be searched by name, but on older servers not by project.
    getRepositories: ({ groupId: projectKey = '', searchName, page = 0 }) =>
      searchPages({
        searchName,
        page: Number(page),
        // The filter runs here, after the page has arrived, and also drops archived repositories.
        // A page can therefore give few or no results although more follow, so next comes from the
        // server's page and not from the number of results.
        getPage: async (start) => {
          const query = { start, limit: perLongPage };
          const { body } = await ask('GET /api/latest/projects/{projectKey}/repos', { path: { projectKey }, query });
          const found = (body.values ?? [])
            .filter(({ archived, name = '', slug = '' }) => !archived && isFoundBy(searchName, name, slug))
            .map(({ slug = '', project, defaultBranch = '' }) => ({
              name: slug,
              ownerName: project?.key ?? '',
              defaultBranch,
            }));
          return { found, next: findNextStart(body) };
        },
      }),
    getRepositoryBranches: async ({ page = 0, ...place }) => {
      const path = toPath(place);
      const query = { start: Number(page), limit: perLongPage, orderBy: 'MODIFICATION' } as const;
      // The default branch is needed for the first page only, and both requests run at the same
      // time. A repository whose default branch is gone still gets its list.
      const [{ body }, usual] = await Promise.all([
        ask(`GET ${repository}/branches`, { path, query }),
        query.start === 0 ? findDefaultBranch(place).catch(whenGone(undefined)) : undefined,
      ]);
      const names = (body.values ?? []).map(({ displayId = '' }) => displayId);
      // The default branch is put first, and the Set drops its second mention: "main" with ["dev",
      // "main"] gives main, dev. If it belongs to a later page, it appears there again.
      return {
        list: [...new Set([...(usual ? [usual] : []), ...names])].map((name) => ({ name })),
        paginationData: { nextPage: findNextStart(body) },
      };
    },
    checkRepositoryFileExists: ({ filePath, branchName, commitHash, ...place }) => {
      const path = toPath(place);
      // A commit is more exact than a branch, so it takes precedence if both are given.
      const query = { at: commitHash ?? branchName, limit: 1 };
      // The second request asks for the repository itself, so that a missing file can be told from
      // a repository that can't be reached.
      return checkFileExists(
        () => ask(`HEAD ${repository}/browse/{path}`, { path: { ...path, path: filePath.split('/') }, query }),
        () => ask(`HEAD ${repository}`, { path }),
      );
    },
    getRepositoryFile: async ({ filePath, branchName, commitHash, ...place }) => {
      const latest = { ...place, branchName, pathToLocation: filePath };
      // Looks up the commit first and then reads the file at exactly that commit. Text and
      // commitSHA thus belong together, even if someone commits in between. If no commit is found,
      // the branch is used and commitSHA is undefined.
      const commitSHA = commitHash ?? (await getRepositoryLocationHeadReference(latest)).commitSHA;
      const fileTextContent = await ask.getText(`GET ${repository}/raw/{path}`, {
        path: { ...toPath(place), path: filePath.split('/') },
        query: { at: commitSHA ?? branchName },
      });
      return { fileTextContent, commitSHA };
    },
    createCommitInRemoteRepository: async ({ filePath, fileTextContent, commitMessage, branchName, ...given }) => {
      // The form carries the text as a file, named "a.json" for the path "crm/a.json". For an
      // edit, sourceCommitId tells the server which state the change is based on, so that it can
      // refuse if the file has changed since. A new file has no such state, so the field is left
      // out.
      const { body } = await ask(`PUT ${repository}/browse/{path}`, {
        path: { ...toPath(given), path: filePath.split('/') },
        form: {
          content: new File([fileTextContent], basename(filePath), { type: 'application/json' }),
          message: commitMessage,
          branch: branchName,
          ...(given.changeType === 'edit' && { sourceCommitId: given.parentCommitSHA }),
        },
      });
      return { commitSHA: body.id };
    },
    createBranchInRemoteRepository: async ({ branchName, parentCommitSHA, ...place }) => {
      // The order of the two handlers matters. The first one replaces the error of a refused form
      // by an explanation and throws all others again, so that the second one can judge them by
      // their status.
      const { body } = await ask(`POST ${repository}/branches`, {
        path: toPath(place),
        body: { name: branchName, startPoint: parentCommitSHA },
      })
        .catch(explainForgery)
        .catch(refuseBranch(400, 409));
      return { commitSHA: body.latestCommit };
    },
    getRepoMetadata: async () => {
      const { id, origin } = (await ask(`GET ${repository}`, { path: target })).body;
      // Only a fork has an origin, so any other repository is done after one request.
      if (!origin) return { isFork: false };
      const parent = { repoOwner: origin.project?.key ?? '', repoName: origin.slug ?? '' };
      const parentDefaultBranch = await findDefaultBranch(parent);
      const { https, ssh } = toCloneAddresses(origin);
      return {
        isFork: true,
        repoId: String(id),
        parentRepoId: String(origin.id),
        parentRepoGitUrl: https,
        parentRepoGitSSHUrl: ssh,
        parentRepoFullName: `${origin.project?.name}/${origin.slug}`,
        parentRepoHtmlUrl: findLink(origin.links, 'self'),
        parentDefaultBranch,
      };
    },
    getRepoForks: async (paging) => {
      const { start, size } = toOffset(paging);
      const { body } = await ask(`GET ${repository}/forks`, { path: target, query: { start, limit: size } });
      const forks = (body.values ?? []).map(({ project, slug, links }) => {
        const { https: url, ssh: sshUrl } = toCloneAddresses({ links });
        return { nameWithOwner: `${project?.key}/${slug}`, url, sshUrl };
      });
      // The listed forks aren't searched for forks of their own, so grandchildForks stays empty.
      return {
        childForks: withCursors(forks, start),
        grandchildForks: [],
        pageInfo: toPageInfo(start, findNextStart(body) !== undefined),
      };
    },
  } satisfies Partial<ProviderClient>;
};

const toEntry = ({ path, type }: ServerEntry, folder: string): readonly DirectoryEntry[] => {
  // The server joins folders that contain nothing but one other folder, so an entry may have
  // several components. Only the first one is shown, as a folder: in "crm", the components
  // ["models", "old"] give the name "models" and the entryPath "crm/models".
  const [name = '', ...rest] = path.components;
  // The files of a submodule belong to another repository and can't be opened from here.
  if (type === 'SUBMODULE') return [];
  const isFile = type === 'FILE' && rest.length === 0;
  return [{ name, entryPath: folder ? `${folder}/${name}` : name, type: isFile ? 'file' : 'directory' }];
};

/**
 * Throws in every case, so as a handler for catch it adds nothing to the type of the result.
 * Errors with another cause pass through unchanged.
 */
const explainForgery = (error: unknown): never => {
  if (!isResponseError(error) || !forgeryRefusal.test(findProviderMessage(error.body))) throw error;
  const message = getText('SAVE_TO_REMOTE_REPOSITORY__BITBUCKET_XSRF_VALIDATION_FAILED');
  throw createGitError('createBranchValidationError', message);
};
