/*
 * Draws a bar of buttons from two sources: the activities in the window state that have a
 * registered view, and a fixed list of dialogs. Both kinds go through the same item component, but
 * a view's button dispatches a change of activity, while a dialog's button runs a command. The
 * mark for the selected button is derived from the window state and not kept here, so it also
 * follows a dialog that was opened or closed from elsewhere.
 */
import { shallowEqual } from 'react-redux';
import { findText, type TextKey } from '../../config/texts/getText.ts';
import { chooseModelsDialog } from '../comparing/chooseModelsDialog.ts';
import { getActivities, getActivity, showActivity } from '../frame/activity.ts';
import type { CommandId } from '../frame/commands/commandId.ts';
import { useRunCommand } from '../frame/commands/useRunCommand.tsx';
import { useWindowDispatch, useWindowState, useWording } from '../frame/hooks.tsx';
import { optionsDialog } from '../frame/optionsDialog.ts';
import { findActivityView, type ActivityView } from '../frame/registerScreens.tsx';
import { Icon, type IconName } from '../look/Icon.tsx';
import { pluginManager } from '../plugins/pluginManager.ts';
import type { WindowState } from '../store/state.ts';
import gitCompare from 'lucide-static/icons/git-compare.svg?raw';
import settings from 'lucide-static/icons/settings-2.svg?raw';

interface Item {
  readonly id: string;
  readonly icon: IconName;
  readonly tooltip: TextKey;
  readonly Badge?: ActivityView['Badge'];
}

interface DialogItem extends Item {
  readonly command: CommandId;
  /**
   * Compared with the names in state.dialogs to decide whether the button is marked, so it has to
   * be the name of the dialog that the command opens.
   */
  readonly dialog: string;
  /** Whether the button is about models, and not about the application. */
  readonly isAtTop?: true;
}

/** Buttons whose dialogs open in front of any context. Each is marked for as long as its dialog is open. */
const dialogItems: readonly DialogItem[] = [
  {
    id: 'modelCompare',
    command: 'advancedCompareModels',
    dialog: chooseModelsDialog.name,
    icon: { drawing: gitCompare },
    tooltip: 'TOOLTIPS___COMPARE_MERGE',
    isAtTop: true,
  },
  {
    id: 'plugins',
    command: 'openPluginManager',
    dialog: pluginManager.name,
    icon: 'blocks',
    tooltip: 'ACTIVITY_BAR_PLUGINS_TOOLTIP',
  },
  {
    id: 'settings',
    command: 'openOptions',
    dialog: optionsDialog.name,
    icon: { drawing: settings },
    tooltip: 'ACTIVITY_BAR_SETTINGS_TOOLTIP',
  },
];

/**
 * An open dialog takes the mark from the activity behind it, so one id at most is selected. With
 * several of these dialogs open, the order of dialogItems decides: with both the plugins and the
 * settings open, the result is 'plugins'. Once none is open, the mark falls back to the current
 * activity.
 */
const getSelectedItem = (state: WindowState): string =>
  dialogItems.find(({ dialog }) => state.dialogs.some(({ name }) => name === dialog))?.id ?? getActivity(state);

/** The contexts of the window. Each appears with the feature that fills it. */
export const ActivityBar = () => {
  const dispatch = useWindowDispatch();
  const run = useRunCommand();
  // An activity without a registered view yields an empty array, which flatMap drops, so it gets
  // no button. shallowEqual spares a render when the selector returns a new array with the same
  // ids.
  const views = useWindowState(getActivities, shallowEqual).flatMap((id) => findActivityView(id) ?? []);
  const show = (view: ActivityView) => (
    <ActivityBarItem key={view.id} item={view} onPress={() => dispatch(showActivity(view.id))} />
  );

  const showDialog = (item: DialogItem) => (
    <ActivityBarItem key={item.id} item={item} onPress={() => run(item.command)} />
  );

  return (
    <nav className="activity-bar">
      {views.filter(({ isAtBottom }) => !isAtBottom).map(show)}
      {dialogItems.filter(({ isAtTop }) => isAtTop).map(showDialog)}
      <span className="activity-bar-gap" />
      {views.filter(({ isAtBottom }) => isAtBottom).map(show)}
      {dialogItems.filter(({ isAtTop }) => !isAtTop).map(showDialog)}
    </nav>
  );
};

const ActivityBarItem = ({
  item: { id, icon, tooltip, Badge },
  onPress,
}: {
  readonly item: Item;
  readonly onPress: () => void;
}) => {
  const text = findText(useWording(), tooltip);
  // The selector gives a boolean, so a change of state prompts this button to render only when its
  // own mark appears or goes.
  const isSelected = useWindowState((state) => getSelectedItem(state) === id);
  return (
    <button
      type="button"
      className={`activity-bar-item ${id}${isSelected ? ' selected' : ''}`}
      title={text}
      aria-current={isSelected ? 'page' : undefined}
      onClick={onPress}
    >
      <Icon name={icon} />
      <span className="unseen">{text}</span>
      {Badge && <Badge />}
    </button>
  );
};
