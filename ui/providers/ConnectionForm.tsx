/*
 * Draws the form in which a connection to a Git provider is entered and shown. The connection
 * comes in as a prop, and the inputs report only the members that change, so the caller has to
 * merge them and pass the result back in. `providerForms` gives the ways to log in, and
 * `getLoginForm` the inputs of the way in use, so all providers share one markup. Below the
 * inputs, `Status` tells how the connection stands.
 */
import { Fragment, useId, type ReactNode } from 'react';
import type { ConnectWith, GitProviderConnection, GitProviderId } from '../../common/git/providers.ts';
import { cloudDomains } from '../../common/git/providerAddress.ts';
import { getText } from '../../config/texts/getText.ts';
import { titleOfProvider } from '../../config/texts/providerWording.ts';
import { PathInput } from '../frame/dialogs/files/PathInput.tsx';
import { Check } from '../look/Check.tsx';
import { Dropdown } from '../look/Dropdown.tsx';
import { Icon } from '../look/Icon.tsx';
import { PasswordInput } from '../look/PasswordInput.tsx';
import { useBusy } from '../look/useBusy.tsx';
import { findTokenLink, getLoginForm, type ConnectionStatus } from './connectionForm.ts';
import { providerForms, type LoginInput } from './providerForms.ts';
import type { OpenConnection } from './useConnections.tsx';

interface ConnectionFormProps extends OpenConnection {
  /**
   * Offered only while the connection isn't stored yet. A stored one keeps its provider.
   */
  readonly providers: readonly GitProviderId[];
  /** Whether the person can log in with their browser. */
  readonly canSignIn: boolean;
  /**
   * The type 'error' is drawn as an error and any other as a warning. The code also decides
   * whether the secret inputs are marked as wrong.
   */
  readonly status: ConnectionStatus | undefined;
  /**
   * Takes only the members that changed, never a whole connection.
   */
  readonly onChange: (changes: Partial<GitProviderConnection>) => void;
  /**
   * Has a callback of its own because the domain, the ways to log in and the inputs all depend on
   * the provider.
   */
  readonly onProvider: (provider: GitProviderId) => void;
  /** Shows the repositories of the connection. */
  readonly onBrowse?: (() => void) | undefined;
}

