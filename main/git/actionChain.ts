import type { GitStep } from '../../common/git/actions.ts';
import type { ChainAnswer, GitFailure, GitOperationStatus, GitStepLabel } from '../../common/git/records.ts';
import { logGitError } from './gitLog.ts';
import { runCommand, type Repository, type RunOptions } from './repository.ts';

export interface ChainStep {
  readonly label: GitStepLabel;
  /** A failure that it answers with doesn't end the chain; one that it throws does. */
  readonly run: () => Promise<void | 'empty' | FailedStep | StepConflicts>;
}

interface FailedStep {
  readonly error: GitFailure;
  /** With these, it is the failure of the whole chain, although that goes on. */
  readonly conflicts?: StepConflicts['conflicts'];
}

/** What a step has left for the person to solve, although it did its work. */
export interface StepConflicts {
  readonly conflicts: Pick<ChainAnswer, 'mergeConflicts' | 'isMergeInProgress'>;
}

/** One step after the other, up to the first that throws. What its error tells of conflicts is in the answer. */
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

/** The steps as the table of actions has them. Some need more than their commands: those come by their labels. */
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
