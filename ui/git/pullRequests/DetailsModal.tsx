/*
 * Edits the title and description of a pull request as drafts that live in this dialog until they
 * are saved. The drafts are compared with the pull request to tell whether leaving would lose
 * anything. A successful save closes the dialog, while a failed one leaves it open with the drafts
 * intact.
 */
import { useId, useState } from 'react';
import type { PullRequest } from '../../../common/git/providers.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { DialogProps } from '../../frame/dialogs/dialogViews.tsx';
import { Modal } from '../../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../../frame/dialogs/ModalButtons.tsx';
import { UnsavedButtons } from '../../frame/dialogs/UnsavedButtons.tsx';
import { useLeaving } from '../../frame/dialogs/useLeaving.tsx';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { useBusy } from '../../look/useBusy.tsx';
import { updatePullRequest } from './detailsDialog.ts';
import { MarkdownEditor } from './MarkdownEditor.tsx';
import { isPending } from './pullRequests.ts';
import { changeTopic } from './questions.ts';

/** Title and description of a pull request. */
export const DetailsModal = ({ request: pullRequest, onAnswer }: DialogProps<PullRequest, void>) => {
  const dispatch = useWindowDispatch();
  const id = useId();
  // The pull request gives only the first value. If it changes while the dialog is open, what the
  // person has typed stays.
  const [title, setTitle] = useState(pullRequest.title);
  const [description, setDescription] = useState(pullRequest.description);
  const isBusy = useWindowState((state) => isPending(state, changeTopic));
  // A title of nothing but spaces isn't enough, and a second save has to wait for the one that is
  // pending.
  const isReady = title.trim() !== '' && !isBusy;
  // Compares the texts as typed, so even a space added to the title counts as a change.
  const isChanged = title !== pullRequest.title || description !== pullRequest.description;
  // Once `isAsking` is set, the footer offers to save or discard instead of its usual buttons.
  const { isAsking, leave } = useLeaving(isChanged, onAnswer);
  const action = getText('MODAL_WINDOW___SAVE');
  const save = async () => {
    // Needed although the buttons know `isReady` too: the modal and the Markdown editor can both
    // submit without them.
    if (!isReady) return;
    // The spread keeps the other fields of the pull request, so the action gets a whole one.
    if (await dispatch(updatePullRequest({ ...pullRequest, title: title.trim(), description }))) onAnswer();
  };
  return (
    <Modal
      title={getText('GIT_PR_MODAL_PR_CREATE_TITLE')}
      width={720}
      onCancel={leave}
      onSubmit={() => void save()}
      footer={
        isAsking ? (
          <UnsavedButtons action={action} isReady={isReady} onDiscard={onAnswer} />
        ) : (
          <ModalButtons action={action} isReady={isReady} onCancel={onAnswer} />
        )
      }
    >
      <div className="modal-body git-pr-details" {...useBusy<HTMLDivElement>(isBusy)}>
        <label htmlFor={id}>{getText('GIT_PR_MODAL_PR_TITLE')}</label>
        <input
          id={id}
          className="input"
          dir="auto"
          data-autofocus
          placeholder={getText('GIT_PR_TITLE_INPUT_PLACEHOLDER')}
          value={title}
          onChange={({ target }) => setTitle(target.value)}
        />
        <MarkdownEditor
          label={getText('GIT_PR_MODAL_PR_CREATE_TITLE')}
          placeholder={getText('GIT_PR_MODAL_PR_DESCRIPTION_PLACEHOLDER')}
          value={description}
          onChange={setDescription}
          onSubmit={() => void save()}
        />
      </div>
    </Modal>
  );
};
