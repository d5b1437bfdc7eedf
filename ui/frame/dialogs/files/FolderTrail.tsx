/*
 * Draws a row of steps, the last of which is marked as the current location. A long row is split
 * in two by the same condition: the menu takes all but the last steps, and the buttons take the
 * rest, so that no step is lost or shown twice.
 */
import { getText } from '../../../../config/texts/getText.ts';
import { Icon } from '../../../look/Icon.tsx';
import { MenuButton } from '../../menus/MenuButton.tsx';

interface FolderTrailProps {
  readonly title?: string | undefined;
  readonly steps: readonly TrailStep[];
}

export interface TrailStep {
  readonly key: string;
  readonly name: string;
  readonly onPress: () => void;
}

/** The way to the shown folder. Each step of it is a button; those at the beginning of a long way are in a menu. */
export const FolderTrail = ({ title, steps }: FolderTrailProps) => (
  <div className="folder-trail" title={title}>
    {steps.length > mostSteps && (
      <MenuButton
        className="folder-step"
        label={showPath}
        title={showPath}
        getMenu={() => [
          steps
            .slice(0, -lastSteps)
            .map(({ key: id, name: text, onPress }) => ({ id, text, isEnabled: true, run: () => onPress() })),
        ]}
      >
        <Icon name="ellipsis" />
      </MenuButton>
    )}
    {steps.slice(steps.length > mostSteps ? -lastSteps : 0).map(({ key, name, onPress }, index, shown) => (
      <button
        key={key}
        type="button"
        className="folder-step"
        title={name}
        aria-current={index === shown.length - 1 ? 'location' : undefined}
        onClick={onPress}
      >
        {name}
      </button>
    ))}
  </div>
);

/**
 * Read once, when the module loads, while the two numbers below are read at each render.
 */
const showPath = getText('SAVE_TO_REMOTE_REPOSITORY__SHOW_PATH');
/**
 * Up to 5 steps are all buttons. With 6, the menu takes the first 2 and the last 4 stay.
 */
const mostSteps = 5;
/**
 * Has to stay below mostSteps, or the menu could open with nothing in it.
 */
const lastSteps = 4;
