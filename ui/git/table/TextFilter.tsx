import { useEffect, useEffectEvent, useState } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { Icon } from '../../look/Icon.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';

interface TextFilterProps {
  readonly label: string;
  readonly value: string;
  readonly onChange: (value: string) => void;
}

/** How long to wait after the last key before searching, in milliseconds. */
const pause = 275;

/** Narrows a table while one types. */
export const TextFilter = ({ label, value, onChange }: TextFilterProps) => {
  const [typed, setTyped] = useState(value);
  const change = useEffectEvent(onChange);
  // The filter was changed elsewhere, as by a reset.
  useEffect(() => setTyped(value), [value]);
  useEffect(() => {
    if (typed === value) return;
    const timer = setTimeout(() => change(typed), pause);
    return () => clearTimeout(timer);
  }, [typed, value]);

  return (
    <label className="input git-text-filter">
      <Icon name="search" />
      <input
        aria-label={label}
        placeholder={label}
        spellCheck={false}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
      />
      {typed && <ToolButton icon="x" text={getText('MODAL_WINDOW___CLEAR')} onPress={() => setTyped('')} />}
    </label>
  );
};
