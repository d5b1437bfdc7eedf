import { vi } from 'vitest';

/** As if garbage were collected all the time: what is held weakly is gone. */
export const forgetAtOnce = (): void => {
  vi.stubGlobal(
    'WeakRef',
    class {
      deref(): undefined {
        return undefined;
      }
    },
  );
};
