/*
 * Builds two menu commands that differ only in the option they set. Each lists the same two
 * directions, ticks the one the general options hold, and stores the other when it is chosen.
 */
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import { isModelShown } from '../../frame/activity.ts';
import type { Command } from '../../frame/commands/commands.ts';
import { changeGeneralOptions, type ConnectingDirection } from '../../store/options.ts';
import { getTarget } from '../../store/targets.ts';

const directions: readonly (readonly [ConnectingDirection, TextKey])[] = [
  ['childToParent', 'MODAL_WINDOW___OPTIONS_GENERAL_FK_BEHAVIOR_CHILD_TO_PARENT'],
  ['parentToChild', 'MODAL_WINDOW___OPTIONS_GENERAL_FK_BEHAVIOR_PARENT_TO_CHILD'],
];

/** Whether people draw a relationship from the parent or from the child is a matter of habit. */
const chooseDirection = (option: 'fkBehaviorDnd' | 'fkBehaviorCtrlDnd', text: TextKey): Command => ({
  text,
  isVisible: isModelShown,
  // Items are made from the state at each call, so ticks and wording follow it. With fkBehaviorDnd
  // at 'parentToChild', the second item is ticked and the first is not.
  getItems: (state) =>
    directions.map(([direction, label]) => ({
      id: direction,
      text: getText(getTarget(state), label),
      isEnabled: true,
      isTicked: state.options.general[option] === direction,
      run: changeGeneralOptions({ [option]: direction }),
    })),
  // The items do the work; running the command itself changes nothing.
  run: () => {},
});

export const connectingCommands = {
  chooseConnecting: chooseDirection('fkBehaviorDnd', 'MODAL_WINDOW___OPTIONS_GENERAL_FK_BEHAVIOR_DND'),
  chooseAlternativeConnecting: chooseDirection(
    'fkBehaviorCtrlDnd',
    'MODAL_WINDOW___OPTIONS_GENERAL_FK_BEHAVIOR_CTRL_DND',
  ),
} as const satisfies Readonly<Record<string, Command>>;
