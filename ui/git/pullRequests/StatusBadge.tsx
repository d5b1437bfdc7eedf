/*
 * Shows how far a pull request is, either as a lone icon with a tooltip or as a tag with the text
 * beside the icon. Both take the drawing and a class for the tone from one table and their words
 * from describeState, which needs the provider that is read from the window state.
 */
import closedIcon from 'lucide-static/icons/git-pull-request-closed.svg?raw';
import mergedIcon from 'lucide-static/icons/git-merge.svg?raw';
import openIcon from 'lucide-static/icons/git-pull-request.svg?raw';
import type { GitProviderId, PullRequestState } from '../../../common/git/providers.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import { wordingOfProvider } from '../../../config/texts/providerWording.ts';
import { useWindowState } from '../../frame/hooks.tsx';
import { Icon } from '../../look/Icon.tsx';
import { findRepositoryProvider } from '../repositoryAccount.ts';

/**
 * Both components look a state up here without a fallback, so a state that is missing in this
 * table would fail while rendering.
 */
const states = {
  open: { drawing: openIcon, text: 'GIT_PR_STATUS_OPEN', tone: 'success' },
  merged: { drawing: mergedIcon, text: 'GIT_PR_STATUS_MERGED', tone: '' },
  closed: { drawing: closedIcon, text: 'GIT_PR_STATUS_CLOSED', tone: 'error' },
} as const;

interface StatusProps {
  readonly state: PullRequestState;
}

export const StatusIcon = ({ state }: StatusProps) => {
  const provider = useWindowState(findRepositoryProvider);
  const { drawing, tone } = states[state];
  return (
    <span className="git-pr-icon" title={describeState(state, provider)}>
      <Icon name={{ drawing }} className={`icon ${tone}`} />
    </span>
  );
};

/** How far a pull request is, in the words of its provider. */
export const StatusBadge = ({ state }: StatusProps) => {
  const provider = useWindowState(findRepositoryProvider);
  const { drawing, tone } = states[state];
  return (
    <span className="tag git-pr-badge">
      <Icon name={{ drawing }} className={`icon ${tone}`} />
      {describeState(state, provider)}
    </span>
  );
};

/**
 * The provider can be undefined; then undefined is passed on in place of a wording.
 */
const describeState = (state: PullRequestState, provider: GitProviderId | undefined): string =>
  getTargetText(provider && wordingOfProvider(provider), states[state].text);
