/*
 * Asks for one text in a dialog, on a plain line, a password line or in a textarea. What is typed
 * lives in state; each render trims it, runs the request's check on it and derives from both
 * whether it can be submitted. The trimmed text leaves through onAnswer, and the Cancel button
 * calls the same function without a text.
 */
import { useId, useState, type ChangeEvent } from 'react';
import { Icon } from '../../look/Icon.tsx';
import { PasswordInput } from '../../look/PasswordInput.tsx';
import type { DialogProps } from './dialogViews.tsx';
import { Modal } from './Modal.tsx';
import { ModalButtons } from './ModalButtons.tsx';
import { isSubmitKey } from './submitKey.ts';
import type { TextPromptRequest } from './textPrompt.ts';

export const TextPrompt = ({ request, onAnswer }: DialogProps<TextPromptRequest, string>) => {
  const { title, reason, label, action, value = '', check, isSecret, hasLines } = request;
  const [text, setText] = useState(value);
  const inputId = useId();
  // The check also runs on an empty text, so its message can show before anything is typed.
  const problem = check?.(text.trim());
  const isReady = text.trim() !== '' && !problem;
  // The key handler of the textarea calls this directly, past the disabled button, so the
  // condition is needed here too.
  const submit = () => isReady && onAnswer(text.trim());
  const input = {
    id: inputId,
    className: 'input',
    'data-autofocus': true,
    value: text,
    'aria-invalid': Boolean(problem),
    'aria-describedby': problem && `${inputId}-problem`,
    // PasswordInput gets setText instead, because it hands over the text and not an event.
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => setText(target.value),
  };

  return (
    <Modal
      title={title}
      onCancel={onAnswer}
      onSubmit={submit}
      footer={<ModalButtons action={action} isReady={isReady} onCancel={onAnswer} />}
    >
      <div className="modal-body text-prompt">
        {reason && <p className="text-prompt-reason">{reason}</p>}
        <label htmlFor={inputId}>{label}</label>
        {hasLines ? (
          <textarea {...input} onKeyDown={(event) => isSubmitKey(event) && submit()} />
        ) : isSecret ? (
          <PasswordInput {...input} onChange={setText} />
        ) : (
          <input {...input} dir="auto" onFocus={({ target }) => target.select()} />
        )}
        {problem && (
          <p className="message" id={`${inputId}-problem`}>
            <Icon name="circleX" />
            {problem}
          </p>
        )}
      </div>
    </Modal>
  );
};
