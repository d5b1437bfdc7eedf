import { useId, useState } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState, useWording } from '../../frame/hooks.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { getFindings } from '../shownRows.ts';
import { multipleReplaceItemValues, replaceItemValue } from './replace.ts';

/** What the matches become. */
export const ReplaceBand = () => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  const isFound = useWindowState((state) => (getFindings(state)?.exactMatchedItems.length ?? 0) > 0);
  const [text, setText] = useState('');
  const earlier = useWindowState(({ navigationPane }) => navigationPane.replacements);
  const listId = useId();
  const placeholder = getText(wording, 'FIND_AND_REPLACE___REPLACE_IN_MODEL');

  return (
    <div className="band">
      <input
        className="input"
        value={text}
        list={listId}
        placeholder={placeholder}
        aria-label={placeholder}
        spellCheck={false}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={({ key }) => key === 'Enter' && dispatch(replaceItemValue(text))}
      />
      <datalist id={listId}>
        {earlier.map((each) => (
          <option key={each} value={each} />
        ))}
      </datalist>
      <ToolButton
        icon="replace"
        text={getText(wording, 'FIND_AND_REPLACE___REPLACE_TOOLTIP')}
        isDisabled={!isFound}
        onPress={() => dispatch(replaceItemValue(text))}
      />
      <ToolButton
        icon="replaceAll"
        text={getText(wording, 'FIND_AND_REPLACE___REPLACE_ALL_TOOLTIP')}
        isDisabled={!isFound}
        onPress={() => dispatch(multipleReplaceItemValues(text))}
      />
    </div>
  );
};
