/*
 * Lists repositories, branches and directories, reads and commits single files, and creates
 * branches through GitHub's REST routes. Places come with each call, except for getRepositories,
 * which lists what the person can reach, and getRepoMetadata, which uses the repository of the API
 * object. Reading a file first settles on a commit and then asks for the content at that commit.
 * Writing goes straight to a branch, and an edit names the hash of the file it replaces.
 */
import { createGitError } from '../../../../common/git/errorCodes.ts';
import type { FilePlace, RepositoryPlace } from '../../../../common/git/providerOperations.ts';
import { isResponseError } from '../../../http/responses.ts';
import { toBranchReference } from '../../../../common/git/references.ts';
import { refuseBranch } from '../branches.ts';
import { directoriesFirst } from '../directoriesFirst.ts';
import { checkFileExists } from '../fileExists.ts';
import { findLinkedPage } from '../linkHeader.ts';
import { isFoundBy } from '../../../../common/git/isFoundBy.ts';
import { searchPages } from '../searchPages.ts';
import type { ProviderClient } from '../providerClient.ts';
import type { GithubApi, GithubRecords, GithubRoutes } from './api.ts';
import { acceptRawFile, mostEntries, perPage } from './constants.ts';

/** Reads and changes files and branches of any repository, without a clone. */
export const createRepositories = ({ rest, repository }: GithubApi) => {
  // Finds the newest commit on the branch that touched the path, by asking for a list of one. The
  // hash is undefined if no commit matches or the repository is empty.
  const getRepositoryLocationHeadReference = async ({
    branchName,
    pathToLocation,
    ...place
  }: Parameters<ProviderClient['getRepositoryLocationHeadReference']>[0]) => {
    const { body } = await rest('GET /repos/{owner}/{repo}/commits', {
      path: toPath(place),
      query: { sha: branchName, path: pathToLocation, per_page: 1, page: 1 },
    }).catch(whenEmpty);
    return { commitSHA: body[0]?.sha };
  };
  // GitHub answers with an array for a directory and with one object for anything else, so callers
  // have to test the shape before they use it.
  const getContent = async (place: RepositoryPlace & { readonly filePath: string }, ref: string | undefined) => {
    const path = { ...toPath(place), path: place.filePath };
    return (await rest('GET /repos/{owner}/{repo}/contents/{path}', { path, query: { ref } })).body;
  };
  // A given commit is used without a request. Otherwise this is the last commit that changed the
  // file, which may be older than the head of the branch.
  const findCommit = async ({ commitHash, filePath, ...place }: FilePlace) =>
    commitHash ?? (await getRepositoryLocationHeadReference({ ...place, pathToLocation: filePath })).commitSHA;

  return {
    getRepositoryLocationHeadReference,
    // The names are filtered here: a search would need the person's organizations, which most tokens may not read.
    getRepositories: ({ searchName, page = 1 }) =>
      searchPages({
        searchName,
        page: Number(page),
        // The filter runs after the page has arrived, so a page of repositories may yield few
        // matches or none and still have a successor. That is why "next" comes from the header and
        // not from the number found.
        getPage: async (number) => {
          const { body, headers } = await rest('GET /user/repos', {
            query: {
              affiliation: 'owner,collaborator,organization_member',
              sort: 'updated',
              per_page: perPage,
              page: number,
            },
          });
          const found = body
            .filter(({ name }) => isFoundBy(searchName, name))
            .map(({ name, owner, default_branch: defaultBranch }) => ({ name, ownerName: owner.login, defaultBranch }));
          return { found, next: findLinkedPage(headers, 'next') };
        },
      }),
    getRepositoryBranches: async ({ page = 1, ...place }) => {
      // Number also accepts a page that arrives as text, such as "2".
      const query = { per_page: perPage, page: Number(page) };
      const { body, headers } = await rest('GET /repos/{owner}/{repo}/branches', { path: toPath(place), query });
      return {
        list: body.map(({ name }) => ({ name })),
        paginationData: { nextPage: findLinkedPage(headers, 'next') },
      };
    },
    getRepositoryDirectoryEntries: async ({ directoryPath, branchName, ...place }) => {
      const content = await getContent({ ...place, filePath: directoryPath }, branchName);
      // The path of a file gives an object instead of an array, and then the list is empty.
      const entries = Array.isArray(content) ? content : [];
      // The limit is compared with the entries as GitHub sent them, before the filter. Counted
      // afterwards, a full answer with one submodule would fall below the limit and seem complete.
      return {
        list: directoriesFirst(
          entries.filter(isOpenable).map(({ name, path, type }) => ({
            name,
            entryPath: path,
            type: type === 'dir' ? 'directory' : 'file',
          })),
        ),
        paginationData: entries.length >= mostEntries ? { elementsLimitation: mostEntries } : {},
      };
    },
    // The second request asks for the repository alone. Its answer can tell a missing file from a
    // repository that can't be reached.
    checkRepositoryFileExists: ({ filePath, branchName, commitHash, ...place }) => {
      const path = toPath(place);
      // A commit wins over the branch, so the check refers to a fixed state if one is given.
      const query = { ref: commitHash ?? branchName };
      return checkFileExists(
        () => rest('HEAD /repos/{owner}/{repo}/contents/{path}', { path: { ...path, path: filePath }, query }),
        () => rest('HEAD /repos/{owner}/{repo}', { path }),
      );
    },
    getRepositoryFile: async (file) => {
      // Settled before the content is read, so that the text and the returned commit belong
      // together even if the branch moves between the two requests.
      const commitSHA = await findCommit(file);
      // Without a branch or a commit, GitHub would return the file of the default branch.
      const ref = commitSHA ?? file.branchName;
      const content = await getContent(file, ref);
      // Directories, symbolic links and submodules end here.
      if (!isFile(content)) throw createGitError('providerHostIssue', `${file.filePath} is no file.`);
      // For files above a megabyte, GitHub leaves out the content.
      const isWhole = content.encoding === 'base64';
      // The base64 text is turned into bytes and then read as UTF-8: "aGk=" gives "hi". The
      // decoder drops a byte order mark and replaces invalid bytes, so the text of a binary file
      // can't be turned back into the file. The other request must use the same ref, or the text
      // might not match the hash below.
      const fileTextContent = isWhole
        ? new TextDecoder().decode(Buffer.from(content.content, 'base64'))
        : await rest.getText('GET /repos/{owner}/{repo}/contents/{path}', {
            path: { ...toPath(file), path: file.filePath },
            query: { ref },
            headers: { accept: acceptRawFile },
          });
      return { fileTextContent, fileSHA: content.sha, commitSHA };
    },
    createCommitInRemoteRepository: async ({ filePath, fileTextContent, commitMessage, branchName, ...given }) => {
      // A new file is sent without a hash, and GitHub then refuses the request if the path is
      // already taken.
      const isEdit = given.changeType === 'edit';
      // GitHub checks the hash of the file that is replaced, and not the commit.
      const findReplaced = async () => {
        // Reads the hash at the parent commit if there is one. If the file has changed on the
        // branch since, the hashes differ and GitHub refuses the commit instead of overwriting the
        // newer text. With the branch name as fallback, the current file is replaced.
        const content = await getContent({ ...given, filePath }, given.parentCommitSHA ?? branchName);
        return isFile(content) ? content.sha : undefined;
      };
      // This one request both stores the file and commits it to the branch. The lookup of the
      // replaced file runs only for an edit whose file hash wasn't given.
      const { body } = await rest('PUT /repos/{owner}/{repo}/contents/{path}', {
        path: { ...toPath(given), path: filePath },
        body: {
          message: commitMessage,
          branch: branchName,
          content: Buffer.from(fileTextContent).toString('base64'),
          ...(isEdit && { sha: given.parentFileSHA ?? (await findReplaced()) }),
        },
      });
      return { commitSHA: body.commit.sha, fileSHA: body.content?.sha };
    },
    // GitHub answers with status 422 if the reference exists already or isn't valid, and
    // refuseBranch is given that status to handle.
    createBranchInRemoteRepository: async ({ branchName, parentCommitSHA, ...place }) => {
      const { body } = await rest('POST /repos/{owner}/{repo}/git/refs', {
        path: toPath(place),
        body: { ref: toBranchReference(branchName), sha: parentCommitSHA },
      }).catch(refuseBranch(422));
      return { commitSHA: body.object.sha };
    },
    // GitHub names a parent only for forks. For other repositories the fields of the parent are
    // absent, not empty.
    getRepoMetadata: async () => {
      const { fork, parent } = (await rest('GET /repos/{owner}/{repo}', { path: repository })).body;
      return {
        isFork: fork,
        ...(parent && {
          parentRepoGitUrl: parent.clone_url,
          parentRepoGitSSHUrl: parent.ssh_url,
          parentRepoFullName: parent.full_name,
          parentRepoHtmlUrl: parent.html_url,
          parentDefaultBranch: parent.default_branch,
          parentPushedAt: parent.pushed_at ?? undefined,
        }),
      };
    },
  } satisfies Partial<ProviderClient>;
};

/** For an empty repository, GitHub refuses to list commits with the status of a conflict. */
const whenEmpty = (error: unknown): { readonly body: GithubRoutes['GET /repos/{owner}/{repo}/commits']['answer'] } => {
  // Other failures are thrown on, so that a missing repository or a lost connection isn't mistaken
  // for an empty history.
  if (!isResponseError(error) || error.status !== 409) throw error;
  return { body: [] };
};

const toPath = ({ repoOwner, repoName }: RepositoryPlace) => ({ owner: repoOwner, repo: repoName });

/**
 * The last member stands for entries that are neither directory nor file, such as symbolic links.
 */
type Content = GithubRecords['content-directory'] | GithubRecords['content-file'] | { readonly type: string };

const isFile = (content: Content): content is GithubRecords['content-file'] =>
  !Array.isArray(content) && (content as { readonly type: string }).type === 'file';

/** Submodules are listed as files, but have no content. */
const isOpenable = ({ type, download_url: address }: GithubRecords['content-directory'][number]): boolean =>
  type === 'dir' || (type === 'file' && address !== null);
