/*
 * Offers the ways to merge a pull request, a tick to delete its source branch and, if that branch
 * is out of date, a notice with a button to update it. The review and the pull request come from
 * the caller, while access rights and running actions come from the store. The chosen method and
 * the tick stay local until a press hands them to `askAndMerge`. Updating is an action of its own,
 * and merging has to wait while it runs.
 */
import { useState } from 'react';
import type { MergeMethod, PullRequest } from '../../../common/git/providers.ts';
import { getTargetText, getText } from '../../../config/texts/getText.ts';
import { wordingOfProvider } from '../../../config/texts/providerWording.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { Check } from '../../look/Check.tsx';
import { Icon } from '../../look/Icon.tsx';
import { getAction } from '../gitContext.ts';
import { SplitButton } from '../panels/SplitButton.tsx';
import { StepList } from '../panels/StepList.tsx';
import { findRepositoryProvider } from '../repositoryAccount.ts';
import { askAndMerge, mergeMethodTexts, updateSourceBranch } from './merging.ts';
import { isPending, type ReviewState } from './pullRequests.ts';
import { mergingTopic } from './review.ts';

interface MergePanelProps {
  readonly review: ReviewState;
  readonly pullRequest: PullRequest;
}

/** Merges or closes an open pull request. */
export const MergePanel = ({ review, pullRequest }: MergePanelProps) => {
  const dispatch = useWindowDispatch();
  const provider = useWindowState(findRepositoryProvider);
  const isCollaborator = useWindowState(({ pullRequests }) => pullRequests.isCollaborator);
  const isAsking = useWindowState((state) => isPending(state, mergingTopic));
  // Merging during an update would act on a branch that is just changing, so the button waits for
  // it.
  const isUpdating = useWindowState((state) => getAction(state, 'updateSourceBranch').isLoading);
  // Also empty while `review.merging` is missing. Then 'merge' is the one option shown, but a
  // press looks it up in the empty list, finds nothing and passes undefined as the method.
  const { defaultMergeMethod, enabledMergeMethods = [] } = review.merging ?? {};
  // If the provider doesn't say which ways to merge there are, the repository's own way is used.
  const methods = enabledMergeMethods.length > 0 ? enabledMergeMethods : (['merge'] as const);
  // Stays undefined until the person picks one, so a default that arrives later still takes
  // effect.
  const [chosen, setChosen] = useState<MergeMethod>();
  // Starts with what the pull request says and belongs to the person from then on; later changes
  // to the pull request aren't taken over.
  const [deleteSourceBranch, setDeletion] = useState(pullRequest.deleteSourceBranch ?? false);
  // Only a definite false forbids merging. While the answer isn't known, the options stay enabled.
  const isAllowed = isCollaborator !== false;
  // Undefined without a known provider, and `getTargetText` is then called without a special
  // wording.
  const wording = provider && wordingOfProvider(provider);
  const title = getText('GIT_CONTEXT_ACTIONS_MERGE_PR___MERGE');
  return (
    <section className="git-merge" aria-label={title}>
      {review.isSourceBranchOutOfDate && <OutOfDate pullRequest={pullRequest} />}
      <div className="git-panel-buttons">
        <span
          title={isAllowed ? undefined : getText('GIT_CONTEXT_ACTIONS_MERGE_PR___MERGE_MISSED_ACCESS_RIGHT_TOOLTIP')}
        >
          <SplitButton
            label={title}
            isReady={!isAsking && !isUpdating}
            options={methods.map((value) => {
              // Only rebasing is disabled by these conflicts, and only if they are certain. If
              // `hasRebaseConflicts` is undefined, the option stays available.
              const hasConflicts = value === 'rebase' && pullRequest.hasRebaseConflicts === true;
              return {
                value,
                label: getTargetText(wording, mergeMethodTexts[value]),
                isDisabled: !isAllowed || hasConflicts,
                description: hasConflicts
                  ? getText('GIT_CONTEXT_ACTIONS_MERGE_PR___REBASE_DISABLED_TOOLTIP')
                  : undefined,
              };
            })}
            chosen={chosen ?? defaultMergeMethod}
            onChoose={setChosen}
            onPress={(method) =>
              void dispatch(
                askAndMerge({
                  mergeMethod: enabledMergeMethods.find((enabled) => enabled === method),
                  deleteSourceBranch,
                }),
              )
            }
          />
        </span>
        {!pullRequest.sourceBranchOwner && (
          <Check
            label={getText('GIT_CONTEXT_ACTIONS_MERGE_PR___DELETE_SOURCE_BRANCH')}
            value={deleteSourceBranch}
            isDisabled={!isAllowed}
            onChange={setDeletion}
          />
        )}
      </div>
    </section>
  );
};

/**
 * Says which branch is behind which, and updates it on request.
 */
const OutOfDate = ({ pullRequest: { sourceBranch, targetBranch } }: Pick<MergePanelProps, 'pullRequest'>) => {
  const dispatch = useWindowDispatch();
  // The same action that `MergePanel` watches, so one update blocks this notice and the merge
  // button together.
  const { isLoading, actionStatuses } = useWindowState((state) => getAction(state, 'updateSourceBranch'));
  const label = getText('GIT_WARNING_MODAL___SOURCE_BRANCH_IS_OUT_OF_DATE');
  // `inert` keeps clicks and focus out while the update runs, so it can't be started twice from
  // here. The steps are rendered whether or not it is running, so their outcome can still be read
  // afterwards.
  return (
    <div className="notice" inert={isLoading} aria-busy={isLoading}>
      <Icon name="triangleAlert" className="icon warning" />
      <div>
        <p>
          {getText('GIT_CONTEXT_ACTIONS__UPDATE_BRANCH_ACTION_TIP_1')}
          <b>{sourceBranch}</b>
          {getText('GIT_CONTEXT_ACTIONS__UPDATE_BRANCH_ACTION_TIP_2')}
          <b>{targetBranch}</b>
          {'. '}
          {getText('GIT_ERROR_MODAL_THE_BRANCH_IS_OUT_OF_DATE_3')}
        </p>
        <StepList label={label} statuses={actionStatuses} />
        {isLoading && <progress className="thin" aria-label={label} />}
      </div>
      <button type="button" className="button push" onClick={() => void dispatch(updateSourceBranch)}>
        {getText('GIT_CONTEXT_ACTIONS__UPDATE_BRANCH_UPDATE_OPTION')}
      </button>
    </div>
  );
};
