import type { Host } from './host/host.ts';
import type { WindowStore } from './store/store.ts';

declare global {
  /** What the bench and the tests of the whole window work with. Only builds made for measuring have it. */
  var measuring: { readonly host: Host; readonly store: WindowStore } | undefined;
}

export const offerForMeasuring = (inside: NonNullable<typeof measuring>): void => {
  globalThis.measuring = inside;
};
