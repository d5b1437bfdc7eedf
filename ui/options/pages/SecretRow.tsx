import { useEffect, useState } from 'react';
import type {} from '../../../common/channels/secrets.ts';
import { askForText } from '../../frame/dialogs/textPrompt.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import type { Thunk } from '../../store/store.ts';
import { Button, Row, wordsOf } from '../controls.tsx';

interface SecretRowProps {
  readonly label: string;
  readonly hint: string;
  /** The key in the encrypted store. */
  readonly secretKey: string;
  /** Runs after a change, for code that holds a copy of the secret. */
  readonly afterChange?: Thunk<Promise<void>>;
}

/** A secret is no part of the draft: it holds as soon as it is set. */
export const SecretRow = ({ label, hint, secretKey: key, afterChange }: SecretRowProps) => {
  const dispatch = useWindowDispatch();
  const main = dispatch((_dispatch, _getState, { host }) => host.main);
  const [isSet, setIsSet] = useState(false);
  useEffect(() => void main.request('secrets:get', { key }).then((value) => setIsSet(Boolean(value))), [main, key]);

  const change = async (value: string | undefined) => {
    await main.request('secrets:set', { key, value });
    if (afterChange) await dispatch(afterChange);
    setIsSet(value !== undefined);
  };
  const ask = async () => {
    const prompt = {
      title: label,
      label: wordsOf('MODAL_WINDOW___NETWORK_PROXY_PASSWORD'),
      action: wordsOf('MODAL_WINDOW___OK'),
    };
    const password = await dispatch(askForText({ ...prompt, isSecret: true }));
    if (password) await change(password);
  };

  return (
    <Row
      label={label}
      hint={hint}
      input={() =>
        isSet ? (
          <Button text="MODAL_WINDOW___CLEAR" onPress={() => change(undefined)} />
        ) : (
          <Button text="OPTIONS___SET_PASSWORD" onPress={ask} />
        )
      }
    />
  );
};
