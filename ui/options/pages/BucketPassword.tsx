/*
 * Shows whether a password for new buckets is set, without showing the password itself, and offers
 * to clear it or to set one. Both buttons go through change, which stores the password, or removes
 * it when given undefined, and then updates the row.
 */
import { useState } from 'react';
import { changeBucketPassword, hasBucketPassword } from '../../editing/containers/bucketPassword.ts';
import { askForText } from '../../frame/dialogs/textPrompt.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { Button, Row, textOf } from '../controls.tsx';

/** A secret is no part of the draft: it holds as soon as it is set. */
export const BucketPassword = () => {
  const dispatch = useWindowDispatch();
  // Asked once, when the row first appears; after that only change keeps it up to date.
  const [isSet, setIsSet] = useState(() => dispatch(hasBucketPassword));
  const label = textOf('OPTIONS___BUCKET_PASSWORD');
  const change = async (password: string | undefined) => {
    await dispatch(changeBucketPassword(password));
    setIsSet(password !== undefined);
  };
  const ask = async () => {
    const prompt = {
      title: label,
      label: textOf('MODAL_WINDOW___NETWORK_PROXY_PASSWORD'),
      action: textOf('MODAL_WINDOW___OK'),
    };
    const password = await dispatch(askForText({ ...prompt, isSecret: true }));
    // A cancelled or empty prompt leaves everything as it was; removing a password is left to the
    // other button.
    if (password) await change(password);
  };

  return (
    <Row
      label={label}
      hint={textOf('OPTIONS___BUCKET_PASSWORD_HINT')}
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
