import { Suspense, useLayoutEffect, useRef } from 'react';
import { Boundary } from '../errors/Boundary.tsx';
import { reportError } from '../errors/reportError.ts';
import { useWindowDispatch, useWindowState } from '../hooks.tsx';
import { showAtPause } from './dialogs.ts';
import { findDialogView } from './dialogViews.tsx';
import { Unasked } from './unaskedKeys.tsx';

/** Shows the dialogs that operations wait for. One that can't be drawn is cancelled: the window behind it lives on. */
export const DialogHost = () => {
  const dispatch = useWindowDispatch();
  const open = useWindowState(({ dialogs }) => dialogs);
  const shown = open.filter(({ isWaiting }) => !isWaiting);
  return shown.map(({ id, name, request, answer, isUnasked }) => {
    const View = findDialogView(name);
    const giveUp = (error: unknown) => {
      void dispatch(reportError(error));
      answer();
    };
    return (
      <Boundary key={id} onError={giveUp}>
        <Suspense fallback={<Waiting />}>
          <Unasked value={isUnasked ? () => void dispatch(showAtPause(id)) : undefined}>
            <View request={request} onAnswer={answer} />
          </Unasked>
        </Suspense>
      </Boundary>
    );
  });
};

/** The window is disabled already while a dialog loads: the second press of a double click would open another one. */
const Waiting = () => {
  const element = useRef<HTMLDialogElement>(null);
  useLayoutEffect(() => {
    const dialog = element.current;
    dialog?.showModal();
    // Returns the focus, so that the dialog that opens can remember where it was.
    return () => dialog?.close();
  }, []);
  return <dialog ref={element} className="waiting-dialog" />;
};
