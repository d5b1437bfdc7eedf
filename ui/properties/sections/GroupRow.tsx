import { useEffect, useRef } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { prepareProperties } from '../../../modelling/pane/settings.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { moveRow, removeRow, type Direction } from '../editProperty.ts';
import { getRowName } from '../itemNames.ts';
import { getPlaceKey, ownerInside, textOf, type Values } from '../owner.ts';
import { MoveButtons } from '../MoveButtons.tsx';
import { usePane, type SectionProps } from '../paneContext.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { useFold } from '../useFold.tsx';
import { EntryHeader } from './EntryHeader.tsx';

interface GroupRowProps extends SectionProps {
  readonly row: Values;
  readonly index: number;
  readonly count: number;
  /** A person has just added it. */
  readonly isNew: boolean;
}

export const GroupRow = ({ owner, descriptor, isDisabled, row, index, count, isNew }: GroupRowProps) => {
  const { selection, context, Properties } = usePane();
  const dispatch = useWindowDispatch();
  const { fieldKeyword = '', structure = [], moveAction, removeAction } = descriptor;
  const rowOwner = ownerInside(owner, fieldKeyword, row);
  const [isOpen, toggle] = useFold(getPlaceKey(rowOwner), isNew);
  const name = getRowName(row, index);
  const { target } = selection;

  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!isNew) return;
    const input = element.current?.querySelector<HTMLElement>('.entry :is(input, select, .tool):enabled');
    input?.focus();
    if (input instanceof HTMLInputElement) input.select();
  }, [isNew]);

  const move = (direction: Direction) => dispatch(moveRow({ owner, descriptor, itemIndex: index, direction }));
  return (
    <div ref={element}>
      <EntryHeader name={name} isOpen={isOpen} onToggle={() => toggle()}>
        {isOpen && !isDisabled && moveAction && count > 1 && <MoveButtons index={index} count={count} onMove={move} />}
        {isOpen && !isDisabled && removeAction && (
          <ToolButton
            icon="trash2"
            text={`${getText(target, 'TOOLTIPS___DELETE')} ${name}`}
            onPress={() => dispatch(removeRow({ owner, descriptor, id: textOf(row['id']) }))}
          />
        )}
      </EntryHeader>
      {isOpen && (
        <div className="entry">
          <Properties owner={rowOwner} descriptors={prepareProperties(selection, structure, row, context)} />
        </div>
      )}
    </div>
  );
};
