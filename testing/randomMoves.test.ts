/*
 * Columns move at random between three tables, and the test follows what depends on them: unique
 * keys, indexes, checks and a view. What names only moved columns must turn up in the target
 * table, what names none of them must stay as it was, and for a mixture nothing is asserted.
 * `createShop` gets its model by importing SQL, and up to twelve moves then run one after another
 * in the same store. `listWhole` takes a snapshot on both sides of each move.
 */
import { expect, test } from 'vitest';
import type { Id } from '../model/ids.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { getProperty, listRows, textOrEmpty } from '../model/objects.ts';
import { getLostNames } from '../model/systemData.ts';
import { isLostPart } from '../modelling/keys/lostParts.ts';
import { cutPasteDroppedFields } from '../ui/editing/fields/moveFields.ts';
import type { WindowServices } from '../ui/store/services.ts';
import { createWindowStore } from '../ui/store/store.ts';
import { createPicker, listSeeds } from './edits/chance.ts';
import { targetsOfRandomModels as targets } from './edits/createRandomModel.ts';
import { modelOfDdl } from './exampleDdl.ts';

const tables = ['a', 'b', 'c'];
const columns = ['k', 'l', 'm', 'n'];

const createShop = async (pick: ReturnType<typeof createPicker>): Promise<Model> => {
  const some = () => [...new Set([pick(columns), pick(columns)])];
  const statements = tables.map((table) => {
    const list = [
      ...columns.map((column) => `${column} int`),
      `CONSTRAINT ${table}_unique UNIQUE (${some().join()})`,
      `CONSTRAINT ${table}_check CHECK (${some().join(' + ')} > 0)`,
    ];
    return `CREATE TABLE ${table} (${list.join()});
CREATE INDEX ${table}_index ON ${table} (${some().join()}) WHERE ${pick(columns)} > 1;`;
  });
  // The view reads the eight columns of `a` and `b`, each under a name of its own such as `ak`. It
  // leaves out `c`, and the check of the view further down depends on that.
  const shown = tables
    .slice(0, 2)
    .flatMap((table) => columns.map((column) => `${table}.${column} AS ${table}${column}`));
  return modelOfDdl(`${statements.join('\n')}
CREATE VIEW v AS SELECT ${shown.join()} FROM a, b WHERE a.${pick(columns)} > 1 OR b.${pick(columns)} > 2`);
};

/** The keys, indexes and checks that are whole, each with its table, the ids in it, and the columns that its text names. */
const listWhole = ({ collections = [] }: Model): ReadonlyMap<string, { readonly owner: Id; readonly ids: string }> =>
  new Map(
    collections.flatMap((entity) => {
      // Names in an expression are turned into ids, so the comparison still holds where a column
      // gets another name in its new table.
      const ids = new Map(entity.properties?.map(({ id, name = '' }) => [name, id]));
      return ['uniqueKey', 'Indxs', 'chkConstr'].flatMap((list) =>
        listRows(getProperty(entity, list)).flatMap((row) => {
          const parts = Object.values(row).flatMap(listRows);
          const text = textOrEmpty(row['constrExpression'] ?? row['indxFilterExpression']);
          const named = (text.match(/[a-z]\w*/g) ?? []).map((name) => ids.get(name));
          // An index on `k` with the filter `l > 1` gives the id of `k` and then that of `l`. A
          // name that isn't a column of this table is undefined, and `join` leaves an empty place
          // for it.
          const all = [...parts.map(({ keyId }) => keyId), ...named];
          const name = [row['constraintName'], row['indxName'], row['chkConstrName']].find(Boolean);
          return parts.some(isLostPart) || all.length === 0
            ? []
            : [[String(name), { owner: entity.id, ids: all.join() }] as const];
        }),
      );
    }),
  );

test.each(listSeeds(12))('what names only columns that move together goes with them (seed %i)', async (seed) => {
  const pick = createPicker(seed);
  const preloadedState = { targets, mainModel: await createShop(pick), layout: emptyLayout };
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, preloadedState });
  for (let step = 0; step < 12; step += 1) {
    const { mainModel: before } = getState();
    const [from, to] = [pick(before.collections), pick(before.collections)];
    const moved = from.properties?.filter(() => pick([true, true, false])).map(({ id }) => id) ?? [];
    if (from === to || moved.length === 0) continue;

    dispatch(cutPasteDroppedFields({ paths: moved.map((id) => [from.id, id]), targetPath: [to.id], losses: 'known' }));
    const { mainModel: after } = getState();
    const now = listWhole(after);
    for (const [name, { owner, ids }] of listWhole(before)) {
      // An id that stands in both the columns and the filter counts twice here and twice in the
      // total, so the comparison with the full length still holds.
      const going = ids.split(',').filter((id) => moved.includes(id)).length;
      if (owner !== from.id || going === 0) expect(now.get(name), `Step ${step}, ${name}`).toEqual({ owner, ids });
      else if (going === ids.split(',').length)
        expect(now.get(name), `Step ${step}, ${name}`).toEqual({ owner: to.id, ids });
    }
    // The view reads two of the tables.
    const [view, formerView] = [after, before].map(({ views }) => views?.[0]);
    // Moves to or from `c` may take columns out of the view's reach. Once the view has lost a
    // name, it isn't checked in later steps while that lasts.
    const isRead = [from, to].every(({ collectionName }) => collectionName !== 'c');
    if (isRead && getLostNames(formerView!).length === 0) {
      expect(getLostNames(view!), `Step ${step}: ${view?.selectStatement}`).toEqual([]);
      expect(view?.properties?.map(({ name }) => name)).toEqual(formerView?.properties?.map(({ name }) => name));
    }
  }
});
