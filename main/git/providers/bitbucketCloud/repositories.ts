/*
 * Maps Bitbucket Cloud's routes to repository operations: it lists workspaces, repositories,
 * branches, directory entries and forks, reads files, and writes commits and branches straight to
 * the server. Most methods build their path parameters with `toPath` or `toFilePath`, pass them to
 * `ask`, and turn the optional members of the answer into plain values. Files are addressed by
 * commit, so reading one first resolves a branch to a commit unless the caller already has a hash.
 * Nothing is remembered between calls. The metadata and the forks belong to the fixed `target`,
 * whereas the other repository operations take their place from the request.
 */
import { createGitError } from '../../../../common/git/errorCodes.ts';
import type { FilePlace, RepositoryPlace } from '../../../../common/git/providerOperations.ts';
import type { DirectoryEntry, RepoFork } from '../../../../common/git/providers.ts';
import { withoutEscapes } from '../../../../common/withoutEscapes.ts';
import { refuseBranch } from '../branches.ts';
import { directoriesFirst } from '../directoriesFirst.ts';
import { checkFileExists } from '../fileExists.ts';
import { findPathOnServer } from '../linkedFiles.ts';
import { isFoundBy } from '../../../../common/git/isFoundBy.ts';
import { toOffset, toPageInfo, withCursors } from '../offsetPaging.ts';
import type { ProviderClient } from '../providerClient.ts';
import { createTakenError, checkFileIsUnchanged } from '../checkFileIsUnchanged.ts';
import { findBranch, findNextPage, toCloneAddresses, toPageQuery, toPath, toTerm, type CloudApi } from './api.ts';
import { collectPages } from './collectPages.ts';
import { repository, type CloudEntry, type CloudRepository } from './routes.ts';
import { findCommitInAddress, mostEntries, perPage } from './constants.ts';

