/*
 * Shows the privacy policy and hands the person's choice to whoever opened the dialog. The policy
 * is imported as raw text and formatted by `Markdown` as the dialog is drawn.
 */
import { getText } from '../../config/texts/getText.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import Markdown from '../look/Markdown.tsx';
import policy from './PrivacyPolicy.md?raw';
import './help.css';

/**
 * The answers must stay the two that `privacyDialog` is defined with. The box around the policy
 * has a tab stop, so that the long text can be reached and scrolled with the keyboard.
 */
const PrivacyDialog = ({ onAnswer }: DialogProps<undefined, 'consent' | 'cancel'>) => (
  <Modal
    title={getText('MODAL_WINDOW__TITLE_PRIVACY_POLICY')}
    width={640}
    footer={
      <>
        <button type="button" className="button push" onClick={() => onAnswer('cancel')}>
          {getText('MODAL_WINDOW___CANCEL_CONSENT')}
        </button>
        <button type="button" className="button primary" onClick={() => onAnswer('consent')}>
          {getText('MODAL_WINDOW___BUTTON_CONSENT')}
        </button>
      </>
    }
  >
    <div className="modal-body privacy">
      <p>{getText('MODAL_WINDOW___PRIVACY_POLICY_MESSAGE')}</p>
      <div className="privacyText" tabIndex={0} data-autofocus>
        <Markdown text={policy} />
      </div>
    </div>
  </Modal>
);

export default PrivacyDialog;
