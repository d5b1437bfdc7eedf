/*
 * Defines the panels that create, check out, push and delete tags. Each one is a plain object
 * whose functions work on the current view: `findObstacle` gives the reason why a button can't be
 * used, `run` gives the thunk to dispatch, and `getSteps` describes the git steps for the same
 * inputs. The meaning of `subject` differs: for a new tag it is a commit's hash or empty, for the
 * other panels it is the tag's name. Names are trimmed in the same way for running and for
 * showing, so both agree.
 */
import { gitActions } from '../../../common/git/actions.ts';
import { getDefaultRemote } from '../../../common/git/remoteAddress.ts';
import { getText } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { shortenHash } from '../history/shortenHash.ts';
import { checkoutBranchFromTag, createTag, deleteTag, pushTag } from '../tags/tagActions.ts';
import { findMergeObstacle, findRemoteObstacle } from './obstacles.ts';
import type { Panel, PanelView } from './panel.ts';

/**
 * Used for the shown steps only, as the actions that run aren't given a remote's name. It is empty
 * if there is no default remote.
 */
const getRemoteName = ({ gitContext }: WindowState): string => getDefaultRemote(gitContext.remotes)?.name ?? '';

/**
 * Offers a tick that concerns the remote under the same condition that frees the button of
 * `pushTagPanel`.
 */
const hasRemote = ({ state }: PanelView): boolean => findRemoteObstacle(state) === undefined;

/** `subject` is the hash of the commit, if one was chosen. */
const getNewTag = ({ inputs, subject }: PanelView) => ({
  tagName: inputs.name.trim(),
  tagDescription: inputs.message.trim(),
  commitHash: subject || undefined,
  pushToRemoteRepository: inputs.isMore,
});

/**
 * The panels made here share one action and differ only in the second part of their heading. Which
 * commit is tagged depends on `subject`, not on the panel that was opened.
 */
const createTagPanelOf = (object: Panel['heading'][1]): Panel => ({
  action: 'createTag',
  heading: ['GIT_CONTEXT_ACTIONS___TAG', object],
  tip: 'GIT_CONTEXT_ACTIONS___TAG_TIP',
  proTip: 'GIT_CONTEXT_ACTIONS___TAG_PRO_TIP',
  fields: [
    {
      kind: 'fact',
      label: 'GIT_CONTEXT_ACTIONS___TAG_COMMIT_LABEL',
      // An empty `subject` means that no commit was chosen. `getNewTag` then leaves out the hash,
      // and the placeholder is shown in its place.
      getValue: ({ subject }) =>
        subject ? shortenHash(subject) : getText('GIT_CONTEXT_ACTIONS___TAG_COMMIT_PLACEHOLDER'),
      tip: 'GIT_CONTEXT_ACTIONS___TAG_COMMIT_TIP',
    },
    {
      kind: 'text',
      name: 'name',
      label: 'GIT_CONTEXT_ACTIONS___TAG_NAME_LABEL',
      placeholder: 'GIT_CONTEXT_ACTIONS___TAG_NAME_PLACEHOLDER',
    },
    {
      kind: 'text',
      name: 'message',
      label: 'GIT_CONTEXT_ACTIONS___TAG_DESCRIPTION_LABEL',
      placeholder: 'GIT_CONTEXT_ACTIONS___TAG_DESCRIPTION_PLACEHOLDER',
    },
    { kind: 'tick', label: 'GIT_CONTEXT_ACTIONS___TAG_PUSH_LABEL', isOffered: hasRemote },
  ],
  buttons: [
    {
      text: 'GIT_CONTEXT_ACTIONS___CREATE_TAG_BUTTON',
      // The check trims as `getNewTag` does, so a name of nothing but spaces counts as missing and
      // never reaches git.
      findObstacle: ({ inputs }) =>
        inputs.name.trim() === '' ? getText('GIT_CONTEXT_ACTIONS___TAG_NAME_PLACEHOLDER') : undefined,
      run: (view) => createTag(getNewTag(view)),
    },
  ],
  // Built from the same `getNewTag` as the run, with the remote's name added for display.
  getSteps: (view) => gitActions.createTag({ ...getNewTag(view), remoteName: getRemoteName(view.state) }),
});

export const createTagPanel = createTagPanelOf('GIT_CONTEXT_ACTIONS___TAG_ACTION_TITLE');
export const tagCommitPanel = createTagPanelOf('GIT_CONTEXT_ACTIONS___TAG_ACTION_SELECTED_COMMIT_TITLE');

