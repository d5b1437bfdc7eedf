interface SwitchedOff {
  readonly readOnly: boolean;
  readonly 'aria-disabled': boolean;
}

/** For an input with a text that can't be changed now. Of a disabled one, the browser lets nobody mark all of it. */
export const switchOff = (isOff = false): SwitchedOff => ({ readOnly: isOff, 'aria-disabled': isOff });
