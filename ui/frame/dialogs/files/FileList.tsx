/*
 * Turns file descriptions into the rows of an EntryList and translates its indexes back into
 * files. Rows are converted one at a time, when the list asks for them, so a large folder costs
 * little.
 */
import type { FileDescription } from '../../../../common/channels/files.ts';
import { getTargetText, type TextKey } from '../../../../config/texts/getText.ts';
import { formatMoment } from '../../../look/formatMoment.ts';
import { useWording } from '../../hooks.tsx';
import { EntryList, type EntryPress, type ListedEntry } from './EntryList.tsx';
import type { Folder } from './folderRequests.ts';

interface FileListProps {
  /**
   * Also serves as the list's place, compared by identity: a new folder object makes the list
   * scroll again, even if the path is the same.
   */
  readonly folder: Folder | undefined;
  readonly shown: readonly FileDescription[];
  readonly active: number;
  readonly chosen: readonly string[];
  /**
   * Gives way to the folder's own problem, if it has one.
   */
  readonly emptyText: TextKey;
  readonly onPress: (press: EntryPress) => void;
  readonly onOpen: (entry: FileDescription) => void;
}

export const FileList = ({ folder, shown, active, chosen, emptyText, onPress, onOpen }: FileListProps) => {
  const wording = useWording();
  return (
    <EntryList
      label={folder?.path}
      count={shown.length}
      getEntry={(index) => toEntry(shown[index] as FileDescription)}
      active={active}
      chosen={chosen}
      place={folder}
      placeholder={folder && <p className="placeholder">{folder.problem ?? getTargetText(wording, emptyText)}</p>}
      onPress={onPress}
      onOpen={(index) => onOpen(shown[index] as FileDescription)}
    />
  );
};

/**
 * The path is the key, so the chosen strings must be paths to match a row. A link "a" to "b" reads
 * "a → b", and a changedAt of 0 leaves the detail empty.
 */
const toEntry = ({ path, name, linksTo, isFolder, changedAt }: FileDescription): ListedEntry => ({
  key: path,
  name: linksTo === undefined ? name : `${name} → ${linksTo}`,
  icon: isFolder ? 'folder' : 'file',
  detail: changedAt > 0 ? formatMoment(changedAt) : '',
});
