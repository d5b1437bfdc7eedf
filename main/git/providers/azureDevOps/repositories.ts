/*
 * Builds the part of a provider client that works on Azure DevOps repositories through REST
 * requests. A method turns the place it is given into route parameters with toPath, sends typed
 * requests through ask, and maps the answer to the shapes shared by the app. The two fork methods
 * take no place and use the target of the connection instead. Reading a file and committing one
 * are sequences: a commit is looked up first, and the later request is tied to it. The object
 * keeps no state between calls.
 */
import { createGitError } from '../../../../common/git/errorCodes.ts';
import type { FilePlace } from '../../../../common/git/providerOperations.ts';
import type { ConnectionData } from '../../../../common/git/providers.ts';
import { toBranchReference } from '../../../../common/git/references.ts';
import { isResponseError } from '../../../http/responses.ts';
import { toBranchName } from '../branches.ts';
import { directoriesFirst } from '../directoriesFirst.ts';
import { checkFileExists } from '../fileExists.ts';
import { isFoundBy } from '../../../../common/git/isFoundBy.ts';
import type { ProviderClient } from '../providerClient.ts';
import { checkFileIsUnchanged } from '../checkFileIsUnchanged.ts';
import { whenGone } from '../whenGone.ts';
import type { AzureApi } from './api.ts';
import { noCommit } from './constants.ts';
import { repository } from './routes.ts';

/**
 * The user id selects whose organizations are listed, and the organization name is the fallback
 * when that list is refused or lacks it.
 */
type Person = Pick<ConnectionData, 'userId' | 'organizationName'>;

