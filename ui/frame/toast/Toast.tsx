import { useEffect, useRef } from 'react';
import { Icon } from '../../look/Icon.tsx';
import { useWindowDispatch, useWindowState } from '../hooks.tsx';
import { toastHidden } from './toast.ts';

const shownFor = 4000;

/** Goes by itself, four seconds after the last notice. */
export const Toast = () => {
  const dispatch = useWindowDispatch();
  const { text, isError, count } = useWindowState(({ toast }) => toast);
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!text) return undefined;
    // Opened anew it lies above a dialog that has opened since.
    element.current?.hidePopover();
    element.current?.showPopover();
    const timer = setTimeout(() => dispatch(toastHidden()), shownFor);
    return () => clearTimeout(timer);
  }, [text, count, dispatch]);

  return (
    <div
      ref={element}
      className={`toast${text ? ' visible' : ''}${isError ? ' error' : ''}`}
      role={isError ? 'alert' : 'status'}
      popover="manual"
    >
      {text && <Icon name={isError ? 'circleX' : 'circleCheck'} />}
      {text}
    </div>
  );
};
