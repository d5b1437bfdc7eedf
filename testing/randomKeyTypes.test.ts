/*
 * Random edits join three small tables with relationships and references. Then one column or
 * definition property gets another type, and no column that can follow its key may be left with
 * the former one. Each seed runs thirty rounds on one store, so later rounds meet what earlier
 * ones drew. Types are compared as the text that they are spelled with once references are
 * resolved. Some rounds also undo the change, and the former model must come back.
 */
import { expect, test } from 'vitest';
import type { Field } from '../model/field.ts';
import type { IdPath } from '../model/ids.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { getFieldPaths } from '../model/relationship.ts';
import { spellType } from '../modelling/columnTypes/spellType.ts';
import { resolveReference } from '../modelling/convert/references.ts';
import { getItemByPath, isReference } from '../modelling/navigation.ts';
import { changeTypeOfField } from '../ui/editing/fields/fieldType.ts';
import { undo } from '../ui/store/history.ts';
import type { WindowServices } from '../ui/store/services.ts';
import { createWindowStore } from '../ui/store/store.ts';
import { createChance, createPicker, listSeeds, NothingToPick } from './edits/chance.ts';
import { randomEdits } from './edits/randomEdits.ts';
import { exampleTarget as target } from './examplePlugin.ts';
import { readTable } from './typedTables.ts';

const mainModel: Model = {
  id: 'model',
  appTarget: target.target.link,
  modelName: 'Hospital',
  collections: ['a: id int | x int, y int', 'b: id int | x int, y int', 'c: id int, no int | x int'].map(readTable),
  definitions: { id: 'definitions', type: 'definitions', properties: [] },
  relationships: [],
};

const names = [
  ...Array<string>(6).fill('draw a relationship'),
  'make a definition',
  'make a reference',
  'make a reference',
  'make a definition a reference',
];

/**
 * A reference takes its type from what it refers to, so only fields with a type of their own are
 * listed. The path of a column starts with its table, that of a definition's property with the
 * model and then `definitions`.
 */
const listPlainFields = ({ id: modelId, collections = [], definitions }: Model): readonly IdPath[] => [
  ...collections.flatMap(({ id, properties = [] }) => properties.flatMap((field) => pathTo(field, id))),
  ...definitions!.properties!.flatMap((field) => pathTo(field, modelId, definitions!.id)),
];

const pathTo = (field: Field, ...above: IdPath): readonly IdPath[] =>
  isReference(field) ? [] : [[...above, field.id]];

const getType = (model: Model, path: IdPath): string =>
  spellType('mssql', resolveReference({ target, model }, getItemByPath(model, path) as Field));

/** The columns that have the old type of their key. One that refers to two keys can follow only one. */
const findLeftBehind = (before: Model, after: Model): readonly IdPath[] => {
  // Keys of several columns are paired by place: the second child column goes with the second
  // parent column. Both ends need equally many columns.
  const pairs = after.relationships!.flatMap(({ parentField, childField }) =>
    getFieldPaths(childField).map((child, place) => ({ child, parent: getFieldPaths(parentField)[place]! })),
  );
  const groups = Map.groupBy(pairs, ({ child }) => child.join());
  return [...groups.values()].flatMap(([{ child, parent } = { child: [], parent: [] }, ...others]) => {
    const [old, now] = [getType(before, parent), getType(after, parent)];
    // Others may use the definition of a reference.
    const canFollow = others.length === 0 && !isReference(getItemByPath(after, child));
    // If a parent goes from int to bigint, a child that was int and still isn't bigint is
    // reported. A child that had another type before, such as char, isn't.
    return canFollow && old !== now && getType(before, child) === old && getType(after, child) !== now ? [child] : [];
  });
};

test.each(listSeeds(20))('a new type of a key reaches all columns that can follow it (seed %i)', (seed) => {
  const pick = createPicker(seed);
  const preloadedState = { targets: new Map([[target.target.link, target]]), mainModel, layout: emptyLayout };
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, preloadedState });

  for (let round = 0; round < 30; round += 1) {
    try {
      dispatch(randomEdits[pick(names)]!(createChance(target, getState().mainModel, pick)));
    } catch (error) {
      if (!(error instanceof NothingToPick)) throw error;
    }
    const before = getState().mainModel;
    const path = pick(listPlainFields(before));
    dispatch(changeTypeOfField({ path, value: pick(['int', 'bigint', 'char', 'date']) }));

    const after = getState().mainModel;
    expect({ path, leftBehind: findLeftBehind(before, after) }).toEqual({ path, leftBehind: [] });
    // If the type change did nothing, an undo would take back an earlier edit instead. Where the
    // undo is skipped, the next round goes on with the new type.
    if (after === before || pick([true, false])) continue;
    dispatch(undo);
    expect(getState().mainModel).toBe(before);
  }
});
