/*
 * Draws one row of a group as an entry that can be folded, moved and deleted, with its properties
 * inside. A row that was just added opens, takes the focus and holds back validation until the
 * person presses or focuses something outside it. That state reaches the inputs through a
 * PaneContext that is replaced for this row only. While a row is closed, its heading has to show
 * by itself what the row is and whether something in it is wrong.
 */
import { useEffect, useRef, useState, type RefObject } from 'react';
import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import type { AnyItem } from '../../../model/field.ts';
import { textOrEmpty } from '../../../model/objects.ts';
import { isRowWrong } from '../../../modelling/checks/markItem.ts';
import type { Selection } from '../../../modelling/pane/itemOptions.ts';
import { getPropertySource } from '../../../modelling/pane/propertySources.ts';
import { prepareProperties } from '../../../modelling/pane/settings.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { moveRow, removeRow, type Direction } from '../editProperty.ts';
import { FaultMark } from '../FaultMark.tsx';
import { getRowName } from '../itemNames.ts';
import { getPlaceKey, ownerInside, type Values } from '../owner.ts';
import { MoveButtons } from '../MoveButtons.tsx';
import { PaneContext, usePane, type SectionProps } from '../paneContext.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { useFold } from '../useFold.tsx';
import { validationHeld } from '../../validation/holdValidation.ts';
import { EntryHeader } from './EntryHeader.tsx';

interface GroupRowProps extends SectionProps {
  readonly row: Values;
  readonly index: number;
  /**
   * Counts the rows of the whole group; with a single one the move buttons are left out.
   */
  readonly count: number;
  /** Whether a person has just added the row. */
  readonly isNew: boolean;
}

export const GroupRow = ({ owner, descriptor, isDisabled, row, index, count, isNew }: GroupRowProps) => {
  const pane = usePane();
  const { selection, context, Properties } = pane;
  const dispatch = useWindowDispatch();
  const { fieldKeyword = '', structure = [], moveAction, removeAction } = descriptor;
  const rowOwner = ownerInside(owner, fieldKeyword, row);
  const [isOpen, toggle] = useFold(getPlaceKey(rowOwner), isNew);
  // The chosen names are spread last, so they replace the ids in this copy. The row itself keeps
  // its ids.
  const name = getRowName({ ...row, ...getChosenNames(selection, structure, row) }, index, structure);
  const { target } = selection;
  // The item is the owner that holds the row, not the row, which is handed to the check
  // separately.
  const check = { target, item: owner.values as AnyItem, category: owner.selected.category, context };
  // The cheap tests come first, so the row is checked only while it is closed and can be edited.
  const hidesFault = !isOpen && !isDisabled && isRowWrong(check, { values: row, descriptors: structure });

  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!isNew) return;
    // Starts at the entry directly below this element, which passes over the buttons in the
    // heading. If nothing enabled is found, the focus stays where it is.
    const input = element.current?.querySelector<HTMLElement>(':scope > .entry :is(input, select, .tool):enabled');
    input?.focus();
    if (input instanceof HTMLInputElement) input.select();
  }, [isNew]);

  const isBegun = useBegun(isNew, element);

  // Undefined takes away both the button and the deletion offered by the heading, so the two can't
  // disagree.
  const remove =
    removeAction && !isDisabled
      ? () => dispatch(removeRow({ owner, descriptor, id: textOrEmpty(row['id']) }))
      : undefined;
  // Here the index is the place in the group's list before any reversal for display, as
  // GroupSection works it out.
  const move = (direction: Direction) => dispatch(moveRow({ owner, descriptor, itemIndex: index, direction }));
  return (
    <div ref={element}>
      <EntryHeader name={name} isOpen={isOpen} onToggle={() => toggle()} onDelete={remove}>
        {hidesFault && <FaultMark />}
        {isOpen && !isDisabled && moveAction && count > 1 && <MoveButtons index={index} count={count} onMove={move} />}
        {remove && (
          <ToolButton icon="trash2" text={`${getTargetText(target, 'TOOLTIPS___DELETE')} ${name}`} onPress={remove} />
        )}
      </EntryHeader>
      {isOpen && (
        <div className="entry">
          <PaneContext value={isBegun ? { ...pane, isBegun } : pane}>
            <Properties owner={rowOwner} descriptors={prepareProperties(selection, structure, row, context)} />
          </PaneContext>
        </div>
      )}
    </div>
  );
};

/**
 * Whether the person is still filling in what they have just added. Until they turn to something else, it isn't
 * checked.
 */
const useBegun = (isNew: boolean, row: RefObject<HTMLElement | null>): boolean => {
  const dispatch = useWindowDispatch();
  // Is never set back: a person who returns to the row later has it checked like the others.
  const [isLeft, setLeft] = useState(false);
  const isBegun = isNew && !isLeft;
  useEffect(() => {
    if (!isBegun) return undefined;
    // A dialog that chooses a field for the row belongs to it.
    const rememberLeaving = ({ target }: Event): void => {
      if (target instanceof Element && !row.current?.contains(target) && !target.closest('dialog')) setLeft(true);
    };
    // Not everything that is pressed takes the focus.
    addEventListener('pointerdown', rememberLeaving);
    // Unlike focus, focusin bubbles, so one listener on the window hears of it wherever it
    // happens.
    addEventListener('focusin', rememberLeaving);
    dispatch(validationHeld(true));
    // Runs when the row is left and also when it is unmounted, for instance because it was
    // deleted. Without it, validation would stay held after the row had gone.
    return () => {
      removeEventListener('pointerdown', rememberLeaving);
      removeEventListener('focusin', rememberLeaving);
      dispatch(validationHeld(false));
    };
  }, [isBegun, row, dispatch]);
  return isBegun;
};

/** Some properties keep the id of what was chosen, such as the source of a field. People know it by its name. */
const getChosenNames = ({ model, path }: Selection, structure: readonly PropertyDescriptor[], row: Values): Values =>
  Object.fromEntries(
    structure.flatMap(({ fieldKeyword = '', propertySource }) => {
      // With the names { a1: 'customers' }, a row that keeps 'a1' gets 'customers' under the same
      // keyword. Properties without such names are left out, so their own values stand.
      const names = propertySource && getPropertySource(model, path, { ...propertySource, item: row });
      return names ? [[fieldKeyword, names[textOrEmpty(row[fieldKeyword])]]] : [];
    }),
  );
