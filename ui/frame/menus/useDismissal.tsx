import { useEffect, useEffectEvent } from 'react';

/** An open menu goes when the person turns to something else: another place, another window, another size of this one. */
export const useDismissal = (isOpen: boolean, onDismiss: () => void): void => {
  const leave = useEffectEvent(onDismiss);

  useEffect(() => {
    if (!isOpen) return;
    const stop = new AbortController();
    const { signal } = stop;
    addEventListener('blur', () => leave(), { signal });
    addEventListener('resize', () => leave(), { signal });
    addEventListener(
      'pointerdown',
      ({ target }) => {
        if (!(target instanceof Element && target.closest('[role=menu], [role=menubar]'))) leave();
      },
      { signal, capture: true },
    );
    return () => stop.abort();
  }, [isOpen]);
};
