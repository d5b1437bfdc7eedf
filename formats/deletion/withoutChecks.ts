import { type TextKind, textKinds } from '../following/textKinds.ts';
import { findNames } from '../sql/writing/expressions.ts';
import { getNameInTexts } from '../../modelling/names/namesInTexts.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { changeByIds, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, textOrEmpty } from '../../model/objects.ts';

/**
 * A check goes with any column that it names, and so does an index with a filter, as in databases: they couldn't be
 * created any more.
 */
export const withoutChecks = (model: Model, columns: readonly IdPath[]): Model => {
  const ids = new Set(columns.filter(({ length }) => length === 2).flat());
  const { collections = [] } = model;
  const changed = changeByIds(collections, ids, (entity) => withoutChecksOf(entity, ids));
  return changed === collections ? model : { ...model, collections: changed };
};

/** The same for one table. */
export const withoutChecksOf = <Table extends TreeItem>(table: Table, columnIds: ReadonlySet<Id>): Table => {
  const gone = table.properties?.filter(({ id }) => columnIds.has(id)).map(getNameInTexts) ?? [];
  const withoutRows = (item: Table, { list, keyword }: TextKind): Table => {
    const rows = listRows(getProperty(item, list));
    const kept = without(rows, (row) => {
      const named = findNames(textOrEmpty(row[keyword]));
      return gone.some((name) => named.has(name.toLowerCase()));
    });
    return kept === rows ? item : { ...item, [list]: kept };
  };
  return textKinds.filter(({ goesWhenLost }) => goesWhenLost).reduce(withoutRows, table);
};
