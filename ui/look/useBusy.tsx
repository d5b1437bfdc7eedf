import { useLayoutEffect, useRef, type HTMLAttributes, type RefObject } from 'react';

interface Busy<Box extends HTMLElement> extends Pick<HTMLAttributes<Box>, 'inert' | 'aria-busy'> {
  readonly ref: RefObject<Box | null>;
}

/**
 * Disables a part of a page while something is done with it: `<section {...useBusy(isLoading)}>`. The browser takes the
 * keyboard away from it, so an input in which somebody was typing gets the focus back afterwards. If its button is
 * disabled by then, the part itself gets the focus: give it a `tabIndex` of -1.
 */
export const useBusy = <Box extends HTMLElement>(isBusy: boolean): Busy<Box> => {
  const ref = useRef<Box>(null);
  const focused = useRef<HTMLElement>(undefined);
  useLayoutEffect(() => {
    const { activeElement } = document;
    if (isBusy) {
      const isInside = activeElement instanceof HTMLElement && ref.current?.contains(activeElement);
      focused.current = isInside ? activeElement : undefined;
    } else if (activeElement === document.body) {
      focused.current?.focus({ preventScroll: true });
      // A button that has nothing left to do is disabled and can't take the focus.
      if (focused.current && document.activeElement === document.body) ref.current?.focus({ preventScroll: true });
    }
  }, [isBusy]);
  return { ref, inert: isBusy, 'aria-busy': isBusy };
};
