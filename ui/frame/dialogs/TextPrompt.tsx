import { useId, useState } from 'react';
import { Icon } from '../../look/Icon.tsx';
import type { DialogProps } from './dialogViews.tsx';
import { Modal } from './Modal.tsx';
import { ModalButtons } from './ModalButtons.tsx';
import type { TextPromptRequest } from './textPrompt.ts';

export const TextPrompt = ({ request, onAnswer }: DialogProps<TextPromptRequest, string>) => {
  const { title, reason, label, action, value = '', check, isSecret } = request;
  const [text, setText] = useState(value);
  const inputId = useId();
  const problem = check?.(text.trim());
  const isReady = text.trim() !== '' && !problem;

  return (
    <Modal
      title={title}
      onCancel={onAnswer}
      onSubmit={() => isReady && onAnswer(text.trim())}
      footer={<ModalButtons action={action} isReady={isReady} onCancel={onAnswer} />}
    >
      <div className="modal-body text-prompt">
        {reason && <p className="text-prompt-reason">{reason}</p>}
        <label htmlFor={inputId}>{label}</label>
        <input
          id={inputId}
          className="input"
          type={isSecret ? 'password' : 'text'}
          data-autofocus
          value={text}
          aria-invalid={Boolean(problem)}
          aria-describedby={problem && `${inputId}-problem`}
          onFocus={({ target }) => target.select()}
          onChange={({ target }) => setText(target.value)}
        />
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
