/*
 * Lays out the welcome page: the tasks and resources on the left, the recent models and places on
 * the right, with a drawn line between them. The tasks are the ones registered by other parts of
 * the program, and each row looks up the state of its command by itself. A press runs the command
 * by its name.
 */
import { findText, getTargetText } from '../../config/texts/getText.ts';
import { getWelcomeTasks, type WelcomeTask } from '../frame/registerScreens.tsx';
import { Icon } from '../look/Icon.tsx';
import { findCommand, isCommandEnabled, isCommandVisible } from '../frame/commands/commands.ts';
import { showShortcut } from '../frame/commands/shortcuts.ts';
import { useRunCommand } from '../frame/commands/useRunCommand.tsx';
import { useWindowState, useWording } from '../frame/hooks.tsx';
import { isMac } from '../frame/isMac.tsx';
import { Logo } from '../frame/Logo.tsx';
import { RecentModels } from './RecentModels.tsx';
import { RecentPlaces } from './RecentPlaces.tsx';
import { Resources } from './Resources.tsx';
import './welcome.css';

/** A diagram of what there is to do: the tasks, and what they were last done with. */
export const WelcomePage = () => {
  const wording = useWording();
  return (
    <main className="pane welcome">
      <div className="canvas welcome-canvas">
        <div className="welcome-diagram">
          <h1>
            <Logo />
            {getTargetText(wording, 'WELCOME_PAGE___PRODUCT_NAME')}
          </h1>
          <div className="welcome-left">
            <section className="box welcome-tasks">
              <h2 className="box-header">{getTargetText(wording, 'WELCOME_PAGE___COMMON_TASKS')}</h2>
              <ul>
                {getWelcomeTasks().map((task, index) => (
                  <TaskRow key={task.command} task={task} isFirst={index === 0} />
                ))}
              </ul>
            </section>
            <Resources />
          </div>
          <svg className="welcome-line" width="40" height="10" aria-hidden>
            <g className="relationship">
              <path d="M0,5H40M7,0v10M11,0v10M40,5L30,0M40,5L30,10" />
              <circle cx="26.5" cy="5" r="3.5" />
            </g>
          </svg>
          <div className="welcome-right">
            <RecentModels />
            <RecentPlaces />
          </div>
        </div>
      </div>
    </main>
  );
};

interface TaskRowProps {
  /**
   * Names the command to run and brings the texts and icon of the row, so these can differ from
   * those in a menu.
   */
  readonly task: WelcomeTask;
  /** The keyboard begins here, unless there is a model to go on with. */
  readonly isFirst: boolean;
}

const TaskRow = ({ task: { command, icon, title, description, whyNot }, isFirst }: TaskRowProps) => {
  const run = useRunCommand();
  const wording = useWording();
  // Selected as plain booleans, so a change elsewhere in the state doesn't alter the result for
  // this row.
  const isVisible = useWindowState((state) => isCommandVisible(state, command));
  const isEnabled = useWindowState((state) => isCommandEnabled(state, command));
  // An unknown command gives an empty object, and the row then has no shortcut to show.
  const { shortcut } = findCommand(command) ?? {};
  // A task whose command is hidden still gets a row if it has a whyNot, which then becomes the
  // tooltip. Without one, the row is left out. Whether the button can be pressed depends on
  // isEnabled alone.
  return (
    (isVisible || whyNot) && (
      <li>
        <button
          type="button"
          className="welcome-row"
          autoFocus={isFirst}
          disabled={!isEnabled}
          title={whyNot && !isVisible ? findText(wording, whyNot) : undefined}
          onClick={() => run(command)}
        >
          <Icon name={icon} />
          <span className="name">
            {findText(wording, title)}
            <small>{findText(wording, description)}</small>
          </span>
          {shortcut && <kbd>{showShortcut(shortcut, isMac)}</kbd>}
        </button>
      </li>
    )
  );
};
