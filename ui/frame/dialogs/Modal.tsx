import {
  useId,
  useLayoutEffect,
  useRef,
  type CSSProperties,
  type FormEvent,
  type KeyboardEvent,
  type ReactNode,
} from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { ToolButton } from '../../look/ToolButton.tsx';
import { useWording } from '../hooks.tsx';

export interface ModalProps {
  readonly title: string;
  readonly width?: number;
  readonly onCancel: () => void;
  /** Runs on Enter and on the button of type "submit". */
  readonly onSubmit?: () => void;
  readonly children?: ReactNode;
  /** Buttons; the first in the eye's way, the one that does it, stands last. */
  readonly footer: ReactNode;
}

/**
 * The frame of every dialog. The page's own modal element does most of it: what lies behind rests, Escape cancels, and
 * the focus goes back to where it was. What should have the focus first says so with `data-autofocus`.
 */
export const Modal = ({ title, width = 440, onCancel, onSubmit, children, footer }: ModalProps) => {
  const element = useRef<HTMLDialogElement>(null);
  const titleId = useId();
  const wording = useWording();
  const close = getText(wording, 'MODAL_WINDOW___CLOSE');

  useLayoutEffect(() => {
    const dialog = element.current;
    dialog?.showModal();
    dialog?.querySelector<HTMLElement>('[data-autofocus]')?.focus();
    return () => dialog?.close();
  }, []);

  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSubmit?.();
  };

  return (
    <dialog
      ref={element}
      className="modal"
      aria-labelledby={titleId}
      style={{ '--modal-width': `${width}px` } as CSSProperties}
      onKeyDown={keepFocusInside}
      onCancel={(event) => {
        // The element may go only when the state says so.
        event.preventDefault();
        event.stopPropagation();
        onCancel();
      }}
      // A second Escape in a row closes the element whatever anybody says: the state has to follow.
      onClose={() => onCancel()}
    >
      <form className="modal-form" onSubmit={submit}>
        <header className="modal-header">
          <h2 id={titleId} className="name" title={title}>
            {title}
          </h2>
          <ToolButton icon="x" text={close} onPress={onCancel} />
        </header>
        {children}
        <footer className="modal-footer">{footer}</footer>
      </form>
    </dialog>
  );
};

const reachable = 'a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, [tabindex]';

/** After the last element the browser would leave the page for its own buttons. */
const keepFocusInside = (event: KeyboardEvent<HTMLDialogElement>) => {
  if (event.key !== 'Tab' || event.defaultPrevented) return;
  const all = [...event.currentTarget.querySelectorAll<HTMLElement>(reachable)].filter(
    ({ tabIndex, offsetParent }) => tabIndex >= 0 && offsetParent !== null,
  );
  const [leaving, entering] = event.shiftKey ? [all[0], all.at(-1)] : [all.at(-1), all[0]];
  if (document.activeElement !== leaving) return;
  event.preventDefault();
  entering?.focus();
};
