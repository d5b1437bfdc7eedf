import { useEffect, useState } from 'react';
import { useWindowDispatch, useWindowState } from '../hooks.tsx';
import { dialogChanged } from './dialogs.ts';

/**
 * Escape and the cross leave at once only while nothing would be lost. Otherwise the dialog asks, in its footer, with
 * `UnsavedButtons`; and so does the window before it closes. It wants the very `onAnswer` that the dialog was given.
 */
export const useLeaving = (isChanged: boolean, onAnswer: () => void) => {
  const dispatch = useWindowDispatch();
  const [wasTried, setTried] = useState(false);
  useEffect(() => void dispatch(dialogChanged({ answer: onAnswer, isChanged })), [dispatch, onAnswer, isChanged]);
  // After another dialog in front, such as that for files, the person is asked anew.
  const isInFront = useWindowState(({ dialogs }) => dialogs.at(-1)?.answer === onAnswer);
  useEffect(() => () => setTried(false), [isChanged, isInFront]);
  return { isAsking: isChanged && wasTried, leave: () => (isChanged ? setTried(true) : onAnswer()) };
};
