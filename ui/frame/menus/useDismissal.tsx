import { useEffect, useEffectEvent } from 'react';

/** Closes the menu that is open. There is one at a time, however the next one is opened. */
let dismissOpen: (() => void) | undefined;

/** An open menu goes when the person turns to something else: another place, another window, another size of this one. */
export const useDismissal = (isOpen: boolean, onDismiss: () => void): void => {
  const leave = useEffectEvent(onDismiss);

  useEffect(() => {
    if (!isOpen) return;
    const dismiss = () => leave();
    dismissOpen?.();
    dismissOpen = dismiss;
    const stop = new AbortController();
    const { signal } = stop;
    addEventListener('blur', dismiss, { signal });
    addEventListener('resize', dismiss, { signal });
    // A menu that has the focus handles this key itself.
    addEventListener('keydown', ({ key }) => key === 'Escape' && dismiss(), { signal });
    addEventListener(
      'pointerdown',
      ({ target }) => {
        if (!(target instanceof Element && target.closest('[role=menu], [role=menubar]'))) dismiss();
      },
      { signal, capture: true },
    );
    return () => {
      stop.abort();
      if (dismissOpen === dismiss) dismissOpen = undefined;
    };
  }, [isOpen]);
};
