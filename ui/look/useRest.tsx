import { useLayoutEffect, useRef, type HTMLAttributes, type RefObject } from 'react';

interface Resting<Box extends HTMLElement> extends Pick<HTMLAttributes<Box>, 'inert' | 'aria-busy'> {
  readonly ref: RefObject<Box | null>;
}

/**
 * For a part of a page that takes no input while something is done with it: `<section {...useRest(isLoading)}>`. The
 * browser takes the keyboard away from it, so whoever was typing there gets it back afterwards. Where buttons rest once
 * they have done their work, the part itself takes it: give it a `tabIndex` of -1.
 */
export const useRest = <Box extends HTMLElement>(isResting: boolean): Resting<Box> => {
  const ref = useRef<Box>(null);
  const focused = useRef<HTMLElement>(undefined);
  useLayoutEffect(() => {
    const { activeElement } = document;
    if (isResting) {
      const isInside = activeElement instanceof HTMLElement && ref.current?.contains(activeElement);
      focused.current = isInside ? activeElement : undefined;
    } else if (activeElement === document.body) {
      focused.current?.focus({ preventScroll: true });
      // A button that has nothing left to do can't take it.
      if (focused.current && document.activeElement === document.body) ref.current?.focus({ preventScroll: true });
    }
  }, [isResting]);
  return { ref, inert: isResting, 'aria-busy': isResting };
};
