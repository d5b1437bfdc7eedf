import { vi } from 'vitest';

/** Lets all weak references be empty, as if garbage were collected all the time. */
export const dropWeakReferences = (): void => {
  vi.stubGlobal(
    'WeakRef',
    class {
      deref(): undefined {
        return undefined;
      }
    },
  );
};
