import { useWindowState } from '../hooks.tsx';
import type { CommandId } from './commandId.ts';
import { findCommand, getCommandText } from './commands.ts';
import type { PlaceTexts } from './placeTexts.ts';

/** What a command is called at the moment, in the words of the open model's target. */
export const useCommandText = (id: CommandId, texts: PlaceTexts = {}): string =>
  useWindowState((state) => {
    const command = findCommand(id);
    return command ? getCommandText(state, command, texts[id]) : '';
  });
