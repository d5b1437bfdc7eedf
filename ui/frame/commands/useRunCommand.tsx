import { afterTyping } from '../../host/typing.tsx';
import { useWindowStore } from '../hooks.tsx';
import type { CommandId } from './commandId.ts';
import { runCommand } from './commands.ts';

export const useRunCommand = (): ((id: CommandId) => void) => {
  const store = useWindowStore();
  return (id) => afterTyping(() => runCommand(store, id));
};
