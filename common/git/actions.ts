import type { RequestOf } from '../messages/channels.ts';
import type { ActionChannels, TagChannels } from './channels.ts';
import type { BranchPlace, GitStepLabel, StoppedOperation } from './records.ts';
import { toBranchReference, toTagReference } from './references.ts';
import { splitRemoteBranch } from './remoteAddress.ts';

/** A command line, for the main process to run and for a person to read: `printCommand`. */
export interface GitCommand {
  /** The words after "git", without the files that the command is about. */
  readonly args: readonly string[];
  /**
   * The files of the command. Git takes these names literally, whatever signs they have. Whoever runs the command
   * decides how they reach git.
   */
  readonly paths?: readonly string[];
}

export interface GitStep {
  /** The key of the step's text. */
  readonly label: GitStepLabel;
  /** An empty list where the step has nothing to do. */
  readonly commands: readonly GitCommand[];
}

type Words<Name extends keyof (ActionChannels & TagChannels)> = Omit<RequestOf<Name>, 'repositoryFolderPath'>;

/** The steps of each operation, in their order. The first that fails ends it. */
export const gitActions = {
  commitFiles: ({ filePaths, commitMessage, isMergeCommit, stoppedOperation }: Words<'git:commitFiles'> & Stopped) => [
    step('ADD', withPaths(['add'], filePaths)),
    isMergeCommit
      ? step('COMMIT', { args: [stoppedOperation ?? 'merge', '--continue'] })
      : // Otherwise files that another program has staged would go along.
        step('COMMIT', withPaths(['commit', '--only', `--message=${commitMessage}`], filePaths)),
  ],

  /** With `isNewFolder`, nothing in the folder of the subtree has been committed yet. */
  pullCommits: ({ remoteNames, ...words }: Merging & { readonly remoteNames: readonly string[] }) => {
    // Only the branch's own remote is fetched, since another one may be out of reach.
    const ofBranch = splitRemoteBranch(words.sourceBranch ?? '', remoteNames);
    const asked = ofBranch ? [ofBranch.remoteName] : remoteNames;
    return [
      step('FETCH', ...asked.map((name) => fetchRemote(name, '--no-tags'))),
      step('MERGE', ...mergeCommands(words)),
      step('FETCH_REMOTE_TAGS', ...asked.filter((name) => name === 'origin').map(fetchTags)),
    ];
  },
  mergeBranch: (words: Words<'git:mergeBranch'>) => [step('MERGE_CHANGES', ...mergeCommands(words))],
  pushCommits: ({ place, sourceBranch, setUpstream }: Words<'git:pushCommits'> & Placed) => [
    step('PUSH', {
      args: [
        'push',
        '--progress',
        ...(setUpstream ? ['--set-upstream'] : []),
        place.remoteName,
        // With the source alone, git's settings could choose another target.
        `${toBranchReference(sourceBranch)}:${toBranchReference(place.name)}`,
      ],
    }),
  ],

  /** Names each file: since the person was asked, another program may have written more files, which must stay. */
  discardChanges: ({ addedFilePaths = [], modifedFilePaths = [] }: Words<'git:discardChanges'>) => [
    step('RESET', withPaths(['reset', '--quiet'], [...addedFilePaths, ...modifedFilePaths])),
    ...(modifedFilePaths.length > 0 ? [step('CHECKOUT_PATH', withPaths(['checkout'], modifedFilePaths))] : []),
    ...(addedFilePaths.length > 0 ? [step('CLEAN', withPaths(removeUntracked, addedFilePaths))] : []),
  ],
  stashFiles: ({ filePaths, stashMessage }: Words<'git:stashFiles'>) => {
    const args = ['stash', 'push', '--include-untracked', ...(stashMessage ? [`--message=${stashMessage}`] : [])];
    if (!filePaths) return [step('STASH', { args })];
    return [step('RESET', withPaths(['reset', '--quiet'], filePaths)), step('STASH', withPaths(args, filePaths))];
  },
  /** `ref`: "stash@{0}". */
  applyStash: ({ ref, shouldPopStash }: StashReference & { readonly shouldPopStash?: boolean | undefined }) => [
    shouldPopStash
      ? step('STASH_POP_SELECTED', { args: ['stash', 'pop', ref] })
      : step('STASH_APPLY', { args: ['stash', 'apply', ref] }),
  ],
  dropStash: ({ ref }: StashReference) => [step('STASH_DROP_SELECTED', { args: ['stash', 'drop', ref] })],

  createTag: (words: Words<'git:createTag'> & InRemote) => {
    const { tagName, tagDescription, commitHash, pushToRemoteRepository, remoteName } = words;
    // By default, git leaves out lines that begin with "#".
    const description = tagDescription ? ['--annotate', '--cleanup=whitespace', `--message=${tagDescription}`] : [];
    return [
      step('CREATE_TAG', { args: ['tag', ...description, tagName, ...(commitHash ? [commitHash] : [])] }),
      ...(pushToRemoteRepository ? gitActions.pushTag({ tagName, remoteName }) : []),
    ];
  },
  pushTag: ({ tagName, remoteName }: Words<'git:pushTag'> & InRemote) => [
    step('PUSH_TAG', { args: ['push', '--progress', remoteName, toTagReference(tagName)] }),
  ],
  deleteTag: ({ tagName, deleteFromRemoteRepository, remoteName }: Words<'git:deleteTag'> & InRemote) => [
    ...(deleteFromRemoteRepository
      ? [step('DELETE_TAG_FROM_REMOTE', { args: ['push', remoteName, '--delete', toTagReference(tagName)] })]
      : []),
    step('DELETE_TAG', { args: ['tag', '--delete', tagName] }),
  ],
  checkoutBranchFromTag: ({ tagName, branchName }: Words<'git:checkoutBranchFromTag'>) => [
    step('CHECKOUT_BRANCH_FROM_TAG', { args: ['checkout', '-b', branchName, toTagReference(tagName)] }),
  ],

  /** `place`: that of the remote's branch that goes too. */
  deleteBranch: ({ branchName, place }: { readonly branchName: string } & Partial<Placed>) => [
    ...(place
      ? [
          deletion('GIT_REMOVE_BRANCH_REMOTE_TITLE', [
            'push',
            place.remoteName,
            '--delete',
            toBranchReference(place.name),
          ]),
        ]
      : []),
    deletion('GIT_REMOVE_BRANCH_SUBMIT_BUTTON_TITLE', ['branch', '--delete', '--force', branchName]),
  ],
} as const;

