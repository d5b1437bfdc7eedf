/*
 * Warns about lineage and asks whether to record it, answering with the state of one checkbox. The
 * import dialog waits for this answer before it sends its request, and goes on only if there is
 * one.
 */
import { useState } from 'react';
import { getTargetText } from '../../config/texts/getText.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWording } from '../frame/hooks.tsx';
import { Check } from '../look/Check.tsx';
import type { LineageAnswer } from './questions.ts';

/** Asked before a migration, since the sources of its fields can't be recorded afterwards. */
export const LineageDialog = ({ onAnswer }: DialogProps<object, LineageAnswer>) => {
  const wording = useWording();
  // Recording is off unless ticked. Confirming without a tick answers { enablesLineage: false },
  // which is still an answer: the import goes on without lineage, whereas cancelling stops it.
  const [enablesLineage, setEnablesLineage] = useState(false);
  return (
    <Modal
      title={getTargetText(wording, 'MODAL_WINDOW___WARNING')}
      width={480}
      onCancel={onAnswer}
      onSubmit={() => onAnswer({ enablesLineage })}
      footer={<ModalButtons action={getTargetText(wording, 'MODAL_WINDOW___OK')} onCancel={onAnswer} />}
    >
      <div className="modal-body importing">
        <p>{getTargetText(wording, 'MODAL_WINDOW___DDL_LINEAGE_WARNING')}</p>
        <Check
          label={getTargetText(wording, 'MODAL_WINDOW___DDL_LINEAGE_CAPTURE')}
          value={enablesLineage}
          isFocused
          onChange={setEnablesLineage}
        />
      </div>
    </Modal>
  );
};