/** One form for all providers: `providerForms.ts` says what each of them asks for. */
export const ConnectionForm = (props: ConnectionFormProps) => {
  const { connection, stored, isEditing, isConnecting = false, providers, canSignIn } = props;
  const { onChange, onProvider } = props;
  const { provider, domain, useCustomCa = false, sslCustomCaPath } = connection;
  // Leaves out the browser login where it can't be used. This limits only what is offered, since
  // the way in use comes from `getLoginForm`.
  const ways = providerForms[provider].filter((way) => canSignIn || way.connectWith !== 'oAuth');
  // `Status` has to stay outside the fieldset: that is disabled when nobody is editing, which is
  // just when the button for browsing appears, and it would be disabled along with the inputs. The
  // two conditions for `isFirst` exclude each other, so the domain and the first login input never
  // both ask for the focus.
  return (
    <div className="scroll provider-form">
      <fieldset disabled={!isEditing} {...useBusy<HTMLFieldSetElement>(isConnecting)}>
        {!stored && (
          <Choices
            label={getText('GIT_PROVIDER_CONNECTIONS_MODAL_PROVIDER')}
            value={provider}
            choices={providers.map((id) => [id, titleOfProvider(id)])}
            onChange={onProvider}
          />
        )}
        {cloudDomains[provider] === undefined && (
          <Line label={getText('GIT_PROVIDER_CONNECTIONS_MODAL_DOMAIN')}>
            {(id) => (
              <TextInput
                id={id}
                value={domain}
                isFirst={domain === ''}
                onChange={(typed) => onChange({ domain: typed })}
              />
            )}
          </Line>
        )}
        <Choices
          label={getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_WITH')}
          value={getLoginForm(connection).connectWith}
          choices={ways.map((way) => [way.connectWith, getText(way.label)])}
          onChange={(chosen: ConnectWith) => onChange({ connectWith: chosen })}
        />
        {getLoginForm(connection).inputs.map((input, index) => (
          <LoginLine key={input.name} input={input} isFirst={index === 0 && domain !== ''} {...props} />
        ))}
        <Permissions {...props} />
        <Line>
          {() => (
            <Check
              label={getText('GIT_PROVIDER_CONNECTIONS_MODAL_CUSTOM_CA')}
              value={useCustomCa}
              onChange={(isChosen) => onChange({ useCustomCa: isChosen })}
            />
          )}
        </Line>
        {useCustomCa && (
          <Line label={getText('GIT_PROVIDER_CONNECTIONS_MODAL_CUSTOM_CA_OPEN_BUTTON_TITLE')}>
            {(id) => (
              <PathInput
                id={id}
                kind="file"
                category="certificates"
                paths={sslCustomCaPath ? [sslCustomCaPath] : []}
                onChange={([path]) => onChange({ sslCustomCaPath: path })}
              />
            )}
          </Line>
        )}
      </fieldset>
      <Status {...props} />
    </div>
  );
};

interface LineProps {
  readonly label?: string;
  /**
   * Gets the id that the label points to. A control that doesn't take it over isn't reached by a
   * click on the label.
   */
  readonly children?: (id: string) => ReactNode;
  readonly hint?: ReactNode;
}

const Line = ({ label, children, hint }: LineProps) => {
  // Each line makes its own id, so the same input can appear in several forms on a page without a
  // clash.
  const id = useId();
  return (
    <div className="property">
      <label htmlFor={id}>{label}</label>
      <div className="values">{children?.(id)}</div>
      {hint && <p className="provider-hint">{hint}</p>}
    </div>
  );
};

interface ChoicesProps<Value extends string> {
  readonly label: string;
  readonly value: Value;
  /**
   * Pairs of the value to be stored and the text to be shown.
   */
  readonly choices: readonly (readonly [Value, string])[];
  readonly onChange: (value: Value) => void;
}

/**
 * With fewer than two choices there is nothing to choose, so the dropdown shows its value but is
 * disabled. The type parameter ties `onChange` to the values that are offered.
 */
const Choices = <Value extends string>({ label, value, choices, onChange }: ChoicesProps<Value>) => (
  <Line label={label}>
    {(id) => <Dropdown id={id} value={value} choices={choices} disabled={choices.length < 2} onChange={onChange} />}
  </Line>
);

interface TextInputProps {
  readonly id: string;
  readonly value: string;
  readonly isSecret?: boolean | undefined;
  readonly isFirst?: boolean;
  readonly isInvalid?: boolean;
  readonly onChange: (value: string) => void;
}

const TextInput = ({ id, value, isSecret, isFirst, isInvalid, onChange }: TextInputProps) => {
  // React applies `autoFocus` when an input mounts, not when the prop changes later. So the focus
  // stays put when the first letter of a domain makes `isFirst` true for the login input.
  const shared = { id, value, autoFocus: isFirst, 'aria-invalid': isInvalid };
  return isSecret ? (
    <PasswordInput {...shared} onChange={onChange} />
  ) : (
    <input
      {...shared}
      className="input"
      autoComplete="off"
      spellCheck={false}
      onChange={({ target }) => onChange(target.value)}
    />
  );
};

/** The failures that mean that the login in the form is wrong. */
const loginFaults: readonly (string | undefined)[] = [
  'providerBadCredentials',
  'providerTokenScopesIssue',
  'providerTokenExpired',
];

/**
 * One input of the login, with a link beside the access token for making or renewing it. A secret
 * input is marked as wrong if the connection carries an error or the status has one of the
 * `loginFaults`. Other codes don't mark it, and without a status the lookup of undefined finds
 * nothing.
 */
const LoginLine = (props: ConnectionFormProps & { readonly input: LoginInput; readonly isFirst: boolean }) => {
  const { input, connection, isEditing, isFirst, status, onChange } = props;
  const { name, label, isSecret, description } = input;
  // Other inputs have no link, whatever the provider.
  const link = name === 'accessToken' ? findTokenLink(connection, status) : undefined;
  // A token that ends soon is renewed before anybody changes the connection.
  const isLinkShown = isEditing || link?.kind === 'refresh';
  // The name of the input is also the member of the connection, so it serves for reading the value
  // and as the key of the change. A link without an address is still drawn, but announced as
  // disabled.
  return (
    <Line label={getText(label)} hint={description && getText(description)}>
      {(id) => (
        <>
          <TextInput
            id={id}
            value={connection[name] ?? ''}
            isSecret={isSecret}
            isFirst={isFirst}
            isInvalid={isSecret === true && (connection.error === true || loginFaults.includes(status?.code))}
            onChange={(typed) => onChange({ [name]: typed })}
          />
          {link && isLinkShown && (
            <a
              className="button"
              href={link.address}
              target="_blank"
              rel="noreferrer"
              title={link.tooltip}
              aria-disabled={!link.address}
            >
              {link.kind === 'refresh'
                ? getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECTION_TOKEN_REFRESH')
                : getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECTION_TOKEN_GENERATE')}
            </a>
          )}
        </>
      )}
    </Line>
  );
};

/** The permissions that a new token needs. */
const Permissions = ({ connection, isEditing }: Pick<ConnectionFormProps, 'connection' | 'isEditing'>) => {
  // A login form that names no permissions gets an empty list, and then nothing is drawn.
  const { permissions = [], permissionsTitle = 'GIT_PROVIDER_GITLAB_SCOPE_INFO_MESSAGE_1' } = getLoginForm(connection);
  const last = permissions.length - 1;
  // The separator stands before each permission but the first: a comma, or the word of `andText`
  // before the last. Three are read as "a, b and c", two as "a and b", and a single one has no
  // separator.
  return (
    isEditing &&
    permissions.length > 0 && (
      <Line
        hint={
          <>
            <Icon name="info" />
            <span>
              {getText(permissionsTitle).trim()}{' '}
              {permissions.map((permission, index) => (
                <Fragment key={permission}>
                  {index > 0 && (index < last ? ', ' : ` ${getText(andText)} `)}
                  <b>{getText(permission)}</b>
                </Fragment>
              ))}
            </span>
          </>
        }
      />
    )
  );
};

/**
 * Joins the last two permissions of any provider, not only of the one in the key.
 */
const andText = 'GIT_PROVIDER_BITBUCKET_CLOUD_TOKEN_SCOPE_INFO_MESSAGE_LAST_ENTRY_SEPARATOR';

/** How it stands with the connection: being tried, refused, about to end, or in use. */
const Status = ({ connection, isEditing, isConnecting, status, onBrowse }: ConnectionFormProps) => {
  const { provider, domain: host, username, displayName, connectWith } = connection;
  // The order of the cases decides what is seen. An attempt under way hides the status of an
  // earlier one, and a status, even a mere warning, takes the place of the line with the account
  // and the button for browsing.
  if (isConnecting) {
    const values = { provider: titleOfProvider(provider), host };
    return (
      <p className="provider-status" role="status">
        <progress />
        {connectWith === 'oAuth'
          ? getText('MODAL_WINDOW___FINISH_AUTH_IN_BROWSER')
          : getText('GIT_PROVIDER_CONNECTIONS_MODAL_IS_LOADING_MESSAGE', values)}
      </p>
    );
  }
  if (status) {
    // The role `alert` makes screen readers announce the message at once, while `status` above
    // waits until they are idle.
    return (
      <p className={status.type === 'error' ? 'notice error' : 'notice'} role="alert">
        <Icon
          name={status.type === 'error' ? 'circleX' : 'triangleAlert'}
          className={status.type === 'error' ? 'icon error' : 'icon warning'}
        />
        {status.message}
      </p>
    );
  }
  // Nothing is shown while somebody edits and there is no status. `||` rather than `??` lets an
  // empty display name fall back to the user name.
  return (
    !isEditing && (
      <p className="provider-status">
        <Icon name="circleCheck" className="icon success" />
        <span>
          {getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECTED_AS')}
          <b>{displayName || username}</b>
        </span>
        {onBrowse && (
          <button type="button" className="button push" onClick={onBrowse}>
            {getText('GIT_PROVIDER_CONNECTIONS_MODAL_BROWSE_REPOSITORIES')}
          </button>
        )}
      </p>
    )
  );
};
