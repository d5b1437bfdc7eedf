/** Facts about the service that tests can't verify, in one place. */
export const apiPath = '/api/v4';

/** The right that a token needs. */
export const scope = 'api';
/** The scope of tokens with individual permissions. */
export const fineGrained = 'granular';

/** The lowest role that may push. */
export const developer = 30;

/** GitLab only searches people by three letters or more. */
export const shortestSearch = 3;

/** No merge request is closed and reopened more often than that. */
export const mostStateEvents = 100;

/** Requests for files need a branch. This one is the default branch. */
export const defaultBranch = 'HEAD';

/** The statuses of a merge that isn't possible yet. */
export const mergeRefusals: readonly number[] = [405, 406, 422];

/** The explanations by the detailed status of a merge request. */
export const mergeObstacles: Readonly<Record<string, string>> = {
  blocked_status: 'Another merge request has to be merged first.',
  broken_status: 'There are conflicts with the target branch.',
  checking: 'GitLab is still checking whether it can be merged. Try again in a moment.',
  ci_must_pass: 'A pipeline has to succeed first.',
  ci_still_running: 'A pipeline is still running.',
  conflict: 'There are conflicts with the target branch.',
  discussions_not_resolved: 'All threads have to be resolved first.',
  draft_status: 'It is still a draft.',
  merge_request_blocked: 'Another merge request has to be merged first.',
  need_rebase: 'The source branch has to be rebased first.',
  not_approved: 'It has to be approved first.',
  preparing: 'GitLab is still preparing this merge request. Try again in a moment.',
  requested_changes: 'A reviewer has requested changes.',
  status_checks_must_pass: 'All status checks have to pass first.',
  unchecked: 'GitLab hasn’t checked yet whether it can be merged. Try again in a moment.',
};
