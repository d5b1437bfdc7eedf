/*
 * Shows the form for a commit: its message, and whether it goes to the current branch or to a new
 * one. The request is the initial form, edited in a local copy and returned whole on submit, so a
 * caller can show it again with a problem and nothing typed is lost. Instead of a form, the answer
 * can also be "elsewhere", which asks for another location.
 */
import { useId, useState } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import type { DialogProps } from '../../frame/dialogs/dialogViews.tsx';
import { Modal } from '../../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../../frame/dialogs/ModalButtons.tsx';
import { describeTarget } from '../describeSharedModel.ts';
import type { SaveForm } from './saveDialog.ts';
import { ErrorLine } from '../../look/ErrorLine.tsx';
import { Radio } from '../../look/Radio.tsx';
import './saving.css';

/**
 * Cancelling answers with no value, which the caller has to tell apart from a form and from
 * "elsewhere".
 */
export const SaveDialog = ({ request, onAnswer }: DialogProps<SaveForm, SaveForm | 'elsewhere'>) => {
  const [form, setForm] = useState(request);
  const { target, commitMessage, newBranchName, problem } = form;
  const { branchName } = target;
  // `undefined` stands for the current branch and any string, even an empty one, for a new branch.
  // Testing for truthiness would close the name field as soon as it is emptied.
  const isNewBranch = newBranchName !== undefined;
  // On the current branch the optional call gives `undefined`, which isn't '', so only the message
  // counts. A new branch named "  " is trimmed to '' and blocks the commit.
  const isReady = commitMessage.trim() !== '' && newBranchName?.trim() !== '';
  // Judged by the request and not by the edited form, so that the focus doesn't depend on what is
  // being typed.
  const isOnlyBranchMissing = request.newBranchName === '' && request.commitMessage !== '';
  const id = useId();
  // An edit makes the last problem outdated, so it disappears, unless `changes` brings one itself.
  const change = (changes: Partial<SaveForm>) => setForm({ ...form, problem: undefined, ...changes });
  return (
    <Modal
      title={getText('SAVE_TO_REMOTE_REPOSITORY__SAVE_TO_REMOTE_REPOSITORY_HEADER')}
      width={540}
      onCancel={onAnswer}
      onSubmit={() => isReady && onAnswer(form)}
      footer={
        <ModalButtons action={getText('SAVE_TO_REMOTE_REPOSITORY__COMMIT')} isReady={isReady} onCancel={onAnswer}>
          <button type="button" className="button" onClick={() => onAnswer('elsewhere')}>
            {getText('SAVE_TO_REMOTE_REPOSITORY__SAVE_TO_ANOTHER_LOCATION')}
          </button>
        </ModalButtons>
      }
    >
      <div className="modal-body remote-form">
        <p>{describeTarget(target)}</p>
        <label htmlFor={id}>{getText('SAVE_TO_REMOTE_REPOSITORY__COMMIT_MESSAGE')}</label>
        <input
          id={id}
          className="input"
          data-autofocus={!isOnlyBranchMissing || undefined}
          placeholder={getText('SAVE_TO_REMOTE_REPOSITORY__COMMIT_MESSAGE_PLACEHOLDER')}
          value={commitMessage}
          onChange={({ target: input }) => change({ commitMessage: input.value })}
        />
        <fieldset>
          <Radio
            label={
              <>
                {getText('SAVE_TO_REMOTE_REPOSITORY__COMMIT_TO_CURRENT_BRANCH')}
                <span className="name secondary" title={branchName}>
                  {branchName}
                </span>
              </>
            }
            group="branch"
            isChosen={!isNewBranch}
            isDisabled={branchName === undefined}
            onChoose={() => change({ newBranchName: undefined })}
          />
          <Radio
            label={getText('SAVE_TO_REMOTE_REPOSITORY__CREATE_NEW_BRANCH')}
            group="branch"
            isChosen={isNewBranch}
            onChoose={() => change({ newBranchName: newBranchName ?? '' })}
          />
          {isNewBranch && (
            <input
              className="input"
              autoFocus
              data-autofocus
              aria-label={getText('SAVE_TO_REMOTE_REPOSITORY__NEW_BRANCH_NAME_PLACEHOLDER')}
              placeholder={getText('SAVE_TO_REMOTE_REPOSITORY__NEW_BRANCH_NAME_PLACEHOLDER')}
              value={newBranchName}
              onChange={({ target: input }) => change({ newBranchName: input.value })}
            />
          )}
        </fieldset>
        {problem && <ErrorLine>{problem}</ErrorLine>}
      </div>
    </Modal>
  );
};
