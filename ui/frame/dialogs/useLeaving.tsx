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
  // One that lies in front, such as that for files, has Escape for itself.
  const isInFront = useWindowState(({ dialogs }) => dialogs.at(-1)?.answer === onAnswer);
  useEffect(() => {
    if (!isChanged || !isInFront) return undefined;
    // The browser closes a dialog at the second Escape that reaches it, whatever the dialog says.
    const pressKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented) return;
      event.preventDefault();
      setTried(true);
    };
    addEventListener('keydown', pressKey);
    return () => {
      removeEventListener('keydown', pressKey);
      setTried(false);
    };
  }, [isChanged, isInFront]);
  return { isAsking: isChanged && wasTried, leave: () => (isChanged ? setTried(true) : onAnswer()) };
};
