/*
 * Draws a list of records as a foldable group, one GroupRow for each, with a button that adds a
 * row or a tool given in its place. Adding makes the id first, sends it with the command and
 * remembers it, so the row is recognised when it comes back from the store in the new value. Rows
 * may be shown in reverse, while commands go on using their places in the list as it was before.
 */
import { useMemo, useState, type ReactNode } from 'react';
import { getNewGuid } from '../../../model/ids.ts';
import { isRecord, textOrEmpty } from '../../../model/objects.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { addRow } from '../editProperty.ts';
import { LongList } from '../../look/LongList.tsx';
import { getPlaceKey } from '../owner.ts';
import type { SectionProps } from '../paneContext.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { useControlText } from '../useControlText.tsx';
import { useFold } from '../useFold.tsx';
import { GroupRow } from './GroupRow.tsx';
import { SectionHeader } from './SectionHeader.tsx';

interface GroupSectionProps extends SectionProps {
  /** Shown in the heading, in place of the button that adds a row. */
  readonly tool?: ReactNode;
}

/** Rows that have the same properties: indexes, users, relationships. */
export const GroupSection = ({ tool, ...props }: GroupSectionProps) => {
  const { owner, descriptor, value, isDisabled, tooltip } = props;
  const textOfControl = useControlText(owner, descriptor);
  const dispatch = useWindowDispatch();
  // Without a limit of its own a group can grow freely, since no count of rows reaches Infinity.
  const { fieldKeyword = '', isCollapsedForcefully = false, isReversed, limit = Infinity } = descriptor;
  const [isOpen, toggle] = useFold(getPlaceKey(owner, fieldKeyword), !isCollapsedForcefully);
  // The row that was just added waits to be filled in.
  const [newId, setNewId] = useState<string>();

  // Anything that is no record is dropped, and a value that is no list counts as empty. The result
  // stays the same array until the value changes.
  const rows = useMemo(() => (Array.isArray(value) ? value.filter(isRecord) : []), [value]);
  // toReversed makes a copy, so the order of the rows that the indexes refer to stays untouched.
  const shown = useMemo(() => (isReversed ? rows.toReversed() : rows), [rows, isReversed]);
  const add = () => {
    const id = getNewGuid();
    dispatch(addRow({ owner, descriptor, id }));
    setNewId(id);
    // The rows are only rendered while the group is open, so a new one could not take the focus in
    // a closed group.
    toggle(true);
  };

  return (
    <section className="group">
      <SectionHeader descriptor={descriptor} tooltip={tooltip} isOpen={isOpen} onToggle={toggle} count={rows.length}>
        {tool}
        {!tool && (descriptor.changeAction !== '' || descriptor.addAction) ? (
          <ToolButton
            icon="plus"
            text={textOfControl('add')}
            isDisabled={isDisabled || rows.length >= limit}
            onPress={add}
          />
        ) : null}
      </SectionHeader>
      {isOpen && (
        <LongList items={shown} rowHeight={30} getKey={(row, index) => textOrEmpty(row['id']) || String(index)}>
          {(row, shownIndex) => {
            // Turns the shown place back into the real one: of 5 reversed rows, the first shown
            // has index 5 - 1 - 0 = 4.
            const index = isReversed ? rows.length - 1 - shownIndex : shownIndex;
            const id = textOrEmpty(row['id']);
            return (
              <GroupRow
                key={id || index}
                {...props}
                row={row}
                index={index}
                count={rows.length}
                isNew={id !== '' && id === newId}
              />
            );
          }}
        </LongList>
      )}
    </section>
  );
};
