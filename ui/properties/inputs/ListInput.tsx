import { useState, type KeyboardEvent } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { Icon } from '../../look/Icon.tsx';
import { usePane, type InputProps } from '../paneContext.tsx';
import { TextInput } from './TextInput.tsx';

/** A list of texts or numbers, such as an enumeration: one input for each, and an empty one for the next. */
export const ListInput = (props: InputProps) => {
  const { value, inputId, isDisabled, problem, onChange } = props;
  const { target } = usePane().selection;
  const entries: readonly unknown[] = Array.isArray(value) ? value : value === undefined || value === '' ? [] : [value];
  const [typed, setTyped] = useState<{ readonly index: number; readonly value: unknown }>();
  const removeText = getText(target, 'TOOLTIPS___DELETE');

  const type = (index: number, entry: unknown) => {
    setTyped(entry === undefined ? undefined : { index, value: entry });
    props.onType(entry === undefined ? undefined : entries.toSpliced(index, 1, entry));
  };
  // An empty entry says nothing, and there is always one to fill in.
  const change = (index: number, entry: unknown) =>
    onChange(entry === '' ? entries.toSpliced(index, 1) : entries.toSpliced(index, 1, entry));

  const rows = isDisabled ? entries : [...entries, ''];
  return (
    <div className="value-list" onKeyDown={goToNext}>
      {rows.map((entry, index) => (
        <span className="values" key={index}>
          <TextInput
            {...props}
            inputId={index === 0 ? inputId : `${inputId}-${index}`}
            value={entry}
            problem={problem?.entries?.[index] || (problem && typed?.index === index) ? problem : undefined}
            onChange={(changed) => change(index, changed)}
            onType={(changed) => type(index, changed)}
          />
          {!isDisabled && index < entries.length && (
            <button
              type="button"
              className="tool"
              title={removeText}
              aria-label={removeText}
              onClick={() => onChange(entries.toSpliced(index, 1))}
            >
              <Icon name="x" />
            </button>
          )}
        </span>
      ))}
    </div>
  );
};

/** Enter ends one entry and begins the next. */
const goToNext = ({ key, target, currentTarget }: KeyboardEvent<HTMLElement>) => {
  if (key !== 'Enter') return;
  const index = [...currentTarget.querySelectorAll('input')].indexOf(target as HTMLInputElement);
  requestAnimationFrame(() => currentTarget.querySelectorAll('input')[index + 1]?.focus());
};