/** Prints the command as a person would type it. */
export const printCommand = ({ args, paths }: GitCommand): string =>
  ['git', ...args, ...(paths ? ['--', ...paths] : [])].map(quote).join(' ');

interface InRemote {
  readonly remoteName: string;
}

interface Placed {
  readonly place: BranchPlace;
}

interface Stopped {
  /** The operation that the commit ends, where that isn't a merge. */
  readonly stoppedOperation?: StoppedOperation | null;
}

interface StashReference {
  readonly ref: string;
}

const step = (name: string, ...commands: readonly (GitCommand | undefined)[]): GitStep => ({
  label: `GIT_CONTEXT_ACTIONS_COMMANDS_${name}`,
  commands: commands.filter((command) => command !== undefined),
});

const deletion = (label: GitStepLabel, args: readonly string[]): GitStep => ({ label, commands: [{ args }] });

/** Without paths, git would take all files, so there is no command then. */
const withPaths = (args: readonly string[], paths: readonly string[]): GitCommand | undefined =>
  paths.length > 0 ? { args, paths } : undefined;

/** Without `--progress`, a long download is silent and seems to have died. */
const fetchRemote = (name: string, ...options: readonly string[]): GitCommand => ({
  args: ['fetch', '--prune', '--progress', ...options, name],
});
const fetchTags = (name: string): GitCommand => ({
  args: ['fetch', '--progress', '--force', name, 'refs/tags/*:refs/tags/*'],
});

interface Merging {
  readonly sourceBranch?: string | undefined;
  readonly subtreeFolderPath?: string | undefined;
  readonly isNewFolder?: boolean | undefined;
}

const mergeCommands = (words: Merging): readonly GitCommand[] => {
  const { sourceBranch, subtreeFolderPath, isNewFolder } = words;
  if (!sourceBranch) return [];
  if (!subtreeFolderPath) return [{ args: ['merge', '--commit', sourceBranch] }];
  const join = ['merge', '--allow-unrelated-histories'];
  // Git doesn't know the folder yet, and would put the files of the other repository beside it.
  if (isNewFolder) {
    return [
      { args: [...join, '--strategy=ours', '--no-commit', sourceBranch] },
      { args: ['read-tree', `--prefix=${subtreeFolderPath}/`, '-u', sourceBranch] },
      // Where the branch was merged before, this is a commit like any other.
      { args: ['commit', `--message=Merge ${sourceBranch} into ${subtreeFolderPath}`] },
    ];
  }
  return [{ args: [...join, '--commit', `--strategy-option=subtree=${subtreeFolderPath}`, sourceBranch] }];
};

/** With `-d`, new folders are removed too. */
const removeUntracked = ['clean', '--force', '-d'] as const;

/** Whoever copies the command into a shell, or into PowerShell, must not run what a stranger's folder is called. */
const quote = (word: string): string => {
  if (/^[\w@%+=:,./{}^~*-]+$/.test(word)) return word;
  return /[$`!]/.test(word) ? `'${word.replaceAll("'", String.raw`'\''`)}'` : `"${word.replaceAll(/["\\]/g, '\\$&')}"`;
};
