/*
 * Asks what to do with an imported object that clashes with one in the model, and answers with a
 * strategy and whether it holds for all further conflicts. The three strategy buttons go through
 * one function, so the checkbox counts for whichever is pressed. Cancelling answers with nothing,
 * and the checkbox is then lost.
 */
import { useState } from 'react';
import { shortenList } from '../../common/shortenList.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Conflict, ConflictAnswer, Strategy } from '../../formats/importing/conflicts.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { useWording } from '../frame/hooks.tsx';
import { Check } from '../look/Check.tsx';
import { getLevelName } from './questions.ts';

/**
 * A conflict that names nothing in `onlyInModel` gets an empty list, and the paragraph about what
 * would go is left out.
 */
export const ConflictDialog = ({
  request: { level, name, onlyInModel = [] },
  onAnswer,
}: DialogProps<Conflict, ConflictAnswer>) => {
  const wording = useWording();
  const [applyToAll, setApplyToAll] = useState(false);
  const entityType = getLevelName(wording, level);
  // Called while rendering, it returns the handler for a button. Each render makes new handlers,
  // so a press sends the current state of the checkbox: ticking it and pressing Enter gives {
  // strategy: 'merge', applyToAll: true }, as merging is the submit button.
  const choose = (strategy: Strategy) => () => onAnswer({ strategy, applyToAll });
  return (
    <Modal
      title={getTargetText(wording, 'MODAL_WINDOW___RESOLVE_CONFLICTS_HEADER', { entityType })}
      width={480}
      onCancel={onAnswer}
      onSubmit={choose('merge')}
      footer={
        <>
          <button type="button" className="button" onClick={() => onAnswer()}>
            {getTargetText(wording, 'MODAL_WINDOW___RESOLVE_CONFLICTS_CANCEL')}
          </button>
          <button type="button" className="button push" onClick={choose('keepBoth')}>
            {getTargetText(wording, 'MODAL_WINDOW___RESOLVE_CONFLICTS_KEEP_BOTH')}
          </button>
          <button type="button" className="button" onClick={choose('replace')}>
            {getTargetText(wording, 'MODAL_WINDOW___RESOLVE_CONFLICTS_REPLACE')}
          </button>
          <button type="submit" className="button primary" data-autofocus>
            {getTargetText(wording, 'MODAL_WINDOW___RESOLVE_CONFLICTS_MERGE')}
          </button>
        </>
      }
    >
      <div className="modal-body importing">
        <p>{getTargetText(wording, 'MODAL_WINDOW___RESOLVE_CONFLICTS_MESSAGE', { name })}</p>
        {onlyInModel.length > 0 && (
          <p>{getTargetText(wording, 'IMPORT___WOULD_GO', { names: shortenList(onlyInModel).join(', ') })}</p>
        )}
        <Check
          label={getTargetText(wording, 'MODAL_WINDOW___RESOLVE_CONFLICTS_APPLY_TO_ALL', { entityType })}
          value={applyToAll}
          onChange={setApplyToAll}
        />
      </div>
    </Modal>
  );
};
