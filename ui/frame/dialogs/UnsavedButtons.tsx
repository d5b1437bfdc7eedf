import { useLayoutEffect, useRef } from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import { useWording } from '../hooks.tsx';

interface UnsavedButtonsProps {
  /** What keeps the changes: "Apply". It submits the dialog. */
  readonly action: string;
  readonly isReady: boolean;
  readonly onDiscard: () => void;
}

/** In place of a dialog's usual buttons, once somebody has tried to leave it with changes. */
export const UnsavedButtons = ({ action, isReady, onDiscard }: UnsavedButtonsProps) => {
  const wording = useWording();
  const submit = useRef<HTMLButtonElement>(null);
  // One of the usual buttons may have had the focus, and took it along.
  useLayoutEffect(() => {
    if (document.activeElement === document.body) submit.current?.focus();
  }, []);
  return (
    <>
      <p role="alert">{getTargetText(wording, 'PROPERTIES_PANE___TEXT_NOT_APPLIED')}</p>
      <button type="button" className="button push" onClick={() => onDiscard()}>
        {getTargetText(wording, 'MODAL_WINDOW___DISCARD_CHANGES')}
      </button>
      <button ref={submit} type="submit" className="button primary" disabled={!isReady}>
        {action}
      </button>
    </>
  );
};
