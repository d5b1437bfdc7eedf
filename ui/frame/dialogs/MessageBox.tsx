/*
 * Draws a message box inside `Modal` from a request, and hands the key of the pressed entry of
 * `request.buttons` to `onAnswer`. Cancelling by Escape answers too, but without a key. Whether
 * the person has consented is state of the box itself, passed down to the buttons, where it holds
 * back the main one. A button with a `run` dispatches that instead of answering, so pressing it
 * doesn't end the box by itself.
 */
import { useState } from 'react';
import { explainSystemErrors } from '../../../common/systemErrors.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import { Check } from '../../look/Check.tsx';
import { Icon } from '../../look/Icon.tsx';
import { Markup } from '../../look/Markup.tsx';
import { useWindowDispatch, useWording } from '../hooks.tsx';
import { showToast } from '../toast/toast.ts';
import type { DialogProps } from './dialogViews.tsx';
import type { MessageBoxRequest, MessageType } from './messageBox.ts';
import { Modal } from './Modal.tsx';

const icons = { info: 'info', success: 'circleCheck', warning: 'triangleAlert', error: 'circleX' } as const;

export const MessageBox = ({ request, onAnswer }: DialogProps<MessageBoxRequest, string>) => {
  const { type = 'info', title, message = '', html, advice, details, consent } = request;
  const buttonCount = Object.keys(request.buttons).length;
  // Without a consent text there is nothing to agree to, so consent counts as given. This is read
  // at the first render only.
  const [hasConsent, setConsent] = useState(consent === undefined);
  // Four buttons get 640 pixels whatever else is shown, two with details 560, and two below a
  // plain message 440.
  return (
    <Modal
      title={title}
      width={buttonCount > 3 ? 640 : details || consent || 'report' in request.buttons ? 560 : 440}
      onCancel={onAnswer}
      footer={<Buttons request={request} hasConsent={hasConsent} onAnswer={onAnswer} />}
    >
      <div className="modal-body message-box" role={type === 'error' ? 'alert' : undefined}>
        <Icon name={icons[type]} className={`icon ${type satisfies MessageType}`} />
        <div className="message-box-text">
          {html === undefined ? explainSystemErrors(message) : <Markup html={html} />}
          {advice && <p className="message-box-advice">{advice}</p>}
          {consent && <Check label={consent} value={hasConsent} onChange={setConsent} />}
          {details && <Details text={details} isOpen={type === 'warning'} />}
        </div>
      </div>
    </Modal>
  );
};

/** The first button that works is the one that people look for: it stands last, where a dialog ends. */
const Buttons = ({
  request,
  hasConsent,
  onAnswer,
}: DialogProps<MessageBoxRequest, string> & { readonly hasConsent: boolean }) => {
  const dispatch = useWindowDispatch();
  const buttons = Object.entries(request.buttons);
  // Consent isn't looked at here: a button that waits for it stays the main one, and no other
  // moves up. When all are disabled, `first` is undefined.
  const [first] = buttons.find(([, button]) => typeof button === 'string' || !button.isDisabled) ?? [];
  const [last] = buttons.at(-1) ?? [];
  // Of `{ remove, cancel }` in a destructive request, `cancel` gets the focus, so that a hasty
  // Enter destroys nothing.
  const focused = request.isDestructive ? last : first;
  return buttons.toReversed().map(([name, button], index) => {
    const { text, isDisabled, tooltip, run } = typeof button === 'string' ? { text: button } : button;
    // Entries are drawn in reverse: `{ save, discard, cancel }` gives cancel, discard, save. Index
    // 0 is therefore the last entry, here `cancel`, which gets "push", while `save` gets
    // "primary".
    const classes = [
      'button',
      index === 0 && 'push',
      name === first && (request.isDestructive ? 'destructive' : 'primary'),
      // After a click, a browser shows no ring, and Enter would press what nobody sees.
      name === focused && request.isDestructive && 'preselected',
    ];
    return (
      <button
        key={name}
        type="button"
        className={classes.filter(Boolean).join(' ')}
        disabled={isDisabled || (name === first && !hasConsent)}
        title={tooltip}
        data-autofocus={name === focused || undefined}
        onClick={() => (run ? dispatch(run) : onAnswer(name))}
      >
        {text}
      </button>
    );
  });
};

/** "    at openModel (…)": others are what git or a server has said. */
const isStack = (text: string): boolean => /^ +at /m.test(text);

/** A warning is about its details; an error says itself what has gone wrong. */
const Details = ({ text, isOpen }: { readonly text: string; readonly isOpen: boolean }) => {
  const wording = useWording();
  const dispatch = useWindowDispatch();
  // The toast comes only after the clipboard has taken the text, so a refused write reports no
  // success.
  const copy = async () => {
    await navigator.clipboard.writeText(text);
    dispatch(showToast(getTargetText(wording, 'GIT_PROVIDER_GITHUB_OAUTH_COPY_CODE_TO_CLIPBOARD_SUCCESS_MESSAGE')));
  };
  return (
    <details open={isOpen}>
      <summary>
        {getTargetText(wording, isStack(text) ? 'MODAL_WINDOW___ERROR_STACK_TRACE' : 'PROPERTIES_PANE___TAB_DETAILS')}
      </summary>
      <pre className="code">{text}</pre>
      <button type="button" className="button" onClick={() => void copy()}>
        {getTargetText(wording, 'MODAL_WINDOW___COPY_TO_CLIPBOARD')}
      </button>
    </details>
  );
};
