/*
 * Edits a list as one text input per entry. Each change builds a new array from the entries and
 * hands the whole list to the caller's onChange, while typing reports the list as it would become
 * through onType. Enter and paste are handled on the surrounding element, which finds the entry's
 * index by counting inputs, so a row must hold exactly one input.
 */
import { useState, type ClipboardEvent, type KeyboardEvent } from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import { move } from '../../../model/lists.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { fromText } from '../typedValues.ts';
import { TextInput } from './TextInput.tsx';

/** A list of texts or numbers, such as an enumeration: one input for each, and an empty one for the next. */
export const ListInput = (props: InputProps) => {
  const { owner, descriptor, value, inputId, isDisabled, problem } = props;
  const { target } = usePane().selection;
  // An array is taken as it is, undefined or an empty text means no entries, and another single
  // value becomes a list of one: 5 is shown as [5].
  const entries: readonly unknown[] = Array.isArray(value) ? value : value === undefined || value === '' ? [] : [value];
  // The row being typed in. It shows the problem even if the problem does not name that entry,
  // while other rows show it only if they are named.
  const [typedIndex, setTypedIndex] = useState<number>();
  const hasOrder = !isDisabled && Boolean(descriptor.moveAction) && entries.length > 1;

  // The Set keeps the first of equal entries: a, b, a becomes a, b.
  const onChange = (changed: readonly unknown[]) =>
    props.onChange(descriptor.uniqueItems ? [...new Set(changed)] : changed);
  const type = (index: number, entry: unknown) => {
    setTypedIndex(entry === undefined ? undefined : index);
    props.onType(entry === undefined ? undefined : entries.toSpliced(index, 1, entry));
  };
  // An empty entry says nothing, and there is always one to fill in.
  const change = (index: number, entry: unknown) =>
    onChange(entry === '' ? entries.toSpliced(index, 1) : entries.toSpliced(index, 1, entry));
  // Makes an entry of each line, for example of a spreadsheet's column. An input would join the lines.
  const paste = (event: ClipboardEvent<HTMLElement>) => {
    // Blank lines are dropped, so a line break at the end of the copied text makes no entry.
    const lines = event.clipboardData
      .getData('text')
      .split(/\r?\n/)
      .filter((line) => line.trim() !== '');
    const { target: input, currentTarget } = event;
    // A single line is left to the browser, which inserts it at the caret as usual.
    if (isDisabled || lines.length < 2 || !(input instanceof HTMLInputElement)) return;

    event.preventDefault();
    const index = listInputs(currentTarget).indexOf(input);
    // True if the whole text is selected, or if a text input is empty. With entries a, b, c,
    // pasting x and y over a fully selected b gives a, x, y, c; with the caret inside b it gives
    // a, b, x, y, c.
    const isReplaced = input.selectionStart === 0 && input.selectionEnd === input.value.length;
    const pasted = lines.map((line) => fromText(line, descriptor, owner.values));
    onChange(entries.toSpliced(isReplaced ? index : index + 1, isReplaced ? 1 : 0, ...pasted));
  };

  // The empty row has the index entries.length, so replacing the entry there appends one, and
  // clearing it removes nothing.
  const rows = isDisabled ? entries : [...entries, ''];
  return (
    <div className="value-list" onKeyDown={goToNext} onPaste={paste}>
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
              text={getTargetText(target, 'PROPERTIES_PANE___MOVE_UP_TOOLTIP')}
              isDisabled={index === 0 || index === entries.length}
              onPress={() => onChange(move(entries, index, index - 1))}
            />
          )}
          {!isDisabled && entries.length > 0 && (
            <ToolButton
              icon="x"
              text={getTargetText(target, 'TOOLTIPS___DELETE')}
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
  const index = listInputs(currentTarget).indexOf(target);
  // Waits a frame and then looks up the inputs again, so that a row added in the meantime can take
  // the focus.
  requestAnimationFrame(() => listInputs(currentTarget)[index + 1]?.focus());
};

const listInputs = (list: HTMLElement): readonly HTMLInputElement[] => [...list.querySelectorAll('input')];
