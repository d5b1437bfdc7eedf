import { afterTyping } from '../../host/typing.tsx';
import { useWindowStore } from '../hooks.tsx';
import type { CommandId } from './commandId.ts';
import { runCommand } from './commands.ts';

/** In milliseconds, between the two presses of a double click. */
const doubleClick = 500;

/** When each command that hasn't come to its end was begun. */
const begun = new Map<CommandId, number>();

/** For buttons. A double click is one press where the first has yet to load the dialog that it opens. */
export const useRunCommand = (): ((id: CommandId) => void) => {
  const store = useWindowStore();
  return (id) =>
    afterTyping(() => {
      const now = performance.now();
      if (now - (begun.get(id) ?? -Infinity) < doubleClick) return;
      const result = runCommand(store, id);
      if (!(result instanceof Promise)) return;
      begun.set(id, now);
      void result.finally(() => begun.delete(id));
    });
};
