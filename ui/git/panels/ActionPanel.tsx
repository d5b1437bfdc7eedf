/*
 * Draws one git action as a form, from a panel description and the window's state. getPanelView
 * joins the two into a view, from which the fields, lists, notices and buttons take what they
 * show. Input goes back to the store through changeInputs, and a pressed button through runPanel,
 * whose progress returns as isLoading and actionStatuses. Effects load the commits, clear an old
 * success and bring the panel into sight when it is wanted.
 */
import { useEffect, useId, useState } from 'react';
import type { GitStep } from '../../../common/git/actions.ts';
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { Check } from '../../look/Check.tsx';
import { Icon } from '../../look/Icon.tsx';
import { useBusy } from '../../look/useBusy.tsx';
import { Moment } from '../table/Moment.tsx';
import { getAction, gitContextChanged } from '../gitContext.ts';
import { ChangedFiles } from './ChangedFiles.tsx';
import { CommandList } from './CommandList.tsx';
import { FilesSelector } from './FilesSelector.tsx';
import { MergeSelect } from './MergeSelect.tsx';
import { findMergeObstacle } from './obstacles.ts';
import { PagedList } from './PagedList.tsx';
import { getComparison, getPanelView, type Panel, type PanelNotice, type PanelView } from './panel.ts';
import { PanelFields } from './PanelFields.tsx';
import { changeInputs, clearSuccess, getCommitDetails, reviewPanel, runPanel } from './runPanel.ts';
import { StepList } from './StepList.tsx';
import './panels.css';

interface ActionPanelProps {
  readonly panel: Panel;
  readonly subject?: string | undefined;
  /** The first button of a screen's main panel stands out. */
  readonly isMain?: boolean;
}

/** Something that can be done to the repository: what it is, what it takes, and how it went. */
export const ActionPanel = ({ panel, subject, isMain = false }: ActionPanelProps) => {
  const dispatch = useWindowDispatch();
  const { action, heading, files, buttons } = panel;
  const [verb, object] = heading;
  // The view is built from the whole state, so the panel renders again after any change of it.
  const view = getPanelView(
    useWindowState((state) => state),
    action,
    subject,
  );
  const { isLoading, actionStatuses, commits = [] } = getAction(view.state, action);
  const title = `${getText(verb)} ${getText(object)}`;
  const { currentBranch } = view.state.gitContext;
  // The range is taken apart so that the effect below compares its two ends. As a dependency, a
  // range object built anew in each render would start the effect every time.
  const { from, to } = panel.getRange?.(view) ?? {};
  // Depends on the branch object, so the commits are fetched again also when the branch is
  // replaced by one of the same name. The effect after this one looks at the name alone, so such a
  // refresh doesn't remove the message of a success.
  useEffect(() => {
    void dispatch(getCommitDetails(panel));
    if (panel.load) dispatch(panel.load);
  }, [dispatch, panel, currentBranch, from, to]);
  // The message of a success goes when the person leaves the panel, or changes the branch.
  useEffect(() => () => dispatch(clearSuccess(action)), [dispatch, action, currentBranch.name]);
  // The result is spread on the section and carries its ref, which the effect below uses to find
  // the first input.
  const rest = useBusy<HTMLElement>(isLoading);
  const isWanted = view.state.gitContext.wantedAction === action;
  useEffect(() => {
    if (!isWanted) return;
    rest.ref.current?.querySelector('input')?.focus();
    // Follows the focus, because focusing scrolls by itself and could otherwise undo this
    // position.
    rest.ref.current?.scrollIntoView({ block: 'end' });
    // The wish is used up at once. If it stayed, a panel mounted later for the same action would
    // take the focus again.
    dispatch(gitContextChanged({ wantedAction: undefined }));
  }, [dispatch, isWanted, rest.ref]);
  const press = (button: Panel['buttons'][number]) => void dispatch(runPanel({ panel, button, subject }));

  return (
    <section className="git-panel" aria-label={title} tabIndex={-1} {...rest}>
      <Explanation panel={panel} />
      <form
        onSubmit={(event) => {
          // Without this the browser would send the form itself and load the page anew.
          event.preventDefault();
          // The first button is the submit button and has no click handler of its own, so a click
          // and the Enter key both arrive here, and the action runs once.
          if (buttons[0]) press(buttons[0]);
        }}
      >
        <PanelFields panel={panel} view={view} />
        {files && (
          <Check
            label={getText(files.all)}
            value={view.inputs.isAll}
            onChange={(value) => dispatch(changeInputs(action, { isAll: value }))}
          />
        )}
        {/* The panels below the main one would only repeat the same list. */}
        {files && view.inputs.isAll && isMain && <ChangedFiles action={action} />}
        {files && !view.inputs.isAll && <FilesSelector action={action} {...files} />}
        <PagedList label={panel.describe?.(view) ?? title} items={commits} isByTime>
          {({ hash, message, author, date }) => (
            <li key={hash} className="list-row">
              <span className="name" title={message}>
                {message}
              </span>
              <span className="name secondary push">{author}</span>
              <span className="secondary">
                <Moment date={date} />
              </span>
            </li>
          )}
        </PagedList>
        <Buttons panel={panel} view={view} isMain={isMain} onPress={press} />
        {isLoading && <progress className="thin" aria-label={title} />}
        <div className="git-steps" role="status">
          <StepList label={title} statuses={actionStatuses} />
        </div>
        {panel.getSteps && <Commands getSteps={() => panel.getSteps?.(view) ?? []} />}
      </form>
    </section>
  );
};

