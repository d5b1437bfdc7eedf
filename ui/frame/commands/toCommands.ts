import type { WindowState } from '../../store/state.ts';
import { isModelShown } from '../activity.ts';
import type { CommandId } from './commandId.ts';
import type { Command } from './commands.ts';
import { getSelectedContext, type SelectedContext } from './selectedContext.ts';

export type Rule = (context: SelectedContext, state: WindowState) => boolean;

/** A command on the open model, and the rules of when it is there and when it can run. */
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
  return { ...command, isVisible: ask(offeredWhen), isEnabled: (state) => isModelShown(state) && canRun(state) };
};

export const toCommands = (
  commands: Readonly<Partial<Record<CommandId, EditingCommand>>>,
): Partial<Record<CommandId, Command>> =>
  Object.fromEntries(Object.entries(commands).map(([id, command]) => [id, toCommand(command)]));
