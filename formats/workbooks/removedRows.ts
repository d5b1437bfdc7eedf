import { getTargetText } from '../../config/texts/getText.ts';
import type { Id } from '../../model/ids.ts';
import type { Applying } from './applying.ts';
import { attributeSheets } from './columns.ts';
import { joinPath, splitPath } from './fieldPaths.ts';
import { objectLists } from './objectNames.ts';
import { listOwners } from './owners.ts';
import type { ReadRow, SheetReader } from './readRows.ts';

interface RemovedRows {
  /** Whether the row is of something that the model has removed, or of something inside of that. Names what was typed. */
  readonly has: (reader: SheetReader, row: ReadRow) => boolean;
  /** Registers an object that the workbook makes. What belongs to it comes along. */
  readonly addNew: (id: Id) => void;
}

/** What the model has removed since the workbook was written stays removed, whatever somebody has typed there. */
export const createRemovedRows = ({ target, warnings }: Applying): RemovedRows => {
  const removed = new Set<string>();
  const made = new Set<Id>();
  const keyOf = (reader: SheetReader, { ownerId = '' }: ReadRow, path: string): string =>
    [reader.sheet, ownerId, path].join('\0');

  const findRemovedAround = (reader: SheetReader, row: ReadRow): string | undefined => {
    const { ownerId, ownerName, givenOwnerId, name } = row;
    if (row.existing || !attributeSheets.has(reader.sheet)) return undefined;
    const owners = listOwners(reader.sheet).flatMap((list) => [`${list}/${givenOwnerId}`, `${list}/${ownerName}`]);
    if (!ownerId && owners.some((owner) => removed.has(owner))) return ownerName;
    const around = joinPath(splitPath(name).slice(0, -1));
    return around && removed.has(keyOf(reader, row, around)) ? around : undefined;
  };

  return {
    addNew: (id) => void made.add(id),
    has: (reader, row) => {
      const { existing, isAsWritten, isGone, id = '', ownerId = '', name } = row;
      const isRemoved = isGone || (!existing && isAsWritten && !made.has(ownerId));
      const around = isRemoved ? undefined : findRemovedAround(reader, row);
      const list = objectLists[reader.sheet];
      if (!isRemoved && around === undefined) {
        // Another field may have got the path.
        removed.delete(keyOf(reader, row, name));
        return false;
      }
      for (const key of list ? [`${list}/${id}`, `${list}/${name}`] : [keyOf(reader, row, name)]) removed.add(key);
      const typed = around === undefined ? row.changes.filter((change) => !row.outdated.includes(change)) : [undefined];
      for (const cell of typed) {
        const message = getTargetText(target, 'WORKBOOKS___REMOVED', { name: around ?? name });
        warnings.push({ place: reader.locate(row, cell), message });
      }
      return true;
    },
  };
};
