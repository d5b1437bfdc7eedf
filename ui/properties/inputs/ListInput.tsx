import { useState, type KeyboardEvent } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { move } from '../../../model/lists.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { TextInput } from './TextInput.tsx';

/** A list of texts or numbers, such as an enumeration: one input for each, and an empty one for the next. */
export const ListInput = (props: InputProps) => {
  const { descriptor, value, inputId, isDisabled, problem, onChange } = props;
  const { target } = usePane().selection;
  const entries: readonly unknown[] = Array.isArray(value) ? value : value === undefined || value === '' ? [] : [value];
  const [typedIndex, setTypedIndex] = useState<number>();
  const hasOrder = !isDisabled && Boolean(descriptor.moveAction) && entries.length > 1;

  const type = (index: number, entry: unknown) => {
    setTypedIndex(entry === undefined ? undefined : index);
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
            problem={problem?.entries?.[index] || typedIndex === index ? problem : undefined}
            onChange={(changed) => change(index, changed)}
            onType={(changed) => type(index, changed)}
          />
          {hasOrder && (
            <ToolButton
              icon="chevronUp"
              text={getText(target, 'PROPERTIES_PANE___MOVE_UP_TOOLTIP')}
              isDisabled={index === 0 || index === entries.length}
              onPress={() => onChange(move(entries, index, index - 1))}
            />
          )}
          {!isDisabled && entries.length > 0 && (
            <ToolButton
              icon="x"
              text={getText(target, 'TOOLTIPS___DELETE')}
              isDisabled={index === entries.length}
              onPress={() => onChange(entries.toSpliced(index, 1))}
            />
          )}
        </span>
      ))}
    </div>
  );
};

/** Enter ends one entry and begins the next. */
const goToNext = ({ key, target, currentTarget }: KeyboardEvent<HTMLElement>) => {
  if (key !== 'Enter' || !(target instanceof HTMLInputElement)) return;
  const index = [...currentTarget.querySelectorAll('input')].indexOf(target);
  requestAnimationFrame(() => currentTarget.querySelectorAll('input')[index + 1]?.focus());
};