/** Here and below, `subject` is the name of the tag. */
export const checkoutTagPanel: Panel = {
  action: 'checkoutTag',
  heading: ['GIT_DETAIL_PANE___TAB_CHECKOUT_TAG_HEADER', 'GIT_CONTEXT_ACTIONS___PUSH_TAG_ACTION_TITLE'],
  tip: 'GIT_DETAIL_PANE___TAB_CHECKOUT_ACTION_TIP',
  proTip: 'GIT_DETAIL_PANE___TAB_CHECKOUT_ACTION_PRO_TIP',
  fields: [
    {
      kind: 'text',
      name: 'name',
      label: 'GIT_DETAIL_PANE___TAB_CHECKOUT_BRANCH_NAME_LABEL',
      placeholder: 'GIT_DETAIL_PANE___TAB_CHECKOUT_BRANCH_NAME_PLACEHOLDER',
    },
  ],
  buttons: [
    {
      text: 'GIT_DETAIL_PANE___TAB_CHECKOUT_CREATE_BUTTON',
      // One reason is shown at a time: the name is asked for only when the state of the repository
      // allows a checkout at all.
      findObstacle: ({ state, inputs }) =>
        findMergeObstacle(state) ??
        (inputs.name.trim() === '' ? getText('GIT_DETAIL_PANE___TAB_CHECKOUT_BRANCH_NAME_PLACEHOLDER') : undefined),
      run: ({ inputs, subject }) => checkoutBranchFromTag(subject, inputs.name.trim()),
    },
  ],
  // Takes the same tag and the same trimmed branch name as `run`. A change to one has to be made
  // in the other too.
  getSteps: ({ inputs, subject }) =>
    gitActions.checkoutBranchFromTag({ tagName: subject, branchName: inputs.name.trim() }),
};

export const pushTagPanel: Panel = {
  action: 'pushTag',
  heading: ['GIT_CONTEXT_ACTIONS___PUSH_TAG', 'GIT_CONTEXT_ACTIONS___PUSH_TAG_ACTION_TITLE'],
  tip: 'GIT_CONTEXT_ACTIONS___PUSH_TAG_TIP',
  buttons: [
    {
      text: 'GIT_CONTEXT_ACTIONS___PUSH_TAG_PUSH_BUTTON',
      // A tag can't be pushed without a usable remote. The tag itself isn't checked here.
      findObstacle: ({ state }) => findRemoteObstacle(state),
      run: ({ subject }) => pushTag(subject),
    },
  ],
  getSteps: ({ state, subject }) => gitActions.pushTag({ tagName: subject, remoteName: getRemoteName(state) }),
};

/**
 * Asks before it deletes. The tick in the panel, read as `isMore`, decides whether the tag is also
 * deleted from the remote.
 */
const askAndDelete = ({ inputs, subject: tagName }: PanelView): Thunk<Promise<boolean>> =>
  async function askAndDeleteAction(dispatch) {
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('GIT_CONTEXT_ACTIONS_COMMANDS_DELETE_TAG'),
        message: getText('MODAL_WINDOW___TAG_TO_DELETE', { tagName }),
        buttons: {
          delete: getText('GIT_CONTEXT_ACTIONS___DELETE_TAG_BUTTON'),
          cancel: getText('GIT_CONTEXT_ACTIONS__CANCEL_BUTTON'),
        },
        isDestructive: true,
      }),
    );
    // Any answer but 'delete' gives false and dispatches nothing. Otherwise the result is that of
    // the deletion itself.
    return choice === 'delete' && dispatch(deleteTag(tagName, inputs.isMore));
  };

export const deleteTagPanel: Panel = {
  action: 'deleteTag',
  heading: ['GIT_CONTEXT_ACTIONS___DELETE_TAG', 'GIT_CONTEXT_ACTIONS___DELETE_TAG_ACTION_TITLE'],
  tip: 'GIT_CONTEXT_ACTIONS___DELETE_TAG_TIP',
  fields: [
    {
      kind: 'tick',
      label: 'GIT_CONTEXT_ACTIONS___DELETE_TAG_DELETE_FROM_REMOTE_REPOSITORY',
      isOffered: hasRemote,
    },
  ],
  buttons: [
    {
      text: 'GIT_CONTEXT_ACTIONS___DELETE_TAG_BUTTON',
      // The button can always be pressed, as `askAndDelete` puts its question first.
      findObstacle: () => undefined,
      run: askAndDelete,
    },
  ],
  // The remote's name is passed even if the tick is off; `deleteFromRemoteRepository` carries the
  // choice.
  getSteps: ({ state, inputs, subject }) =>
    gitActions.deleteTag({
      tagName: subject,
      deleteFromRemoteRepository: inputs.isMore,
      remoteName: getRemoteName(state),
    }),
};
