import { findNames } from '../sql/writing/expressions.ts';
import type { Entity } from '../../model/entity.ts';
import type { IdPath } from '../../model/ids.ts';
import { changeByIds, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, textOrEmpty, withChanges } from '../../model/objects.ts';

/**
 * A check goes with any column that it names, and so does an index with a filter, as in databases: they couldn't be
 * created any more.
 */
export const withoutChecks = (model: Model, columns: readonly IdPath[]): Model => {
  const ids = new Set(columns.filter(({ length }) => length === 2).flat());
  const leaveOut = (entity: Entity): Entity => {
    const gone = entity.properties?.filter(({ id }) => ids.has(id)).map(({ code, name = '' }) => code || name) ?? [];
    const filterRows = (list: string, keyword: string) => {
      const rows = listRows(getProperty(entity, list));
      const kept = without(rows, (row) => {
        const named = findNames(textOrEmpty(row[keyword]));
        return gone.some((name) => named.has(name.toLowerCase()));
      });
      return kept === rows ? {} : { [list]: kept };
    };
    return withChanges(entity, {
      ...filterRows('chkConstr', 'constrExpression'),
      ...filterRows('Indxs', 'indxFilterExpression'),
    });
  };
  const { collections = [] } = model;
  const changed = changeByIds(collections, ids, leaveOut);
  return changed === collections ? model : { ...model, collections: changed };
};
