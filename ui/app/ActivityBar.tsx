import { shallowEqual } from 'react-redux';
import { findText, type TextKey } from '../../config/texts/getText.ts';
import { findActivityView } from '../frame/registerScreens.tsx';
import { Icon, type IconName } from '../look/Icon.tsx';
import { getActivities, getActivity, showActivity } from '../frame/activity.ts';
import type { CommandId } from '../frame/commands/commandId.ts';
import { useRunCommand } from '../frame/commands/useRunCommand.tsx';
import { useWindowDispatch, useWindowState, useWording } from '../frame/hooks.tsx';

interface ActivityCommand {
  readonly id: string;
  readonly command: CommandId;
  readonly icon: IconName;
  readonly tooltip: TextKey;
}

/** What opens in front of any context, at the lower end. */
const commands: readonly ActivityCommand[] = [
  { id: 'plugins', command: 'openPluginManager', icon: 'blocks', tooltip: 'ACTIVITY_BAR_PLUGINS_TOOLTIP' },
];

/** The contexts of the window. Each appears with the feature that fills it. */
export const ActivityBar = () => {
  const dispatch = useWindowDispatch();
  const run = useRunCommand();
  const wording = useWording();
  const selected = useWindowState(getActivity);
  const activities = useWindowState(getActivities, shallowEqual);

  return (
    <nav className="activity-bar">
      {activities
        .flatMap((id) => findActivityView(id) ?? [])
        .map(({ id, icon, tooltip }) => {
          const text = findText(wording, tooltip);
          return (
            <button
              key={id}
              type="button"
              className={`activity-bar-item ${id}${id === selected ? ' selected' : ''}`}
              title={text}
              aria-label={text}
              aria-current={id === selected ? 'page' : undefined}
              onClick={() => dispatch(showActivity(id))}
            >
              <Icon name={icon} />
            </button>
          );
        })}
      {commands.map(({ id, command, icon, tooltip }, index) => (
        <button
          key={id}
          type="button"
          className={`activity-bar-item ${id}${index === 0 ? ' first-command' : ''}`}
          title={findText(wording, tooltip)}
          aria-label={findText(wording, tooltip)}
          onClick={() => run(command)}
        >
          <Icon name={icon} />
        </button>
      ))}
    </nav>
  );
};
