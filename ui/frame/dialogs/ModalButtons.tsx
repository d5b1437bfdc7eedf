import type { ReactNode } from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import { useWording } from '../hooks.tsx';

interface ModalButtonsProps {
  /** What pressing the main button does: "Add index". It submits the dialog. */
  readonly action: string;
  readonly isReady?: boolean;
  readonly onCancel: () => void;
  /** Stands at the left: what is chosen at the moment. */
  readonly children?: ReactNode;
}

/** How most dialogs end. */
export const ModalButtons = ({ action, isReady = true, onCancel, children }: ModalButtonsProps) => {
  const wording = useWording();
  return (
    <>
      {children}
      <button type="button" className="button push" onClick={() => onCancel()}>
        {getTargetText(wording, 'MODAL_WINDOW___CANCEL')}
      </button>
      <button type="submit" className="button primary" disabled={!isReady}>
        {action}
      </button>
    </>
  );
};
