/*
 * Gives a component a function that runs commands on the store, without subscribing it to state
 * changes.
 */
import { useStore } from 'react-redux';
import type { WindowStore } from '../../store/store.ts';
import type { CommandId } from './commandId.ts';
import { runCommand } from './commands.ts';

export const useRunCommand = (): ((id: CommandId) => void) => {
  const store = useStore() as unknown as WindowStore;
  return (id) => runCommand(store, id);
};
