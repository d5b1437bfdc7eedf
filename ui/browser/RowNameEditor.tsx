import { useLayoutEffect, useRef, type KeyboardEvent } from 'react';
import { getText } from '../../config/texts/getText.ts';
import { useWording } from '../frame/hooks.tsx';

interface RowNameEditorProps {
  readonly name: string;
  /** Called once, without a name when it stays as it was. */
  readonly onFinish: (name: string | undefined) => void;
}

/** Stands in the place of a row's name while a person types another one. */
export const RowNameEditor = ({ name, onFinish }: RowNameEditorProps) => {
  const input = useRef<HTMLInputElement>(null);
  const wording = useWording();
  useLayoutEffect(() => {
    input.current?.focus({ preventScroll: true });
    input.current?.select();
  }, []);

  const pressKey = (event: KeyboardEvent<HTMLInputElement>): void => {
    event.stopPropagation();
    if (event.key === 'Escape') event.currentTarget.value = name;
    if (event.key === 'Escape' || event.key === 'Enter') event.currentTarget.blur();
  };
  return (
    <input
      ref={input}
      className="row-name-input"
      aria-label={getText(wording, 'PROPERTIES_PANE___NAME')}
      spellCheck={false}
      defaultValue={name}
      onKeyDown={pressKey}
      onBlur={({ currentTarget: { value } }) => onFinish(value.trim() === '' || value === name ? undefined : value)}
    />
  );
};
