import type { MergeMethod, PullRequest } from '../../../common/git/providers.ts';
import type { ChainAnswer, Comparison, RemoteRecord } from '../../../common/git/records.ts';
import { getDefaultRemote, maskAddress } from '../../../common/git/remoteAddress.ts';
import { escapeHtml } from '../../../common/escape.ts';
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { keepSetting } from '../../store/keptSettings.ts';
import type { Thunk } from '../../store/store.ts';
import { gitContextChanged } from '../gitContext.ts';
import { reviewChanges } from '../review.ts';
import { getRepositoryRequest, runOnRepository } from '../runOnRepository.ts';
import { decrementOpenPullRequestCounts } from './lists.ts';
import { reviewChanged } from './pullRequests.ts';
import { askRepositoryProvider, changeAtProvider } from './questions.ts';
import { recentMergeMethodKey, updateReviewEvents } from './review.ts';

export const mergeMethodTexts: Readonly<Record<MergeMethod, TextKey>> = {
  merge: 'GIT_CONTEXT_ACTIONS_MERGE_PR___MERGE',
  mergeCommit: 'GIT_CONTEXT_ACTIONS_MERGE_PR___MERGE_COMMIT',
  squash: 'GIT_CONTEXT_ACTIONS_MERGE_PR___SQUASH',
  squashAndFastForwardOnly: 'GIT_CONTEXT_ACTIONS_MERGE_PR___SQUASH_AND_FAST_FORWARD_ONLY',
  rebase: 'GIT_CONTEXT_ACTIONS_MERGE_PR___REBASE',
  rebaseAndMerge: 'GIT_CONTEXT_ACTIONS_MERGE_PR___REBASE_AND_MERGE',
  rebaseAndFastForwardOnly: 'GIT_CONTEXT_ACTIONS_MERGE_PR___REBASE_AND_FAST_FORWARD_ONLY',
  fastForward: 'GIT_CONTEXT_ACTIONS_MERGE_PR___FAST_FORWARD',
  fastForwardOnly: 'GIT_CONTEXT_ACTIONS_MERGE_PR___FAST_FORWARD_ONLY',
};
