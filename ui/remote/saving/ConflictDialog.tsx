/*
 * Lets the person choose how to go on when the remote file has newer commits than the open model.
 * The request only says whether there are conflicts; from that follow the choices, the preselected
 * one and the explanation. The choice is kept here until the form is submitted and then given back
 * as the answer, while cancelling answers with no choice. Carrying it out is left to the caller.
 */
import { useState } from 'react';
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import type { DialogProps } from '../../frame/dialogs/dialogViews.tsx';
import { Modal } from '../../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../../frame/dialogs/ModalButtons.tsx';
import { RadioGroup } from '../../look/Radio.tsx';
import type { ConflictRequest, Reconciliation } from './conflictDialog.ts';
import './saving.css';

/**
 * The first text is the label of the choice and, once it is chosen, of the submit button; the
 * second explains it. The `Record` type makes a new way without texts a type error.
 */
const texts: Readonly<Record<Reconciliation, readonly [TextKey, TextKey]>> = {
  merge: ['SAVE_TO_REMOTE_REPOSITORY_MERGE_CHANGES', 'SAVE_TO_REMOTE_REPOSITORY_MERGE_CHANGES_DESCRIPTION'],
  review: ['SAVE_TO_REMOTE_REPOSITORY_REVIEW_CHANGES', 'SAVE_TO_REMOTE_REPOSITORY_REVIEW_CHANGES_DESCRIPTION'],
  solve: ['SAVE_TO_REMOTE_REPOSITORY_SOLVE_CONFLICTS', 'SAVE_TO_REMOTE_REPOSITORY_SOLVE_CONFLICTS_DESCRIPTION'],
  newBranch: ['SAVE_TO_REMOTE_REPOSITORY_CREATE_NEW_BRANCH', 'SAVE_TO_REMOTE_REPOSITORY_CREATE_NEW_BRANCH_DESCRIPTION'],
  keepLocal: ['SAVE_TO_REMOTE_REPOSITORY_KEEP_LOCAL', 'SAVE_TO_REMOTE_REPOSITORY_KEEP_LOCAL_WARNING'],
  keepIncoming: ['SAVE_TO_REMOTE_REPOSITORY_KEEP_INCOMING', 'SAVE_TO_REMOTE_REPOSITORY_KEEP_INCOMING_WARNING'],
};

/** Somebody else was quicker. What loses nothing stands first. */
export const ConflictDialog = ({ request, onAnswer }: DialogProps<ConflictRequest, Reconciliation>) => {
  const { hasConflicts } = request;
  // Merging isn't offered with conflicts, and giving up one side isn't offered without them, since
  // nothing needs to be lost then.
  const ways: readonly Reconciliation[] = hasConflicts
    ? ['solve', 'newBranch', 'keepLocal', 'keepIncoming']
    : ['merge', 'review', 'newBranch'];
  // Submitting at once takes the first way: "solve" with conflicts, "merge" without.
  const [way, setWay] = useState(ways[0] as Reconciliation);
  return (
    <Modal
      title={getText('SYNC_REMOTE_CHANGES__DETECTED_TITLE')}
      width={540}
      onCancel={onAnswer}
      onSubmit={() => onAnswer(way)}
      footer={<ModalButtons action={getText(texts[way][0])} onCancel={onAnswer} />}
    >
      <div className="modal-body remote-form">
        <p>
          {getText(
            hasConflicts
              ? 'MODEL_SOURCE_COMPARE__ERROR_MERGE_CONFLICTS'
              : 'SAVE_TO_REMOTE_REPOSITORY__ERROR_REMOTE_FILE_HAS_RECENT_COMMITS',
          )}
        </p>
        <fieldset className="reconciliations">
          <RadioGroup
            value={way}
            choices={ways.map((each) => [each, <Way key={each} way={each} />])}
            isFocused
            onChange={setWay}
          />
        </fieldset>
      </div>
    </Modal>
  );
};

/**
 * The first text has to be the same as on the button, so both read it from `texts`.
 */
const Way = ({ way }: { readonly way: Reconciliation }) => (
  <span>
    {getText(texts[way][0])}
    <small>{getText(texts[way][1])}</small>
  </span>
);
