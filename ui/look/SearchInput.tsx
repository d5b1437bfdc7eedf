import type { KeyboardEvent } from 'react';
import { Icon } from './Icon.tsx';

interface SearchInputProps {
  readonly label: string;
  readonly value: string;
  readonly className?: string;
  readonly onChange: (value: string) => void;
  readonly onKeyDown?: (event: KeyboardEvent<HTMLElement>) => void;
}

/**
 * Narrows what a dialog lists. It has the focus when the dialog opens; Escape shows the whole list before it leaves.
 */
export const SearchInput = ({ label, value, className = '', onChange, onKeyDown }: SearchInputProps) => (
  <label className={`input ${className}`}>
    <Icon name="search" />
    <input
      data-autofocus
      placeholder={label}
      aria-label={label}
      value={value}
      onChange={({ target }) => onChange(target.value)}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || value === '') return onKeyDown?.(event);
        event.preventDefault();
        onChange('');
      }}
    />
  </label>
);
