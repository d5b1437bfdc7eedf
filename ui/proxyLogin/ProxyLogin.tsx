/*
 * Draws the form that asks for a proxy's username and password. Both are held in local state while
 * the person types, and submitting hands them to onAnswer, which also serves as the cancel
 * callback. On later attempts the focus moves from the name to the password, and a refusal is
 * shown.
 */
import { useId, useState } from 'react';
import type { ProxyLogin as Login, ProxyLoginQuestion } from '../../common/channels/proxy.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { Icon } from '../look/Icon.tsx';
import { PasswordInput } from '../look/PasswordInput.tsx';
import { useWording } from '../frame/hooks.tsx';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import './proxyLogin.css';

export const ProxyLogin = ({
  request,
  onAnswer,
}: DialogProps<ProxyLoginQuestion, Pick<Login, 'username' | 'password'>>) => {
  const { host, port, isFirstAuthAttempt } = request;
  const wording = useWording();
  // A name that comes with the question is filled in, so after a refusal only the password is left
  // to type. While the name is empty, the button isn't ready and a submit does nothing. The
  // password has no such check and may be sent empty.
  const [username, setUsername] = useState(request.username ?? '');
  // Starting empty is what makes the refusal show on a later attempt. It goes with the first
  // character typed, and returns if the input is emptied again.
  const [password, setPassword] = useState('');
  const nameId = useId();
  const passwordId = useId();

  return (
    <Modal
      title={getTargetText(wording, 'MODAL_WINDOW___PROXY_AUTHENTICATION_REQUIRED_TITLE')}
      onCancel={onAnswer}
      onSubmit={() => username && onAnswer({ username, password })}
      footer={
        <ModalButtons
          action={getTargetText(wording, 'PROXY_LOGIN___LOG_IN')}
          isReady={username !== ''}
          onCancel={onAnswer}
        />
      }
    >
      <div className="modal-body proxy-login">
        <p>{getTargetText(wording, 'MODAL_WINDOW___PROXY_AUTHENTICATION_REQUIRED_MESSAGE', { host, port })}</p>
        <label htmlFor={nameId}>{getTargetText(wording, 'MODAL_WINDOW___NETWORK_PROXY_USERNAME')}</label>
        <input
          id={nameId}
          className="input"
          autoComplete="off"
          data-autofocus={isFirstAuthAttempt || undefined}
          value={username}
          onChange={({ target }) => setUsername(target.value)}
        />
        <label htmlFor={passwordId}>{getTargetText(wording, 'MODAL_WINDOW___NETWORK_PROXY_PASSWORD')}</label>
        <PasswordInput
          id={passwordId}
          data-autofocus={!isFirstAuthAttempt || undefined}
          aria-invalid={!isFirstAuthAttempt && password === ''}
          value={password}
          onChange={setPassword}
        />
        {!isFirstAuthAttempt && password === '' && (
          <p className="message">
            <Icon name="circleX" />
            {getTargetText(wording, 'PROXY_LOGIN___REFUSED')}
          </p>
        )}
      </div>
    </Modal>
  );
};
