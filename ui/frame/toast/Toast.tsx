/*
 * Draws the window's one notice from the toast state in the store and takes it away again by
 * dispatching toastHidden. One effect raises the popover and runs the timer, another hides the
 * notice once its edit has been undone. The undo button depends on how long the history was when
 * the notice came, which the component keeps in its own state. A new count makes a notice new even
 * when its text is the same as before.
 */
import { useEffect, useRef, useState } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { Icon } from '../../look/Icon.tsx';
import { useWindowDispatch, useWindowState } from '../hooks.tsx';
import { undo } from '../../store/history.ts';
import { selectionChanged } from '../../store/selection.ts';
import { toastHidden } from '../../store/toast.ts';
import { openPath } from '../openPath.ts';
import { closeButton, showMessageBox } from '../dialogs/messageBox.ts';

/** In milliseconds. What has a button takes longer to reach. */
const shownFor = { words: 4000, button: 10_000 };

/** The last notice. It disappears by itself after some seconds. Where its text has several lines, a button shows them. */
export const Toast = () => {
  const dispatch = useWindowDispatch();
  const { text, isError, folder, remedy, canUndo, count } = useWindowState(({ toast }) => toast);
  const steps = useWindowState(({ history }) => history.undoable.length);
  const [shown, setShown] = useState({ count, steps });
  // Setting state while rendering makes React render again at once, so no button is drawn from the
  // steps of the notice before. With 5 steps remembered, 6 withdraws the undo button and 4 hides
  // the notice.
  if (shown.count !== count) setShown({ count, steps });
  // After another edit, the button would take back that one.
  const isUndoable = canUndo === true && shown.steps === steps;
  const isUndone = canUndo === true && shown.steps > steps;
  // A text of "Saved", "a" and "b" on three lines gives the line "Saved" and two details, which
  // wait behind their button.
  const [line = '', ...details] = text.split('\n');
  const hasButton = Boolean(folder ?? remedy) || isUndoable || details.length > 0;
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (isUndone) dispatch(toastHidden());
  }, [isUndone, dispatch]);
  useEffect(() => {
    // Without a text no timer starts. The timer of the notice before is already cleared by the
    // cleanup below.
    if (!text) return undefined;
    // Opened anew it lies above a dialog that has opened since.
    element.current?.hidePopover();
    element.current?.showPopover();
    // When a button comes or goes, hasButton changes, the effect runs anew and the time starts
    // over.
    const timer = setTimeout(() => dispatch(toastHidden()), hasButton ? shownFor.button : shownFor.words);
    return () => clearTimeout(timer);
  }, [text, hasButton, count, dispatch]);

  return (
    <div
      ref={element}
      className={`toast${text ? ' visible' : ''}${isError ? ' error' : ''}`}
      role={isError ? 'alert' : 'status'}
      popover="manual"
    >
      {text && <Icon name={isError ? 'circleX' : 'circleCheck'} />}
      <span className="name">{line}</span>
      {details.length > 0 && (
        <button type="button" onClick={() => void dispatch(showWhole(line, details))}>
          {getText('MODAL_WINDOW___OPTIONS_DISPLAY_DETAILS')}
        </button>
      )}
      {text && folder && (
        <button type="button" onClick={() => void dispatch(openPath(folder))}>
          {getText('MODAL_WINDOW___OPEN_FOLDER')}
        </button>
      )}
      {text && isUndoable && (
        <button type="button" onClick={() => void dispatch(undo)}>
          {getText('TOOLBAR___UNDO')}
        </button>
      )}
      {text && remedy && (
        <button
          type="button"
          onClick={() => {
            const selectedObject = { ...remedy.item, isSought: true };
            dispatch(selectionChanged({ selectedObject, selectedObjects: [], soughtProperty: remedy.property }));
            dispatch(toastHidden());
          }}
        >
          {remedy.property}
        </button>
      )}
    </div>
  );
};

const showWhole = (title: string, details: readonly string[]) =>
  showMessageBox({ type: 'warning', title, details: details.join('\n').trim(), buttons: closeButton });