const Explanation = ({ panel: { heading, tip, proTip } }: Pick<ActionPanelProps, 'panel'>) => (
  <header>
    <h2>
      <b>{getText(heading[0])}</b> {getText(heading[1])}
    </h2>
    <p>{getText(tip)}</p>
    {proTip && (
      <p>
        <b>{getText('GIT_CONTEXT_ACTIONS__PRO_TIP')}</b> {getText(proTip)}
      </p>
    )}
  </header>
);

interface ViewProps {
  readonly panel: Panel;
  readonly view: PanelView;
}

interface ButtonsProps extends ViewProps {
  readonly isMain: boolean;
  readonly onPress: (button: Panel['buttons'][number]) => void;
}

/** What there is to do, and the way to do it. A merge that has stopped is ended first. */
const Buttons = ({ panel, view, isMain, onPress }: ButtonsProps) => {
  const dispatch = useWindowDispatch();
  const { isLoading } = getAction(view.state, panel.action);
  // Only panels that merge look for a merge that has stopped; the others keep their buttons.
  const stoppedNow = panel.isMerging ? findMergeObstacle(view.state) : undefined;
  // Holds the obstacle as it was before the action began. While the action runs, the state may
  // report conflicts that are gone at its end, so the copy follows only when nothing is loading.
  // It is set during rendering, which React allows under such a condition: the next pass finds
  // both values equal and stops.
  const [stopped, setStopped] = useState(stoppedNow);
  // Conflicts that a merge is about to solve by itself aren't shown.
  if (!isLoading && stopped !== stoppedNow) setStopped(stoppedNow);
  const { reviewTooltip } = panel;
  const description = panel.describe?.(view);
  const notice = panel.getNotice?.(view);
  return (
    <>
      {description && <p className="git-panel-state">{description}</p>}
      {stopped && <Notice text={stopped} />}
      {notice && <Notice {...notice} />}
      <div className="git-panel-buttons">
        {stopped ? (
          <MergeSelect action={panel.action} />
        ) : (
          panel.buttons.map((button, index) => {
            // An obstacle is the reason in words, and undefined means that the button can be
            // pressed. The reason takes the place of the usual tip.
            const obstacle = button.findObstacle(view);
            return (
              // A disabled button shows no tooltip, but the element around it does.
              <span key={button.text} title={obstacle ?? button.tip?.(view)}>
                <button
                  type={index === 0 ? 'submit' : 'button'}
                  className={isMain && index === 0 ? 'button primary' : 'button'}
                  disabled={obstacle !== undefined}
                  onClick={index === 0 ? undefined : () => onPress(button)}
                >
                  {getText(button.text)}
                </button>
              </span>
            );
          })
        )}
        {reviewTooltip && (
          <button
            type="button"
            className="button"
            title={getText(reviewTooltip)}
            disabled={getComparison(panel, view) === undefined}
            onClick={() => void dispatch(reviewPanel(panel, view.subject))}
          >
            {getText('GIT_CONTEXT_ACTIONS_REVIEW_CHANGES__BUTTON')}
          </button>
        )}
      </div>
    </>
  );
};

/**
 * Without isSuccess a notice is a warning, which is how the text of a stopped merge is shown. The
 * optional button brings its own action to dispatch.
 */
const Notice = ({ text, isSuccess = false, button }: PanelNotice) => {
  const dispatch = useWindowDispatch();
  return (
    <p className="notice">
      <Icon
        name={isSuccess ? 'circleCheck' : 'triangleAlert'}
        className={isSuccess ? 'icon success' : 'icon warning'}
      />
      {text}
      {button && (
        <button type="button" className="button push" onClick={() => void dispatch(button.run)}>
          {button.text}
        </button>
      )}
    </p>
  );
};

/**
 * Takes a function in place of the steps, so that they are worked out only while the list is open,
 * and then anew in each render. The element with the id stays in the page when closed, so
 * aria-controls always has a target.
 */
const Commands = ({ getSteps }: { readonly getSteps: () => readonly GitStep[] }) => {
  const id = useId();
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <button
        type="button"
        className="git-commands-toggle"
        aria-expanded={isOpen}
        aria-controls={id}
        onClick={() => setOpen(!isOpen)}
      >
        <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} />
        {isOpen ? getText('GIT_CONTEXT_ACTIONS__HIDE_GIT_COMMANDS') : getText('GIT_CONTEXT_ACTIONS__SHOW_GIT_COMMANDS')}
      </button>
      <div id={id} hidden={!isOpen}>
        {isOpen && <CommandList steps={getSteps()} />}
      </div>
    </>
  );
};
