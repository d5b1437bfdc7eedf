import { useLayoutEffect, useRef, type CSSProperties, type FocusEvent, type KeyboardEvent } from 'react';

interface NameInputProps {
  readonly name: string;
  /** With these, a name is chosen and not typed. */
  readonly choices: readonly string[] | undefined;
  readonly label: string;
  readonly className: string;
  readonly style?: CSSProperties;
  /** Called once, without a name when the person left it as it was. */
  readonly onFinish: (name: string | undefined) => void;
  /** After a key, as against a press elsewhere: nothing else has the focus yet. */
  readonly onLeave?: () => void;
}

type Control = HTMLInputElement | HTMLSelectElement;

/** Stands in the place of a name while a person gives another one. */
export const NameInput = ({ name, choices, label, onFinish, onLeave, ...look }: NameInputProps) => {
  const control = useRef<HTMLInputElement & HTMLSelectElement>(null);
  const isLeft = useRef(false);
  const isPressedElsewhere = useRef(false);
  useLayoutEffect(() => {
    const current: Control | null = control.current;
    current?.focus({ preventScroll: true });
    if (current instanceof HTMLInputElement) current.select();
    // Pressing a canvas doesn't take the focus from an input by itself.
    const leave = ({ target }: PointerEvent): void => {
      isPressedElsewhere.current = !(target instanceof Node && current?.contains(target));
      if (isPressedElsewhere.current) current?.blur();
    };
    document.addEventListener('pointerdown', leave, { capture: true });

    return () => document.removeEventListener('pointerdown', leave, { capture: true });
  }, []);

  const shared = {
    ...look,
    ref: control,
    dir: 'auto',
    'data-is-naming': true,
    'aria-label': label,
    defaultValue: name,
    onKeyDown: (event: KeyboardEvent<Control>): void => {
      if (event.key !== 'Escape' && event.key !== 'Enter') return;
      event.stopPropagation();
      if (event.key === 'Escape') event.currentTarget.value = name;
      event.currentTarget.blur();
    },
    onBlur: ({ currentTarget, relatedTarget }: FocusEvent<Control>): void => {
      const { value } = currentTarget;
      // Another window has the focus, and the person may come back to finish the name.
      if (isLeft.current || document.activeElement === currentTarget) return;
      isLeft.current = true;
      onFinish(value === name ? undefined : value);
      if (!isPressedElsewhere.current && !relatedTarget && document.hasFocus()) onLeave?.();
    },
  };
  if (!choices) return <input {...shared} spellCheck={false} />;

  return (
    <select {...shared}>
      {(choices.includes(name) ? choices : [name, ...choices]).map((choice) => (
        <option key={choice}>{choice}</option>
      ))}
    </select>
  );
};
