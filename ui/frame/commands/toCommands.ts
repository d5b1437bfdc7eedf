import type { WindowState } from '../../store/state.ts';
import { isModelShown } from '../activity.ts';
import { readOnlyModes } from '../readOnlyMode.ts';
import type { CommandId } from './commandId.ts';
import type { Command, Commands } from './commands.ts';
import { getSelectedContext, type SelectedContext } from './selectedContext.ts';
import { onSelectionInSight } from './selectionInSight.ts';

export type Rule = (context: SelectedContext, state: WindowState) => boolean;

/** A command on the open model, and the rules of when it is there and when it can run. One that only looks says `readOnly: []`. */
export interface EditingCommand extends Omit<Command, 'isVisible' | 'isEnabled'> {
  readonly offeredWhen?: Rule;
  readonly when?: Rule;
}

const always: Rule = () => true;

/** Behind the welcome page the selection is out of sight, so nothing happens to it there. */
const toCommand = ({ offeredWhen = always, when = always, ...command }: EditingCommand): Command => {
  const ask = (rule: Rule) => (state: WindowState) => {
    const context = getSelectedContext(state);
    return context !== undefined && rule(context, state);
  };
  const canRun = ask(when);
  return {
    readOnly: readOnlyModes,
    ...command,
    run: command.isOfSelection ? onSelectionInSight(command.run) : command.run,
    isVisible: ask(offeredWhen),
    isEnabled: (state) => isModelShown(state) && canRun(state),
  };
};

export const toCommands = (commands: Readonly<Partial<Record<CommandId, EditingCommand>>>): Commands =>
  Object.fromEntries(Object.entries(commands).map(([id, command]) => [id, command && toCommand(command)]));
