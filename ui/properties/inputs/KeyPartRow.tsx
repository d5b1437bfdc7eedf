/*
 * Draws one part of a key as a row: its name, a select for each property that the descriptor
 * defines for a part, and buttons to move or delete it. The row holds no state of its own. Its
 * edits are dispatched as actions that the list builds from the part's index, and the row then
 * shows what comes back through its props.
 */
import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import { textOrEmpty } from '../../../model/objects.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { getPartProperties, type KeyList } from '../keyLists.ts';
import { isLostPart } from '../../../modelling/keys/lostParts.ts';
import { isTyped, type KeyPart } from '../../../modelling/pane/keyParts.ts';
import { deletableRow } from '../listRow.tsx';
import { MoveButtons } from '../MoveButtons.tsx';
import { usePane } from '../paneContext.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { TypedPartInput } from './TypedPartInput.tsx';

interface KeyPartRowProps {
  readonly list: KeyList;
  readonly part: KeyPart;
  /**
   * Position in list.parts. The move, change and remove actions find the part by it alone, so it
   * has to match the list that is passed along.
   */
  readonly index: number;
  readonly name: string;
  /** The field that it is joined with. */
  readonly partner?: string | undefined;
  readonly descriptor: PropertyDescriptor;
  readonly hasOrder: boolean;
  readonly isDisabled: boolean;
}

/**
 * A typed part that is not lost gets a text input, where committing an empty text removes the part
 * instead of leaving it without a name. Other parts show their name as plain text.
 */
export const KeyPartRow = ({ list, part, index, name, partner, descriptor, hasOrder, isDisabled }: KeyPartRowProps) => {
  const { target } = usePane().selection;
  const dispatch = useWindowDispatch();
  return (
    <div className="key-row" {...deletableRow(isDisabled ? undefined : () => dispatch(list.remove(index)))}>
      {hasOrder && (
        <MoveButtons
          index={index}
          count={list.parts.length}
          isDisabled={isDisabled}
          onMove={(direction) => dispatch(list.move(index, direction))}
        />
      )}
      {isTyped(part) && !isLostPart(part.values) ? (
        <TypedPartInput
          place={`${textOrEmpty(part.values['id'])}/name`}
          stored={name}
          isDisabled={isDisabled}
          onCommit={(typed) => dispatch(typed ? list.change(index, { name: typed }) : list.remove(index))}
        />
      ) : (
        <span className="input" title={partner ? `${name} = ${partner}` : name}>
          <span className="name">{name}</span>
          {partner && <span className="secondary partner">{`= ${partner}`}</span>}
        </span>
      )}
      {getPartProperties(descriptor).map(({ keyword, options }) => {
        // A stored value that the options lack is added as a further one, so that the select can
        // show it. Options a and b with the value c give three entries, while the value a still
        // gives two, since the Set drops the repeat.
        const value = textOrEmpty(part.values[keyword]);
        return (
          <select
            key={keyword}
            className="input"
            aria-label={`${name}: ${keyword}`}
            disabled={isDisabled}
            value={value}
            onChange={(event) => dispatch(list.change(index, { [keyword]: event.target.value }))}
          >
            {[...new Set([...options, value])].map((option) => (
              <option key={option}>{option}</option>
            ))}
          </select>
        );
      })}
      <ToolButton
        icon="x"
        text={`${getTargetText(target, 'TOOLTIPS___DELETE')} ${name}`}
        isDisabled={isDisabled}
        onPress={() => dispatch(list.remove(index))}
      />
    </div>
  );
};