/** Reads and changes files and branches of any repository, without a clone. */
export const createRepositories = ({ ask, target }: CloudApi) => {
  const findDefaultBranch = async (place: RepositoryPlace) =>
    (await ask(`GET ${repository}`, { path: toPath(place) })).body.mainbranch?.name;
  // Asks for a single commit, the newest one reachable from the branch that touched the path, or
  // simply the newest one if no path is given. An empty list leaves `commitSHA` undefined, which
  // callers have to handle.
  const getRepositoryLocationHeadReference: ProviderClient['getRepositoryLocationHeadReference'] = async ({
    branchName,
    pathToLocation,
    ...place
  }) => {
    // Only a missing branch name costs the additional request for the default branch.
    const include = branchName ?? (await findDefaultBranch(place));
    const query = { include, path: pathToLocation, pagelen: 1 };
    const { body } = await ask(`GET ${repository}/commits`, { path: toPath(place), query });
    return { commitSHA: body.values?.[0]?.hash };
  };
  /** The commit is used if the branch has a slash in its name, which isn't possible in paths. */
  const toFilePath = async ({ filePath, commitHash, ...branch }: FilePlace) => ({
    ...toPath(branch),
    commit: commitHash ?? (await getRepositoryLocationHeadReference(branch)).commitSHA ?? '',
    path: filePath.split('/'),
  });
  // Both requests are passed as functions, so neither is sent before `checkFileExists` calls it.
  // The second one asks for the repository alone, without any file.
  const checkRepositoryFileExists = (file: FilePlace) =>
    checkFileExists(
      async () => {
        // Resolving the commit inside the callback makes a failure of that lookup reject the same
        // promise as the request for the file.
        const path = await toFilePath(file);
        return ask(`HEAD ${repository}/src/{commit}/{path}`, { path, query: { format: 'meta' } });
      },
      () => ask(`HEAD ${repository}`, { path: toPath(file) }),
    );

  return {
    getRepositoryLocationHeadReference,
    // Bitbucket can't sort or search workspaces.
    getOrganizations: async ({ searchName }) => {
      // No `wanted` is given here, because the search and the sorting below work only on what has
      // been fetched.
      const { found } = await collectPages({
        getPage: (query) => ask('GET /user/workspaces', { query }),
        // The slug serves as the id, and also as the name if there is none: `{ slug: 'shop' }`
        // becomes `{ id: 'shop', name: 'shop' }`.
        toFound: ({ workspace: { slug: id = '', name } = {} }) => [{ id, name: name ?? id }],
        query: { pagelen: perPage },
      });
      const list = found
        .filter(({ id, name }) => isFoundBy(searchName, name, id))
        .toSorted((a, b) => a.name.localeCompare(b.name));
      return { list, paginationData: {} };
    },
    getRepositories: async ({ groupId = '', searchName, page }) => {
      const first = { pagelen: perPage, sort: 'name', q: toTerm('name', searchName, 'contains') };
      const query = toPageQuery(page, first);
      const { body } = await ask('GET /repositories/{workspace}', { path: { workspace: groupId }, query });
      return {
        list: (body.values ?? []).map(({ full_name: fullName = '', mainbranch }) => {
          // "shop/models" is split into the owner "shop" and the name "models".
          const [ownerName = '', name = ''] = fullName.split('/');
          return { name, ownerName, defaultBranch: mainbranch?.name ?? '' };
        }),
        paginationData: { nextPage: findNextPage(body) },
      };
    },
    getRepositoryBranches: async ({ page, ...place }) => {
      const query = toPageQuery(page, { pagelen: perPage, sort: 'name' });
      const { body } = await ask(`GET ${repository}/refs/branches`, { path: toPath(place), query });
      return {
        list: (body.values ?? []).map(({ name = '' }) => ({ name })),
        paginationData: { nextPage: findNextPage(body) },
      };
    },
    getRepositoryDirectoryEntries: async ({ directoryPath, searchName, ...place }) => {
      // The commit is resolved once, before the first page, so all pages describe the same state
      // even if the branch moves in the meantime.
      const path = await toFilePath({ ...place, filePath: directoryPath });
      // Sorting by type puts "commit_directory" before "commit_file", so if the list is cut off at
      // `mostEntries`, it is files that are left out first. A remaining `next` shows that the list
      // was cut off, and the limit is then reported to the caller.
      const { found, next } = await collectPages({
        getPage: (query) => ask(`GET ${repository}/src/{commit}/{path}`, { path, query }),
        toFound: toEntry,
        query: { pagelen: perPage, sort: 'type', q: toTerm('path', searchName, 'contains') },
        wanted: mostEntries,
      });
      return { list: directoriesFirst(found), paginationData: next ? { elementsLimitation: mostEntries } : {} };
    },
    checkRepositoryFileExists,
    getRepositoryFile: async ({ filePath, branchName, commitHash, ...place }) => {
      const latest = { ...place, branchName, pathToLocation: filePath };
      // Without a given hash, this is the last commit that changed this file, which may be older
      // than the head of the branch. The text is read from the same commit that is returned. If
      // none is found, `toFilePath` looks up the head of the branch, and the returned `commitSHA`
      // stays undefined.
      const commitSHA = commitHash ?? (await getRepositoryLocationHeadReference(latest)).commitSHA;
      const path = await toFilePath({ ...place, filePath, branchName, commitHash: commitSHA });
      return { fileTextContent: await ask.getText(`GET ${repository}/src/{commit}/{path}`, { path }), commitSHA };
    },
    createCommitInRemoteRepository: async ({ filePath, fileTextContent, commitMessage, branchName, ...given }) => {
      const path = toPath(given);
      const seen = given.parentCommitSHA;
      // Undefined if the branch wasn't found.
      const head = (await findBranch(ask, path, branchName))?.target?.hash;
      // A new file must not replace an existing one. The check uses `head`, the same commit that
      // is sent as the parent below. Without a branch there is nothing to look in, so it is
      // skipped.
      if (given.changeType === 'add' && head) {
        const { exists } = await checkRepositoryFileExists({ ...given, filePath, commitHash: head });
        if (exists) throw createTakenError();
      }
      // This has to finish before the POST, which would otherwise already have written the file.
      await checkFileIsUnchanged({
        filePath,
        seen,
        head,
        // Looks for one commit that is on the branch, isn't reachable from `seen`, and touched the
        // file. If the branch went from c1 to c2 and c3 since c1 was seen, and only c2 changed the
        // file, the list has one entry and the result is true. If both changed other files, it is
        // empty and the result is false.
        hasChanged: async () => {
          const query = { include: branchName, exclude: seen, path: filePath, pagelen: 1 };
          return Boolean((await ask(`GET ${repository}/commits`, { path, query })).body.values?.length);
        },
      });
      // Bitbucket overwrites any file, but only if this commit is still the last one of the branch.
      const parents = head ?? seen;
      // If the branch wasn't found, `parents` is the commit that the caller has seen. If that is
      // missing too, the field is left out. In the field for the file, leading slashes are reduced
      // to one, so "crm/a.json" and "//crm/a.json" both become "/crm/a.json".
      const { headers } = await ask(`POST ${repository}/src`, {
        path,
        form: {
          branch: branchName,
          message: commitMessage,
          // The slash distinguishes the file from fields with a special meaning.
          [`/${filePath.replace(/^\/+/, '')}`]: new File([fileTextContent], 'file'),
          ...(parents && { parents }),
        },
      });
      // The answer has no body to read, so the new hash is taken from the address in its header.
      return { commitSHA: findCommitInAddress(headers.get('location')) };
    },
    createBranchInRemoteRepository: async ({ branchName, parentCommitSHA, ...place }) => {
      const path = toPath(place);
      // Checked before the POST so that a name clash gets its own message. A refusal of the POST
      // itself goes to `refuseBranch`.
      if (await findBranch(ask, path, branchName)) {
        const message = `Failed to create branch ${branchName}. Branch with that name already exists.`;
        throw createGitError('createBranchValidationError', message);
      }
      const body = { name: branchName, target: { hash: parentCommitSHA } };
      await ask(`POST ${repository}/refs/branches`, { path, body }).catch(refuseBranch(400));
      return { commitSHA: parentCommitSHA };
    },
    getRepoMetadata: async () => {
      const { uuid, parent } = (await ask(`GET ${repository}`, { path: target })).body;
      if (!parent) return { isFork: false };
      const [repoOwner = '', repoName = ''] = (parent.full_name ?? '').split('/');
      // From the parent in the first answer only the full name is used. Its addresses, default
      // branch and date come from this second request.
      const { body } = await ask(`GET ${repository}`, { path: toPath({ repoOwner, repoName }) });
      const { nameWithOwner, url, sshUrl } = toFork(body);
      return {
        isFork: true,
        repoId: uuid,
        parentRepoId: body.uuid,
        parentRepoGitUrl: url,
        parentRepoGitSSHUrl: sshUrl,
        parentRepoFullName: nameWithOwner,
        parentRepoHtmlUrl: body.links?.html?.href,
        parentDefaultBranch: body.mainbranch?.name,
        parentPushedAt: body.updated_on,
      };
    },
    getRepoForks: async (paging) => {
      // `page` and `size` go to the service, while `start` is the offset from which the cursors
      // and the page info are calculated.
      const { start, size, page } = toOffset(paging);
      const { body } = await ask(`GET ${repository}/forks`, { path: target, query: { page, pagelen: size } });
      return {
        childForks: withCursors((body.values ?? []).map(toFork), start),
        grandchildForks: [],
        pageInfo: toPageInfo(start, findNextPage(body) !== undefined),
      };
    },
  } satisfies Partial<ProviderClient>;
};

