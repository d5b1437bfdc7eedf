/*
 * Edits the proxy settings, which are fetched from the main process when the page mounts. What was
 * fetched stays in local state and is shown until the draft has a proxy of its own; edits go to
 * the draft alone. The chosen type decides which further inputs appear.
 */
import { useEffect, useState } from 'react';
import type { ProxyForm } from '../../../common/channels/proxy.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { PasswordInput } from '../../look/PasswordInput.tsx';
import { partsOf, Radios, Row, Section, Text, wordsOf, type Bound, type PageProps } from '../controls.tsx';

const kinds = {
  system: wordsOf('MODAL_WINDOW___NETWORK_PROXY_TYPE_BROWSER'),
  environment: wordsOf('MODAL_WINDOW___NETWORK_PROXY_TYPE_HTTPS_PROXY_ENV'),
  manual: wordsOf('MODAL_WINDOW___NETWORK_PROXY_TYPE_MANUAL'),
  file: wordsOf('MODAL_WINDOW___NETWORK_PROXY_PROXY_CONFIGURATION_FILE'),
};

export const ProxyPage = ({ draft, problem }: PageProps) => {
  const dispatch = useWindowDispatch();
  const [kept, setKept] = useState<ProxyForm>();
  useEffect(() => {
    void dispatch((_dispatch, _getState, { host }) => host.main.request('proxy:read')).then(setKept);
  }, [dispatch]);
  // The draft's form wins as soon as there is one. Until the request is answered neither may
  // exist, and the page renders nothing.
  const value = draft.value.proxy ?? kept;
  if (!value) return null;

  // Joins the form that is shown with the draft's onChange. Binding the draft's proxy directly
  // would start from undefined and lose the fetched fields at the first edit.
  const proxy = partsOf({ value, onChange: partsOf(draft)('proxy').onChange });
  // Gives false unless the problem concerns the address. The manual address and the file's URL
  // share it, which works because only one of them is shown at a time.
  const wrong = problem?.option === 'proxyAddress' && problem.message;
  return (
    <>
      <Section>
        <Radios choices={kinds} {...proxy('type')} />
      </Section>
      {value.type === 'manual' && (
        <Section>
          <Text label={wordsOf('MODAL_WINDOW___NETWORK_PROXY_ADDRESS')} problem={wrong} {...proxy('address')} />
          <Text label={wordsOf('MODAL_WINDOW___NETWORK_PROXY_PORT')} {...proxy('port')} />
          <Text label={wordsOf('MODAL_WINDOW___NETWORK_PROXY_USERNAME')} {...proxy('username')} />
          <Password isKept={Boolean(kept?.username)} {...proxy('password')} />
        </Section>
      )}
      {value.type === 'file' && (
        <Section>
          <Text
            label={wordsOf('MODAL_WINDOW___NETWORK_PROXY_PROXY_CONFIGURATION_URL')}
            hint={wordsOf('MODAL_WINDOW___NETWORK_PROXY_PROXY_CONFIGURATION_URL_DESCRIPTION')}
            problem={wrong}
            {...proxy('pacFileUrl')}
          />
        </Section>
      )}
    </>
  );
};

/**
 * An undefined password means it hasn't been edited. If the fetched form has a username, the
 * placeholder then says that the password is unchanged; the input itself still gets '' so that it
 * stays controlled.
 */
const Password = ({ value, onChange, isKept }: Bound<string | undefined> & { readonly isKept: boolean }) => (
  <Row
    label={wordsOf('MODAL_WINDOW___NETWORK_PROXY_PASSWORD')}
    hint={wordsOf('MODAL_WINDOW___NETWORK_PROXY_PASSWORD_DESCRIPTION')}
    input={(id) => (
      <PasswordInput
        id={id}
        placeholder={isKept && value === undefined ? wordsOf('OPTIONS___PASSWORD_UNCHANGED') : ''}
        value={value ?? ''}
        onChange={onChange}
      />
    )}
  />
);
