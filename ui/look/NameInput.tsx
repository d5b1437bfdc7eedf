import { useLayoutEffect, useRef, type CSSProperties, type FocusEvent, type KeyboardEvent } from 'react';

interface NameInputProps {
  readonly name: string;
  /** With these, a name is chosen and not typed. */
  readonly choices: readonly string[] | undefined;
  readonly label: string;
  readonly className: string;
  readonly style?: CSSProperties;
  /** Called once, without a name when the person took it back or left nothing: names don't vanish by accident. */
  readonly onFinish: (name: string | undefined) => void;
  /** After Enter or Escape, as against a press elsewhere. */
  readonly onLeave?: () => void;
}

type Control = HTMLInputElement | HTMLSelectElement;

/** Stands in the place of a name while a person gives another one. */
export const NameInput = ({ name, choices, label, onFinish, onLeave, ...look }: NameInputProps) => {
  const control = useRef<HTMLInputElement & HTMLSelectElement>(null);
  useLayoutEffect(() => {
    const current: Control | null = control.current;
    current?.focus({ preventScroll: true });
    if (current instanceof HTMLInputElement) current.select();
    // Pressing a canvas doesn't take the focus from an input by itself.
    const leave = ({ target }: PointerEvent): void => {
      if (!(target instanceof Node && current?.contains(target))) current?.blur();
    };
    document.addEventListener('pointerdown', leave, { capture: true });

    return () => document.removeEventListener('pointerdown', leave, { capture: true });
  }, []);

  const shared = {
    ...look,
    ref: control,
    'aria-label': label,
    defaultValue: name,
    onKeyDown: (event: KeyboardEvent<Control>): void => {
      event.stopPropagation();
      if (event.key === 'Escape') event.currentTarget.value = name;
      if (event.key !== 'Escape' && event.key !== 'Enter') return;
      event.currentTarget.blur();
      onLeave?.();
    },
    onBlur: ({ currentTarget: { value } }: FocusEvent<Control>): void =>
      onFinish(value.trim() === '' || value === name ? undefined : value),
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
