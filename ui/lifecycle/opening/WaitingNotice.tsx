/*
 * Shows the title and message of a request with a single button to give up waiting. The button and
 * the modal's own cancel both end in onAnswer; waitWithNotice then resolves with undefined, while
 * the work itself runs on.
 */
import { getText } from '../../../config/texts/getText.ts';
import type { DialogProps } from '../../frame/dialogs/dialogViews.tsx';
import { Modal } from '../../frame/dialogs/Modal.tsx';
import { useWording } from '../../frame/hooks.tsx';
import type { WaitingRequest } from './waitingNotice.ts';

export const WaitingNotice = ({ request: { title, message }, onAnswer }: DialogProps<WaitingRequest, void>) => {
  const wording = useWording();
  return (
    <Modal
      title={title}
      onCancel={onAnswer}
      footer={
        <button type="button" className="button push" data-autofocus onClick={() => onAnswer()}>
          {getText(wording, 'MODAL_WINDOW___CANCEL')}
        </button>
      }
    >
      <div className="modal-body message-box" role="status">
        <div className="message-box-text">{message}</div>
      </div>
    </Modal>
  );
};
