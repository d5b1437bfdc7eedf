import { findNames } from '../sql/writing/expressions.ts';
import type { Entity } from '../../model/entity.ts';
import type { IdPath } from '../../model/ids.ts';
import { changeByIds, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { listRows, textOrEmpty } from '../../model/objects.ts';

/** A check goes with any column that it names, as in databases: the table couldn't be created any more. */
export const withoutChecks = (model: Model, columns: readonly IdPath[]): Model => {
  const ids = new Set(columns.filter(({ length }) => length === 2).flat());
  const leaveOut = (entity: Entity): Entity => {
    const checks = listRows(entity.chkConstr);
    if (checks.length === 0) return entity;

    const gone = entity.properties?.filter(({ id }) => ids.has(id)).map(({ code, name = '' }) => code || name) ?? [];
    const kept = without(checks, ({ constrExpression }) => {
      const named = findNames(textOrEmpty(constrExpression));
      return gone.some((name) => named.has(name.toLowerCase()));
    });
    return kept === checks ? entity : { ...entity, chkConstr: kept };
  };
  const { collections = [] } = model;
  const changed = changeByIds(collections, ids, leaveOut);
  return changed === collections ? model : { ...model, collections: changed };
};
