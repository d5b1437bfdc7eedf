import { useId, useState, type KeyboardEvent, type RefObject } from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import { endTypedHistory } from '../../frame/commands/typedHistory.tsx';
import { useWindowDispatch, useWindowState, useWording } from '../../frame/hooks.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { getFindings } from '../shownRows.ts';
import { multipleReplaceItemValues, replaceItemValue } from './replace.ts';

interface Props {
  readonly input: RefObject<HTMLInputElement | null>;
  /** Finds what was typed last. Answers false when that was stopped. */
  readonly onFind: () => Promise<boolean>;
  readonly onLeave: () => void;
}

/** The text that takes the place of the matches. Escape leaves the search, as in the input beside it. */
export const ReplaceBand = ({ input, onFind, onLeave }: Props) => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const isOfTypes = useWindowState(({ navigationPane }) => navigationPane.search.category === 'dataTypes');
  const isFound = useWindowState((state) => (getFindings(state)?.exactMatchedItems.length ?? 0) > 0);
  const [text, setText] = useState('');
  const earlier = useWindowState(({ navigationPane }) => navigationPane.replacements);
  const listId = useId();
  const placeholder = getTargetText(wording, 'FIND_AND_REPLACE___REPLACE_IN_MODEL');

  const replace = async (all = false): Promise<void> => {
    // Until then, a large tree has the matches of what was searched before.
    if (!(await onFind())) return;
    dispatch(all ? multipleReplaceItemValues(text) : replaceItemValue(text));
    endTypedHistory();
    // With nothing left to replace, the buttons are disabled, and one that had the focus would lose it.
    input.current?.focus();
  };
  const pressKey = (event: KeyboardEvent) => {
    const { key } = event;
    if (key === 'Enter' && !isOfTypes) void replace();
    else if (key === 'Escape') onLeave();
    else return;
    event.preventDefault();
  };

  return (
    <div className="band">
      <input
        ref={input}
        className="input"
        dir="auto"
        value={text}
        list={listId}
        placeholder={placeholder}
        aria-label={placeholder}
        spellCheck={false}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={pressKey}
      />
      <datalist id={listId}>
        {earlier.map((each) => (
          <option key={each} value={each} />
        ))}
      </datalist>
      <ToolButton
        icon="replace"
        text={getTargetText(wording, isOfTypes ? 'FIND_AND_REPLACE___NOT_TYPES' : 'FIND_AND_REPLACE___REPLACE_TOOLTIP')}
        isDisabled={!isFound || isOfTypes}
        onPress={() => void replace()}
      />
      <ToolButton
        icon="replaceAll"
        text={getTargetText(
          wording,
          isOfTypes ? 'FIND_AND_REPLACE___NOT_TYPES' : 'FIND_AND_REPLACE___REPLACE_ALL_TOOLTIP',
        )}
        isDisabled={!isFound || isOfTypes}
        onPress={() => void replace(true)}
      />
    </div>
  );
};
