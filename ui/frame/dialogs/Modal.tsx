import {
  useId,
  useLayoutEffect,
  useRef,
  type CSSProperties,
  type FormEvent,
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
} from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import { ToolButton } from '../../look/ToolButton.tsx';
import { useWording } from '../hooks.tsx';
import { useUnaskedKeys } from './unaskedKeys.tsx';

export interface ModalProps {
  readonly title: string;
  readonly width?: number;
  /** Whether the dialog can be resized, by its lower right corner. */
  readonly isResizable?: boolean;
  /** Without this, only a button of the footer ends the dialog. */
  readonly onCancel?: () => void;
  /** Runs on Enter and on the button of type "submit". */
  readonly onSubmit?: () => void;
  readonly children?: ReactNode;
  /** The buttons. The main one stands last. */
  readonly footer: ReactNode;
}

/**
 * The frame of every dialog. The page's own modal element does most of it: what lies behind is disabled, Escape
 * cancels, and the focus goes back to where it was. At first the focus is on the element with `data-autofocus`, else on
 * the first input or the last button: a dialog without inputs whose last button destroys something has to name another
 * one.
 */
export const Modal = ({ title, width = 440, isResizable, onCancel, onSubmit, children, footer }: ModalProps) => {
  const element = useRef<HTMLDialogElement>(null);
  const titleId = useId();
  const wording = useWording();
  const close = getTargetText(wording, 'MODAL_WINDOW___CLOSE');
  const unaskedKeys = useUnaskedKeys();

  useLayoutEffect(() => {
    const dialog = element.current;
    if (!dialog) return undefined;
    unaskedKeys.begin();
    show(dialog);
    return () => {
      openDialogs.delete(dialog);
      dialog.close();
      // A button that is disabled until this dialog is answered couldn't take the focus back.
      const { activeElement } = document;
      if (activeElement === document.body || dialog.contains(activeElement)) focusTopDialog();
    };
  }, [unaskedKeys]);

  // After some Escapes in a row, the browser would close the element whatever anybody says, and often those behind it.
  useLayoutEffect(() => {
    const pressKey = (event: globalThis.KeyboardEvent) => {
      const isTaken = event.defaultPrevented || document.querySelector('[popover="auto"]:popover-open');
      if (event.key !== 'Escape' || isTaken || findTopDialog() !== element.current) return;
      event.preventDefault();
      onCancel?.();
    };
    addEventListener('keydown', pressKey);
    return () => removeEventListener('keydown', pressKey);
  }, [onCancel]);

  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSubmit?.();
  };

  return (
    <dialog
      ref={element}
      className="modal"
      data-resizable={isResizable || undefined}
      aria-labelledby={titleId}
      style={{ '--modal-width': `${width}px` } as CSSProperties}
      onKeyDownCapture={(event) => unaskedKeys.mayHaveKey(event) || event.stopPropagation()}
      onPointerDownCapture={unaskedKeys.notice}
      onKeyDown={keepFocusInside}
      onCancel={(event) => {
        event.stopPropagation();
        if (!event.cancelable) return;
        // The state decides when the dialog closes.
        event.preventDefault();
        onCancel?.();
      }}
      // Where the browser has closed it after all, the person may still want to stay.
      onClose={({ currentTarget }) => {
        if (!currentTarget.isConnected || currentTarget.open) return;
        show(currentTarget);
        onCancel?.();
      }}
    >
      <form className="modal-form" onSubmit={submit}>
        <header className="modal-header" onPointerDown={startMoving}>
          <h2 id={titleId} className="name" title={title}>
            {title}
          </h2>
          {onCancel && <ToolButton icon="x" text={close} onPress={onCancel} />}
        </header>
        {children}
        <footer className="modal-footer">{footer}</footer>
      </form>
    </dialog>
  );
};

const show = (dialog: HTMLDialogElement) => {
  openDialogs.delete(dialog);
  openDialogs.add(dialog);
  dialog.showModal();
  findFirst(dialog)?.focus();
};

/** The last one lies in front. */
const openDialogs = new Set<HTMLDialogElement>();

const findTopDialog = (): HTMLDialogElement | undefined => [...openDialogs].at(-1);

const focusTopDialog = () => {
  const below = findTopDialog();
  if (below) findFirst(below)?.focus();
};

/** Left to itself, the browser takes the cross of the header, and Enter would close what has just been opened. */
const findFirst = (dialog: HTMLDialogElement): HTMLElement | undefined => {
  const find = (selector: string) =>
    [...dialog.querySelectorAll<HTMLElement>(selector)].filter((element) => element.checkVisibility());
  const [named] = find('[data-autofocus]:not(:disabled)');
  const [input] = find(':is(input:not([type="radio"]:not(:checked)), select, textarea):enabled');
  return named ?? input ?? find('.modal-footer button:enabled').at(-1);
};

/** A dialog may hide the very thing that it asks about. Its header stays inside of the window. */
const startMoving = ({
  currentTarget: header,
  target,
  button,
  pointerId,
  clientX,
  clientY,
}: PointerEvent<HTMLElement>) => {
  const dialog = header.closest('dialog');
  if (!dialog || button !== 0 || (target as Element).closest('button')) return;

  const { left, top, right, bottom } = header.getBoundingClientRect();
  const x = parseFloat(dialog.style.left) || 0;
  const y = parseFloat(dialog.style.top) || 0;
  const move = (event: globalThis.PointerEvent) => {
    const across = x + Math.max(-left, Math.min(innerWidth - right, event.clientX - clientX));
    const down = y + Math.max(-top, Math.min(innerHeight - bottom, event.clientY - clientY));
    // Moved without a transform, which would take the menus inside of the dialog along.
    dialog.style.inset = `${down}px ${-across}px ${-down}px ${across}px`;
  };
  header.setPointerCapture(pointerId);
  header.addEventListener('pointermove', move);
  header.addEventListener('lostpointercapture', () => header.removeEventListener('pointermove', move), { once: true });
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
