/*
 * Renders the dialog for one question of git: a login, the trust in an SSH host, or the passphrase
 * of a key. The kind of the request picks the view, which holds what is typed in its own state and
 * hands it over through onAnswer; the same callback serves for cancelling. The login view also
 * works out a connection from the question, the open repository and the person's accounts, only to
 * link to the page that makes tokens. The last name submitted is kept in the module, so it
 * outlives a dialog that closes before the server refuses.
 */
import { useId, useState, type ReactNode } from 'react';
import type { CredentialAnswer, CredentialQuestion } from '../../../common/git/channels.ts';
import type { GitProviderConnection } from '../../../common/git/providers.ts';
import { toProviderRepository } from '../../../common/git/providerAddress.ts';
import { assertNever } from '../../../common/assertNever.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { DialogProps } from '../../frame/dialogs/dialogViews.tsx';
import { Modal } from '../../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../../frame/dialogs/ModalButtons.tsx';
import { useWindowState } from '../../frame/hooks.tsx';
import { Check } from '../../look/Check.tsx';
import { Icon } from '../../look/Icon.tsx';
import { PasswordInput } from '../../look/PasswordInput.tsx';
import { createConnection, findTokenLink, guessProvider } from '../../providers/connectionForm.ts';
import { findRepositoryAccount } from '../repositoryAccount.ts';
import { findAskedRemote, type LoginQuestion } from './sharedLogins.ts';
import './authModal.css';

export const AuthModal = ({ request, onAnswer }: DialogProps<CredentialQuestion, CredentialAnswer>) => {
  switch (request.kind) {
    case 'login':
      return <Login request={request} onAnswer={onAnswer} />;
    case 'sshHost':
      return <SshHost request={request} onAnswer={onAnswer} />;
    case 'sshPassphrase':
      return <SshPassphrase request={request} onAnswer={onAnswer} />;
    default:
      // The cases above use up the union, so a kind added to CredentialQuestion needs a case of
      // its own here.
      return assertNever(request);
  }
};

/**
 * Picks the member of the union with this kind, so that a view can read the fields of its own
 * question without further checks.
 */
type QuestionProps<Kind extends CredentialQuestion['kind']> = DialogProps<
  Extract<CredentialQuestion, { readonly kind: Kind }>,
  CredentialAnswer
>;

/** After a refusal, most people only have to correct the token. */
let lastUsername = '';

/**
 * When git already gives a name, there is no field for it and the name goes back unchanged with
 * the password.
 */
const Login = ({ request, onAnswer }: QuestionProps<'login'>) => {
  const { url, username: given, errorMessage } = request;
  // A name from git wins, then the last one submitted, but that only after a refusal. If 'ann' was
  // refused, the next dialog carries an errorMessage and starts with 'ann'; a question without an
  // error starts empty, even though lastUsername still holds 'ann'.
  const [username, setUsername] = useState(given ?? (errorMessage ? lastUsername : ''));
  const [password, setPassword] = useState('');
  // State without a setter keeps the value of the first render. Computed anew each time, it would
  // turn true at the first letter typed and move the focus mark from the name to the password.
  const [isNameKnown] = useState(username !== '');
  const isReady = username !== '' && password !== '';
  const connection = useServer(request);
  const logIn = () => {
    // The modal gets logIn as its onSubmit, apart from the isReady of the button, so an incomplete
    // login has to be stopped here too.
    if (!isReady) return;
    // Kept before anyone knows whether the server accepts it, because this dialog has its answer
    // by then and the refusal comes with a new question.
    lastUsername = username;
    onAnswer({ username, password });
  };
  // The link to the tokens goes away once a password is being typed, but stays after a refusal,
  // when a new token may be what is needed.
  return (
    <Modal
      title={getText('GIT_AUTH_MODAL_GENERAL_AUTH_TITLE')}
      onCancel={onAnswer}
      onSubmit={logIn}
      footer={<ModalButtons action={getText('PROXY_LOGIN___LOG_IN')} isReady={isReady} onCancel={onAnswer} />}
    >
      <div className="modal-body git-auth">
        <p>{getText('GIT_AUTH_MODAL_GENERAL_AUTH', { url })}</p>
        {given === undefined && (
          <Line
            label={getText('GIT_AUTH_MODAL_USERNAME_PLACEHOLDER')}
            value={username}
            isFirst={!isNameKnown}
            onChange={setUsername}
          />
        )}
        <Line
          label={getText('GIT_AUTH_MODAL_PASSWORD_PLACEHOLDER')}
          value={password}
          isSecret
          isFirst={isNameKnown}
          onChange={setPassword}
        />
        {connection && (password === '' || errorMessage) && <TokenLink connection={connection} />}
        <Refusal
          message={
            connection?.provider.startsWith('github')
              ? errorMessage?.replace(passwordRefusal, tokenRefusal)
              : errorMessage
          }
        />
      </div>
    </Modal>
  );
};

/** Some providers take no passwords, but still speak of them. */
const passwordRefusal = 'Invalid username or password.';
/**
 * Takes the place of passwordRefusal for providers whose id starts with 'github'. As the pattern
 * is a string, replace changes the first match only, and a message without that exact sentence is
 * shown as it came.
 */
