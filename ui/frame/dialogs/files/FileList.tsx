import { useVirtualizer } from '@tanstack/react-virtual';
import { useEffect, useEffectEvent, useRef, type MouseEvent } from 'react';
import type { FileDescription } from '../../../../common/channels/files.ts';
import { getText } from '../../../../config/texts/getText.ts';
import { formatMoment } from '../../../look/formatMoment.ts';
import { Icon } from '../../../look/Icon.tsx';
import { useWording } from '../../hooks.tsx';
import type { Choosing } from './folderEntries.ts';
import type { Folder } from './folderRequests.ts';

export interface EntryPress {
  readonly index: number;
  readonly how: Choosing['how'];
}

interface FileListProps {
  readonly folder: Folder | undefined;
  readonly shown: readonly FileDescription[];
  readonly active: number;
  readonly chosen: readonly string[];
  readonly onPress: (press: EntryPress) => void;
  readonly onOpen: (entry: FileDescription) => void;
}

const rowHeight = 24;

export const FileList = ({ folder, shown, active, chosen, onPress, onOpen }: FileListProps) => {
  const wording = useWording();
  const scroller = useRef<HTMLDivElement>(null);
  const { getVirtualItems, getTotalSize, scrollToIndex, scrollToOffset } = useVirtualizer({
    count: shown.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => rowHeight,
  });
  const follow = useEffectEvent((index: number) => (index < 0 ? scrollToOffset(0) : scrollToIndex(index)));
  useEffect(() => follow(active), [active, folder]);

  const press = (event: MouseEvent, index: number) => {
    // The line above keeps the focus: from there the keyboard goes on.
    event.preventDefault();
    onPress({ index, how: event.shiftKey ? 'range' : event.ctrlKey || event.metaKey ? 'toggle' : 'only' });
  };

  return (
    <div
      ref={scroller}
      className="scroll file-list"
      id="file-list"
      {...(shown.length > 0
        ? { role: 'listbox', 'aria-multiselectable': true, 'aria-label': folder?.path }
        : { role: 'status' })}
    >
      {folder && shown.length === 0 && (
        <p className="placeholder">
          {folder.problem ??
            getText(wording, folder.entries.length > 0 ? 'FILE_DIALOG___NOTHING_FITS' : 'FILE_DIALOG___EMPTY_FOLDER')}
        </p>
      )}
      <div style={{ position: 'relative', height: getTotalSize() }}>
        {getVirtualItems().map(({ index, start }) => {
          const entry = shown[index] as FileDescription;
          return (
            <div
              key={entry.path}
              id={`file-${index}`}
              className="list-row file-row"
              role="option"
              title={entry.name}
              aria-selected={index === active || chosen.includes(entry.path)}
              style={{ top: start }}
              onMouseDown={(event) => press(event, index)}
              onDoubleClick={() => onOpen(entry)}
            >
              <Icon name={entry.isFolder ? 'folder' : 'file'} />
              <span className="name">{entry.name}</span>
              <span className="secondary push">{formatMoment(entry.changedAt)}</span>
            </div>
          );
        })}
      </div>
    </div>
  );
};
