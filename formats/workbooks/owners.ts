import { getTargetText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { findInLists, indexById } from '../../model/indexById.ts';
import { textOrEmpty } from '../../model/objects.ts';
import { getShownItem } from '../../modelling/edits/shownItems.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { findObject, type Applying } from './applying.ts';
import type { ReferredList } from './objectNames.ts';
import { markName } from './rowMarks.ts';
import type { ReadRow, SheetReader } from './readRows.ts';
import { toText } from './sheet.ts';
import type { ModelSheet } from './sheetNames.ts';

interface OwnerFinder {
  /** The object that a row belongs to, by its cells. */
  readonly find: (sheet: ModelSheet, id: string, name: string) => Id | undefined;
  /** Registers the new name of an object, which later sheets may use. */
  readonly addName: (id: Id, name: string) => void;
  /** The name of the container of a row's object, maybe a new one. */
  readonly nameContainer: (row: ReadRow) => string;
  /** Warns if a new name has no effect, because it identifies no object and the id of the old one is still there. */
  readonly warnIfIgnored: (reader: SheetReader, row: ReadRow) => void;
}

export const createOwnerFinder = (applying: Applying): OwnerFinder => {
  const { target, before, warnings, writtenRows } = applying;
  const rowNames = new Map<Id, string>();

  const getNameBefore = (lists: readonly ReferredList[], id: Id): string | undefined => {
    const owner = findInLists<TreeItem>(
      lists.map((list) => before[list]),
      id,
    );
    return owner && getName(getShownItem(before, owner));
  };
  const isCalled = (sheet: ModelSheet, id: Id, name: string): boolean =>
    rowNames.get(id) === name ||
    getNameBefore(listOwners(sheet), id)?.trim() === name ||
    writtenRows.has(markName(id, 'entityName', name));

  const find = (sheet: ModelSheet, id: string, name: string): Id | undefined => {
    const [byId, byName] = [id, name].map((text) =>
      text ? findObject({ applying, model: before }, listOwners(sheet), text) : undefined,
    );
    // A person may move a row to another object by changing only the name. But objects of two containers may have the
    // same name.
    if (!byId || !byName || byId === byName) return byId ?? byName;
    return isCalled(sheet, byId, name) ? byId : byName;
  };

  return {
    find,
    addName: (id, name) => void rowNames.set(id, name),
    nameContainer: ({ existing, changes }) => {
      const typed = changes.find(({ column }) => column.keyword === 'bucketId');
      const id = typed
        ? findObject({ applying, model: before }, ['buckets'], toText(typed.cell).trim())
        : textOrEmpty(existing?.item.bucketId);
      return rowNames.get(id ?? '') ?? indexById(before.buckets).get(id ?? '')?.name ?? '';
    },
    warnIfIgnored: ({ sheet, locate, findColumn }, row) => {
      const { ownerId, ownerName: name } = row;
      if (!ownerId || isCalled(sheet, ownerId, name) || find(sheet, '', name) === ownerId) return;
      const message = getTargetText(target, 'WORKBOOKS___OWNER_IGNORED', { name });
      warnings.push({ place: locate(row, findColumn('entityName')), message });
    },
  };
};

export const listOwners = (sheet: ModelSheet): readonly ReferredList[] => ownerLists[sheet] ?? ['collections'];

/** The lists of objects that the rows of a sheet may belong to. */
const ownerLists: Readonly<Partial<Record<ModelSheet, readonly ReferredList[]>>> = {
  viewAttributes: ['views'],
  relationshipAttributes: ['relationships'],
  diagramViews: ['collections', 'views'],
};