/** Reads and changes files and branches of any repository, without a clone. The service returns complete lists. */
export const createRepositories = (
  { ask, askProfile, target, toPath }: AzureApi,
  { userId, organizationName: own }: Person,
) => {
  // Asks for a single commit, the newest that touches the path, or the newest of the branch when
  // no path is given. Without a branch name both version filters are left out together, so the
  // default branch is searched. An empty list gives an undefined commitSHA instead of an error.
  const getRepositoryLocationHeadReference: ProviderClient['getRepositoryLocationHeadReference'] = async ({
    branchName,
    pathToLocation,
    ...place
  }) => {
    const { body } = await ask(`GET ${repository}/commits`, {
      path: toPath(place),
      query: {
        'searchCriteria.itemPath': pathToLocation && toItemPath(pathToLocation),
        ...(branchName && {
          'searchCriteria.itemVersion.versionType': 'branch',
          'searchCriteria.itemVersion.version': branchName,
        }),
        'searchCriteria.$top': 1,
      },
    });
    return { commitSHA: body.value?.[0]?.commitId };
  };
  // Reads one item as JSON, so that its object id is available and not just the raw file. The
  // content is left out unless asked for, which keeps checks for existence and comparisons of ids
  // small. A failed request rejects, and callers decide what that means.
  const getItem = async ({ filePath, branchName, commitHash, ...place }: FilePlace, includeContent = false) => {
    const query = { path: toItemPath(filePath), $format: 'json', includeContent } as const;
    const version = toVersion({ branchName, commitHash });
    return (await ask(`GET ${repository}/items`, { path: toPath(place), query: { ...query, ...version } })).body;
  };
  /** Finds the object's id, which is the same for the same content. */
  const findObjectId = async (file: FilePlace) => (await getItem(file).catch(whenGone(undefined)))?.objectId;

  return {
    getRepositoryLocationHeadReference,
    // Lists the organizations of the user, with the one of the connection put first if the service
    // did not name it. With "Team" as own, the names "team" and "other" stay as they are, while
    // "other" alone becomes "Team", "other".
    getOrganizations: async ({ searchName }) => {
      const { body } = await askProfile('GET /_apis/accounts', { query: { memberId: userId } }).catch(
        (error: unknown) => {
          // Most tokens are for one organization, and may not list any.
          if (!own || !isResponseError(error)) throw error;
          // An empty answer lets the code below add the own organization, so the list still has
          // one entry to offer. Errors that are not responses, or a connection without an
          // organization, are thrown on.
          return { body: { value: [] } };
        },
      );
      const names = (body.value ?? []).map(({ accountName = '' }) => accountName);
      // Compared without regard to case, since otherwise the same organization could be listed
      // twice.
      const isOwnMissing = own && !names.some((name) => name.toLowerCase() === own.toLowerCase());
      return {
        list: [...(isOwnMissing ? [own] : []), ...names]
          .filter((name) => isFoundBy(searchName, name))
          .map((name) => ({ id: name, name })),
        paginationData: {},
      };
    },
    // The search happens here, after the whole list has arrived: a repository stays if its name
    // contains the text in any case, and an omitted search keeps them all. Disabled repositories
    // are dropped. The project serves as the owner, because routes need it next to the repository
    // name.
    getRepositories: async ({ groupId: organization = own ?? '', searchName = '' }) => {
      const { body } = await ask('GET /{organization}/_apis/git/repositories', { path: { organization } });
      const wanted = searchName.toLowerCase();
      return {
        list: (body.value ?? [])
          .filter(({ name = '', isDisabled }) => !isDisabled && name.toLowerCase().includes(wanted))
          .map(({ name = '', project, defaultBranch }) => ({
            name,
            ownerName: project?.name ?? '',
            defaultBranch: toBranchName(defaultBranch),
          })),
        paginationData: {},
      };
    },
    // The filter limits the refs to branches, so tags do not appear in the list.
    getRepositoryBranches: async (place) => {
      const { body } = await ask(`GET ${repository}/refs`, { path: toPath(place), query: { filter: 'heads' } });
      return { list: (body.value ?? []).map(({ name }) => ({ name: toBranchName(name) })), paginationData: {} };
    },
    getRepositoryDirectoryEntries: async ({ branchName, directoryPath, ...place }) => {
      // This must have the same form as the paths in the answer, because the filter below
      // recognizes the folder itself by comparing the two. For "src" it is "/src", and the entry
      // "/src/a.ts" becomes the name "a.ts" with the entry path "src/a.ts".
      const scopePath = toItemPath(directoryPath);
      const { body } = await ask(`GET ${repository}/items`, {
        path: toPath(place),
        query: { scopePath, recursionLevel: 'oneLevel', ...toVersion({ branchName }) },
      });
      return {
        list: directoriesFirst(
          (body.value ?? [])
            // The list contains the folder itself, and submodules as commits.
            .filter(({ path, gitObjectType }) => path !== scopePath && gitObjectType !== 'commit')
            .map(({ path = '', gitObjectType }) => ({
              name: path.replace(/^.*\//s, ''),
              entryPath: path.replace(/^\//, ''),
              type: gitObjectType === 'tree' ? 'directory' : 'file',
            })),
        ),
        paginationData: {},
      };
    },
    // Both requests are handed over as functions, so neither is sent before checkFileExists calls
    // it. One asks for the file without its content, the other for the repository itself.
    checkRepositoryFileExists: (file) =>
      checkFileExists(
        () => getItem(file),
        () => ask(`GET ${repository}`, { path: toPath(file) }),
      ),
    getRepositoryFile: async ({ commitHash, ...file }) => {
      const latest = { ...file, pathToLocation: file.filePath };
      // Without a given commit, the last one that changed the file is looked up first and the
      // content is then read at exactly that commit. Text and SHA therefore belong together even
      // if the branch moves between the two requests. If no commit is found, getItem falls back to
      // the branch.
      const commitSHA = commitHash ?? (await getRepositoryLocationHeadReference(latest)).commitSHA;
      const { content = '' } = await getItem({ ...file, commitHash: commitSHA }, true);
      return { fileTextContent: content, commitSHA };
    },
    // Commits one file without a clone, in three steps that must keep their order: find the head
    // of the branch, check the file against the commit the caller last saw, then push on top of
    // that head.
    createCommitInRemoteRepository: async ({ filePath, fileTextContent, commitMessage, branchName, ...given }) => {
      const path = toPath(given);
      const name = toBranchReference(branchName);
      const seen = given.parentCommitSHA;
      const { body: refs } = await ask(`GET ${repository}/refs`, { path, query: { filter: `heads/${branchName}` } });
      // The filter also returns branches that only begin with this name.
      const head = refs.value?.find((ref) => ref.name === name)?.objectId;
      await checkFileIsUnchanged({
        filePath,
        seen,
        head,
        // Compares the file's object ids at the two commits, not the commits themselves. If the
        // branch moved on because of other files, both ids are equal and the file counts as
        // unchanged.
        hasChanged: async () => {
          const versions = [seen, head].map((commitHash) => findObjectId({ ...given, filePath, commitHash }));
          const [before, now] = await Promise.all(versions);
          return before !== now;
        },
      });
      const { body } = await ask(`POST ${repository}/pushes`, {
        path,
        body: {
          refUpdates: [{ name, oldObjectId: head ?? seen ?? noCommit }],
          commits: [
            {
              comment: commitMessage,
              changes: [
                {
                  changeType: given.changeType,
                  item: { path: toItemPath(filePath) },
                  newContent: { content: fileTextContent, contentType: 'rawText' },
                },
              ],
            },
          ],
        },
      });
      return { commitSHA: body.commits?.[0]?.commitId };
    },
    // The route takes a list of ref updates and reports on them one by one, so a request that
    // succeeds can still carry a refused update. That is why the result is inspected and turned
    // into an error here. Giving noCommit as the old id states that the branch must not exist yet.
    createBranchInRemoteRepository: async ({ branchName, parentCommitSHA, ...place }) => {
      const { body } = await ask(`POST ${repository}/refs`, {
        path: toPath(place),
        body: [{ name: toBranchReference(branchName), oldObjectId: noCommit, newObjectId: parentCommitSHA }],
      });
      // A missing result leaves success undefined and so ends in the error below, with an empty
      // status.
      const { success, updateStatus = '', newObjectId } = body.value?.[0] ?? {};
      if (success) return { commitSHA: newObjectId };
      const reason = ['refNameConflict', 'staleOldObjectId'].includes(updateStatus)
        ? 'Branch with that name already exists or the commit SHA is outdated.'
        : `Error status: ${updateStatus}`;
      throw createGitError('createBranchValidationError', `Failed to create branch ${branchName}. ${reason}`);
    },
    // Within this method, own is the repository of the connection and hides the organization name
    // of the same name outside. A repository that is not a fork needs no second request.
    getRepoMetadata: async () => {
      const { body: own } = await ask(`GET ${repository}`, { path: target, query: { includeParent: true } });
      if (!own.isFork) return { isFork: false };
      const { name: parentName = '', project } = own.parentRepository ?? {};
      // The parent is addressed by its project and name, while the organization stays that of the
      // target. It is requested separately for its addresses and its default branch.
      const path = { ...target, project: project?.name ?? '', repository: parentName };
      const { body: parent } = await ask(`GET ${repository}`, { path });
      return {
        isFork: true,
        repoId: own.id,
        parentRepoId: parent.id,
        parentRepoGitUrl: parent.remoteUrl,
        parentRepoGitSSHUrl: parent.sshUrl,
        parentRepoFullName: `${parent.project?.name}/${parent.name}`,
        parentRepoHtmlUrl: parent.webUrl,
        parentDefaultBranch: toBranchName(parent.defaultBranch),
      };
    },
    // The route for forks needs the id of a collection, which has to be requested first; the first
    // one listed is used. Only direct forks are asked for, so the list of grandchildren stays
    // empty.
    getRepoForks: async () => {
      const collections = await ask('GET /{organization}/_apis/projectcollections', { path: target });
      const collection = collections.body.value?.[0]?.id ?? '';
      const { body } = await ask(`GET ${repository}/forks/{collection}`, { path: { ...target, collection } });
      return {
        childForks: (body.value ?? []).map(({ name, project, remoteUrl = '', sshUrl = '' }) => ({
          nameWithOwner: `${project?.name}/${name}`,
          url: remoteUrl,
          sshUrl,
        })),
        grandchildForks: [],
      };
    },
  } satisfies Partial<ProviderClient>;
};

/** In Azure, paths begin with a slash. */
const toItemPath = (path: string): string => `/${path.replace(/^\/+/, '')}`;

/** Undefined for the default branch. */
const toVersion = ({ branchName, commitHash }: Pick<FilePlace, 'branchName' | 'commitHash'>) => {
  // A commit wins over a branch: "main" with commit "abc" asks for type "commit" and version
  // "abc", while "main" alone asks for type "branch". With neither, no version is sent.
  const version = commitHash ?? branchName;
  return version === undefined
    ? {}
    : ({
        'versionDescriptor.versionType': commitHash ? 'commit' : 'branch',
        'versionDescriptor.version': version,
      } as const);
};
