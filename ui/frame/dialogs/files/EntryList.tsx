import { useVirtualizer } from '@tanstack/react-virtual';
import { useEffect, useEffectEvent, useRef, type MouseEvent, type ReactNode } from 'react';
import { Icon, type IconName } from '../../../look/Icon.tsx';
import type { Choosing } from './folderEntries.ts';

export interface ListedEntry {
  readonly key: string;
  readonly name: string;
  readonly icon: IconName;
  /** A text at the right, less conspicuous than the name. */
  readonly detail?: string | undefined;
  /** The entry is only shown, and can't be chosen. */
  readonly isDisabled?: boolean;
}

export interface EntryPress {
  readonly index: number;
  readonly how: Choosing['how'];
}

interface EntryListProps {
  readonly label: string | undefined;
  readonly count: number;
  /** Called only for entries in sight. */
  readonly getEntry: (index: number) => ListedEntry;
  readonly active: number;
  readonly chosen?: readonly string[];
  /** What the list is of. When this changes, the list is scrolled to its beginning. */
  readonly place: unknown;
  /** Shown when there are no entries. */
  readonly placeholder: ReactNode;
  readonly onPress: (press: EntryPress) => void;
  readonly onOpen: (index: number) => void;
  /** Below the last entry. */
  readonly children?: ReactNode;
}

const rowHeight = 24;

/** What a folder holds. The line above it keeps the focus: it names the active entry, and has the keys. */
export const EntryList = (props: EntryListProps) => {
  const { label, count, getEntry, active, chosen = [], place, placeholder, onPress, onOpen, children } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const { getVirtualItems, getTotalSize, scrollToIndex, scrollToOffset } = useVirtualizer({
    count,
    getScrollElement: () => scroller.current,
    estimateSize: () => rowHeight,
  });
  const scrollToActive = useEffectEvent((index: number) => (index < 0 ? scrollToOffset(0) : scrollToIndex(index)));
  useEffect(() => scrollToActive(active), [active, place]);

  const press = (event: MouseEvent, index: number) => {
    event.preventDefault();
    onPress({ index, how: event.shiftKey ? 'range' : event.ctrlKey || event.metaKey ? 'toggle' : 'only' });
  };

  return (
    <div
      ref={scroller}
      className="scroll file-list"
      id="file-list"
      {...(count > 0 ? { role: 'listbox', 'aria-multiselectable': true, 'aria-label': label } : { role: 'status' })}
    >
      {count === 0 && placeholder}
      <div style={{ position: 'relative', height: getTotalSize() }}>
        {getVirtualItems().map(({ index, start }) => {
          const { key, name, icon, detail, isDisabled } = getEntry(index);
          return (
            <div
              key={key}
              id={`file-${index}`}
              className="list-row file-row"
              role="option"
              title={name}
              aria-selected={index === active || chosen.includes(key)}
              aria-disabled={isDisabled}
              style={{ top: start }}
              onMouseDown={(event) => press(event, index)}
              onDoubleClick={() => onOpen(index)}
            >
              <Icon name={icon} />
              <span className="name">{name}</span>
              <span className="secondary push">{detail}</span>
            </div>
          );
        })}
      </div>
      {children}
    </div>
  );
};