/**
 * Returns a list so that an entry can be dropped: submodules give an empty one.
 */
const toEntry = ({ path = '', type, attributes }: CloudEntry): readonly DirectoryEntry[] => {
  if (attributes?.includes('subrepository')) return [];
  // "crm/orders/a.json" becomes "a.json". The `s` flag lets the pattern also cross line breaks,
  // which git allows in file names.
  const name = path.replace(/^.*\//s, '');
  return [{ name, entryPath: path, type: type === 'commit_directory' ? 'directory' : 'file' }];
};

const toFork = (given: CloudRepository): RepoFork => {
  const { https: url, ssh: sshUrl } = toCloneAddresses(given);
  return { nameWithOwner: given.full_name ?? '', url, sshUrl };
};

/**
 * Parses links like ".../shop/models/src/main/crm/a.json". If the branch has a slash in its name, the link contains a
 * commit instead.
 */
export const findLinkedFile = (url: string, { domain }: { readonly domain: string }): FilePlace | undefined => {
  const { path = '' } = findPathOnServer(url, domain) ?? {};
  // The first element is the whole match and is skipped. "/shop/models/src/main/crm/a.json" leaves
  // "shop", "models", "main" and "crm/a.json", as only the last group may contain slashes.
  const [, ...words] = /^\/([^/]+)\/([^/]+)\/(?:src|raw)\/([^/]+)\/(.+)$/.exec(path) ?? [];
  if (words.length === 0) return undefined;
  // Escapes are removed after the split, so an escaped slash isn't taken for a separator.
  const [repoOwner = '', repoName = '', revision = '', filePath = ''] = words.map(withoutEscapes);
  // Seven to forty lowercase hexadecimal digits count as a commit, such as "1a2b3c4"; anything
  // else, such as "main", as a branch.
  const isCommit = /^[\da-f]{7,40}$/.test(revision);
  return { repoOwner, repoName, filePath, ...(isCommit ? { commitHash: revision } : { branchName: revision }) };
};
