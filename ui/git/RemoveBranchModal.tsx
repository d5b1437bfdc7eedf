/*
 * Asks for confirmation before a branch is removed and answers with whether its remote copy goes
 * too. The typed text and the checkbox are the only state. On each render judgeRemoval turns them
 * into whether the button is ready and how many commits would be lost, so both follow the input at
 * once.
 */
import { useId, useState } from 'react';
import { getText } from '../../config/texts/getText.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { Check } from '../look/Check.tsx';
import { Icon } from '../look/Icon.tsx';
import { judgeRemoval, type BranchToRemove } from './branches.ts';

export const RemoveBranchModal = ({
  request: branch,
  onAnswer,
}: DialogProps<BranchToRemove, { readonly deleteFromRemoteRepository: boolean }>) => {
  // The checkbox appears only for a branch with a published name. For others
  // deleteFromRemoteRepository keeps its first value, false.
  const { branchName, published } = branch;
  const id = useId();
  const [typed, setTyped] = useState('');
  const [deleteFromRemoteRepository, setRemote] = useState(false);
  // The same isReady guards the button and onSubmit, so submitting the form in another way doesn't
  // answer too early either. The count depends on the checkbox as well as on the branch, and the
  // warning is left out at 0.
  const { isReady, lostCount: count } = judgeRemoval(branch, { typed, deleteFromRemoteRepository });
  return (
    <Modal
      title={getText('GIT_REMOVE_BRANCH_MODAL_TITLE')}
      onCancel={onAnswer}
      onSubmit={() => isReady && onAnswer({ deleteFromRemoteRepository })}
      footer={
        <ModalButtons action={getText('GIT_REMOVE_BRANCH_SUBMIT_BUTTON_TITLE')} isReady={isReady} onCancel={onAnswer} />
      }
    >
      <div className="modal-body text-prompt">
        <label htmlFor={id}>{getText('GIT_REMOVE_BRANCH_MODAL_MESSAGE', { branchName })}</label>
        <input
          id={id}
          className="input"
          data-autofocus
          placeholder={getText('GIT_REMOVE_BRANCH_MODAL_INPUT_PLACEHOLDER')}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
        />
        {published && (
          <Check
            label={`${getText('GIT_REMOVE_BRANCH_REMOTE_TITLE')} ${published}`}
            value={deleteFromRemoteRepository}
            onChange={setRemote}
          />
        )}
        {count > 0 && (
          <p className="notice" role="status">
            <Icon name="triangleAlert" className="icon warning" />
            {getText('GIT_REMOVE_BRANCH_LOST_COMMITS', { count })}
          </p>
        )}
      </div>
    </Modal>
  );
};
