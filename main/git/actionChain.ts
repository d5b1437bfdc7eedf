import type { GitStep } from '../../common/git/actions.ts';
import type { ChainAnswer, GitFailure, GitOperationStatus, GitStepLabel } from '../../common/git/records.ts';
import { logGitError } from './gitLog.ts';
import { runCommand, type Repository, type RunOptions } from './repository.ts';

export interface ChainStep {
  readonly label: GitStepLabel;
  /** Runs the step. A returned failure doesn't end the chain, while a thrown one does. */
  readonly run: () => Promise<void | 'empty' | FailedStep | StepConflicts>;
}

interface FailedStep {
  readonly error: GitFailure;
  /** If there are conflicts, this error becomes that of the whole chain, although the next steps still run. */
  readonly conflicts?: StepConflicts['conflicts'];
}

/** Conflicts that a successful step has left for the person to solve. */
export interface StepConflicts {
  readonly conflicts: Pick<ChainAnswer, 'mergeConflicts' | 'isMergeInProgress'>;
}

/** Runs the steps one after another until one throws. Details about conflicts are included in the result. */
export const performActionChain = async (folder: string, steps: readonly ChainStep[]): Promise<ChainAnswer> => {
  const gitOperationStatuses: GitOperationStatus[] = [];
  let conflicts: Omit<ChainAnswer, 'gitOperationStatuses'> = {};
  for (const { label, run } of steps) {
    try {
      const result = await run();
      if (typeof result !== 'object') gitOperationStatuses.push({ result: result ?? 'success', label });
      else if ('error' in result) {
        const { error } = result;
        gitOperationStatuses.push({ result: 'error', label, error });
        if (result.conflicts) conflicts = { error, ...result.conflicts };
      } else {
        gitOperationStatuses.push({ result: 'success', label });
        conflicts = result.conflicts;
      }
    } catch (thrown) {
      logGitError(thrown, folder);
      const { code, message, data } = thrown as GitFailure & { readonly data?: object };
      const error = { message, ...(code !== undefined && { code }) };
      gitOperationStatuses.push({ result: 'error', label, error });
      return { gitOperationStatuses, error, ...data };
    }
  }
  return { gitOperationStatuses, ...conflicts };
};

type RunGitStep = (step: GitStep) => ReturnType<ChainStep['run']>;

/** Runs the steps of an action. Steps that need more than their commands are given as functions, by their labels. */
export const performSteps = (
  repository: Repository,
  steps: readonly GitStep[],
  special: Readonly<Record<GitStepLabel, RunGitStep>> = {},
): Promise<ChainAnswer> =>
  performActionChain(
    repository.folder,
    steps.map((step) => {
      const run = special[step.label] ?? ((plain) => runStep(repository, plain));
      return { label: step.label, run: () => run(step) };
    }),
  );

export const runStep = async (
  repository: Repository,
  { commands }: GitStep,
  options?: RunOptions,
): Promise<void | 'empty'> => {
  if (commands.length === 0) return 'empty';
  for (const command of commands) await runCommand(repository, command, options);
};
