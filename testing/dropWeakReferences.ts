import { vi } from 'vitest';

/** Replaces weak references by empty ones, as if garbage were collected all the time. */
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
