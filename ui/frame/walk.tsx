import type { KeyboardEvent } from 'react';

/** In toolbars and tab lists the Tab key stops once; from there the arrows lead on, past what has no room now. */
export const walk = (event: KeyboardEvent, stops: readonly HTMLElement[]): void => {
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
  const shown = stops.filter((stop) => stop.checkVisibility());
  const index = shown.indexOf(event.target as HTMLElement);
  if (!step || index < 0) return;

  shown.at((index + step) % shown.length)?.focus();
  event.preventDefault();
};
