import { useEffect, useEffectEvent } from 'react';
import { isDialogOpen } from '../frame/dialogs/dialogs.ts';
import { useWindowStore } from '../frame/hooks.tsx';
import { isMac } from '../frame/isMac.tsx';

/**
 * The keys that lead to the main menu: F10, Alt with the first letter of a title, and Alt alone, pressed and let go.
 * With another key or a click in between, Alt was meant for that.
 */
export const useMenuKeys = (onPress: (letter?: string) => void): void => {
  const { getState } = useWindowStore();
  const press = useEffectEvent((event: KeyboardEvent, letter?: string) => {
    event.preventDefault();
    if (!isDialogOpen(getState())) onPress(letter);
  });
  useEffect(() => {
    const stop = new AbortController();
    const early = { signal: stop.signal, capture: true };
    let isAlone = false;
    const cancel = () => (isAlone = false);
    const pressKey = (event: KeyboardEvent) => {
      const { key, altKey, ctrlKey, metaKey, shiftKey } = event;
      const isPlain = !ctrlKey && !metaKey && !shiftKey;
      // On a Mac, Alt leads to no menu, and with a letter it types a sign.
      isAlone = isPlain && !isMac && key === 'Alt';
      if (isPlain && key === 'F10') press(event);
      else if (isPlain && altKey && !isMac && /^\p{L}$/u.test(key)) press(event, key.toLowerCase());
    };
    const releaseKey = (event: KeyboardEvent) => {
      if (event.key === 'Alt' && isAlone) press(event);
      cancel();
    };
    addEventListener('keydown', pressKey, early);
    addEventListener('keyup', releaseKey, early);
    addEventListener('pointerdown', cancel, early);
    addEventListener('blur', cancel, { signal: stop.signal });
    return () => stop.abort();
  }, []);
};
