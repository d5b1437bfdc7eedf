/*
 * Draws the buttons that switch the window between its contexts. The store tells which activity is
 * in force and whether a model is open; a click dispatches showActivity, and the changed state
 * comes back as the selected button.
 */
import { findText, type TextKey } from '../../config/texts/getText.ts';
import { Icon, type IconName } from '../look/Icon.tsx';
import { getActivity, isModelOpen, showActivity, type Activity } from './activity.ts';
import { useWindowDispatch, useWindowState, useWording } from './hooks.tsx';

interface ActivityItem {
  readonly id: Activity;
  readonly icon: IconName;
  readonly tooltip: TextKey;
}

/**
 * The order here is the order on the screen. Each id is also a class name and the value that a
 * click dispatches.
 */
const items: readonly ActivityItem[] = [
  { id: 'welcomePage', icon: 'house', tooltip: 'ACTIVITY_BAR_WELCOME_PAGE_TOOLTIP' },
  { id: 'modelView', icon: 'waypoints', tooltip: 'ACTIVITY_BAR_DATA_MODEL_TOOLTIP' },
];

/** The contexts of the window. Each appears with the feature that fills it. */
export const ActivityBar = () => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const selected = useWindowState(getActivity);
  // Without a model only the welcome page has a button. getActivity returns welcomePage in that
  // case, so the selected activity is one that is drawn.
  const hasModel = useWindowState(isModelOpen);

  return (
    <nav className="activity-bar">
      {items.map(({ id, icon, tooltip }) => {
        const text = findText(wording, tooltip);
        return (
          (hasModel || id === 'welcomePage') && (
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
          )
        );
      })}
    </nav>
  );
};