const tokenRefusal = 'Invalid username or token.';

/** A new connection to the provider behind the address. The person's account says whose server it is; else its name does. */
const useServer = (question: LoginQuestion): GitProviderConnection | undefined => {
  const remote = useWindowState((state) => findAskedRemote(state, question));
  const account = useWindowState((state) => remote && findRepositoryAccount(state, remote));
  // Both defaults apply on their own: without an account, the provider is guessed from the address
  // and the address itself serves as the domain. With one, its provider and domain count and
  // nothing is guessed.
  const { provider = guessProvider(question.url), domain = question.url } = account ?? {};
  if (!provider) return undefined;
  // This connection is never saved from here; it only carries what the link to the token page
  // needs.
  const connection = createConnection(provider, domain);
  // The organization in the address of the remote goes before that of the account, which may
  // belong to another one on the same server. An empty name falls through to the account as well.
  const named = remote && toProviderRepository(remote, connection).organizationName;
  const organizationName = named || account?.organizationName;
  // The key is left out when no name was found, since spreading an undefined one would overwrite
  // whatever createConnection had set.
  return { ...connection, ...(organizationName && { organizationName }) };
};

/** Where the provider makes tokens. */
const TokenLink = ({ connection }: { readonly connection: GitProviderConnection }) => {
  const link = findTokenLink(connection, undefined);
  return (
    link?.address && (
      <a href={link.address} target="_blank" rel="noreferrer">
        {getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECTION_TOKEN_GENERATE')}
      </a>
    )
  );
};

/**
 * There is no answer that says no: the only one built here is isHostTrusted: true, and whoever
 * doesn't trust the host cancels.
 */
const SshHost = ({ request: { host, ip, keyType, fingerprint }, onAnswer }: QuestionProps<'sshHost'>) => (
  <Modal
    title={getText('GIT_AUTH_MODAL_HOST_CONFIRMATION_TITLE')}
    width={560}
    onCancel={onAnswer}
    onSubmit={() => onAnswer({ isHostTrusted: true })}
    footer={<ModalButtons action={getText('GIT_AUTH_MODAL_TRUST_HOST')} onCancel={onAnswer} />}
  >
    <div className="modal-body git-host">
      {getText('GIT_AUTH_MODAL_HOST_CONNECT', { host, ip, keyType, fingerprint })}
    </div>
  </Modal>
);

const SshPassphrase = ({ request: { keyPath, errorMessage }, onAnswer }: QuestionProps<'sshPassphrase'>) => {
  const [passphrase, setPassphrase] = useState('');
  // Named after the field of the answer, which takes it as it is. It starts unticked, and this
  // view only passes the wish on without storing anything.
  const [saveSSHPassphrase, setSave] = useState(false);
  const isReady = passphrase !== '';
  return (
    <Modal
      title={getText('GIT_AUTH_MODAL_SSH_PASSPHRASE_TITLE')}
      onCancel={onAnswer}
      onSubmit={() => isReady && onAnswer({ passphrase, saveSSHPassphrase })}
      footer={<ModalButtons action={getText('GIT_AUTH_MODAL_UNLOCK')} isReady={isReady} onCancel={onAnswer} />}
    >
      <div className="modal-body git-auth">
        <p>{getText('GIT_AUTH_MODAL_SSH_KEY_PASSWORD', { keyPath })}</p>
        <Line
          label={getText('GIT_AUTH_MODAL_SSH_KEY_PLACEHOLDER')}
          value={passphrase}
          isSecret
          isFirst
          onChange={setPassphrase}
        />
        <Check label={getText('GIT_AUTH_MODAL_SSH_REMEMBER_PASSPHRASE')} value={saveSSHPassphrase} onChange={setSave} />
        <Refusal message={errorMessage} />
      </div>
    </Modal>
  );
};

interface LineProps {
  readonly label: string;
  readonly value: string;
  readonly isSecret?: boolean;
  readonly isFirst?: boolean;
  /**
   * Gets the bare text: the plain input unpacks its event for this, while PasswordInput is handed
   * the callback directly.
   */
  readonly onChange: (value: string) => void;
}

const Line = ({ label, value, isSecret, isFirst, onChange }: LineProps): ReactNode => {
  const id = useId();
  // React writes a false data attribute out as the text "false", so the attribute would still be
  // present. Undefined leaves it out, and only the line meant to be first carries it.
  const shared = { id, value, 'data-autofocus': isFirst || undefined };
  return (
    <>
      <label htmlFor={id}>{label}</label>
      {isSecret ? (
        <PasswordInput {...shared} onChange={onChange} />
      ) : (
        <input
          {...shared}
          className="input"
          autoComplete="off"
          spellCheck={false}
          onChange={({ target }) => onChange(target.value)}
        />
      )}
    </>
  );
};

/** Shows why the server refused the login, in its own words. */
const Refusal = ({ message }: { readonly message: string | undefined }) =>
  message && (
    <div className="message" role="alert">
      <Icon name="circleX" />
      <span>
        {getText('GIT_AUTH_MODAL_ERROR_TITLE')}
        <small>{message}</small>
      </span>
    </div>
  );
