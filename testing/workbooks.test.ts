/*
 * Tests that workbooks carry random models without loss or damage. A case supplies a target and a
 * seed; a test writes the model to a workbook, may edit the workbook, the model or both, reads the
 * workbook back, and checks what came of it. Seeds make the choices repeatable, so random choices
 * must go through a picker. Where a reading has nothing to change, toBe asks for the very same
 * object, so even an equal copy fails.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../common/breathe.ts';
import { memoize } from '../common/memoize.ts';
import { isEqual } from '../common/records.ts';
import { compareModelObjects } from '../compare/visual/compareModels.ts';
import type { ComparedRow } from '../compare/visual/comparison.ts';
import { getConfigStructureByItemAndCategory } from '../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../config/target.ts';
import { getShownContent } from '../formats/importing/derivedEntities.ts';
import { readInformation } from '../formats/workbooks/information.ts';
import type { Cell } from '../formats/workbooks/sheet.ts';
import { informationSheet } from '../formats/workbooks/sheetNames.ts';
import { repairInSlices } from '../formats/modelFile/repairs/repairDocument.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { deepPickBy, isBlank, isRecord } from '../model/objects.ts';
import { relationshipLinkKeys } from '../model/propertyRoles.ts';
import { getEmptyDefinitions, getEmptyModel } from '../modelling/items/newEntities.ts';
import { createPicker, type Chance } from './edits/chance.ts';
import { createRandomModel, editRandomly, editsWithinModel, listRandomCases } from './edits/createRandomModel.ts';
import { findFaults } from './invariants.ts';
import { readBook, writeBook } from './workbookInMemory.ts';

const cases = listRandomCases(3);

/** Most tests begin with the same models. Returns that of a case, and a picker that goes on where it was finished. */
const beginWith = (given: (typeof cases)[number]) => {
  // The model is made once for each case and shared, so tests must not change it in place. The
  // picker is new each time and starts behind the choices already spent on the model, so a test
  // gets the same choices whether it runs alone or after others.
  const { model, picks } = createOnce(given);
  return { model, pick: createPicker(given.seed, picks) };
};

const createOnce = memoize(({ target, seed }: (typeof cases)[number]) => {
  const choose = createPicker(seed);
  let picks = 0;
  const pick: Chance['pick'] = (items) => {
    const item = choose(items);
    picks += 1;
    return item;
  };
  return { model: createRandomModel({ target, pick }), picks };
});

test.each(cases)('a $link model comes back from its workbook as the same one (seed $seed)', (given) => {
  const { target } = given;
  const { model } = beginWith(given);
  const ways = [{}, { fullPathTechnicalNames: true }, { resolvedDefinitions: true }];
  for (const way of ways) {
    const read = readBook(target, model, writeBook(target, model, way), way);
    expect([read.faults, read.warnings]).toEqual([[], []]);
    expect(read.model).toBe(model);
  }
});

test.each(cases)('a workbook makes a new $link model like its own (seed $seed)', ({ target, seed }) => {
  // No workbook can hold the content of other models.
  const model = createRandomModel({ target, pick: createPicker(seed), names: editsWithinModel });
  // Apart from the target, the new model shares only its own id and that of its definitions with
  // the written one. Everything else must come from the cells.
  const definitions = getEmptyDefinitions(model.definitions?.id);
  const read = readBook(target, { ...getEmptyModel(target), id: model.id, definitions }, writeBook(target, model));
  expect(read.faults).toEqual([]);

  const left = { model: withoutDrawnContainers(model), layout: emptyLayout };
  const repaired = atOnce(repairInSlices({ model: read.model, layout: emptyLayout }, target));
  const right = { ...repaired, model: withoutDrawnContainers(repaired.model) };
  const { differences } = atOnce(compareModelObjects({ target, left, right }));
  expect(differences.flatMap((row) => describe(target, row))).toEqual([]);
});

test.each(cases)(
  'an untouched workbook changes nothing, whatever $link model has become of its own (seed $seed)',
  (given) => {
    const { target } = given;
    const { model: written, pick } = beginWith(given);
    const book = writeBook(target, written);
    // The workbook stays as it was written while the model moves on, so what it recorded at
    // writing is read once and handed to each reading.
    const { writtenRows, writtenCells } = readInformation(book.get(informationSheet)!);
    let model = written;
    for (let round = 0; round < 5; round += 1) {
      // The edits add up: after the fifth round the model is up to 50 steps away from the
      // workbook.
      model = editRandomly(model, { target, pick, steps: 10 });
      const read = readBook(target, model, book, { writtenRows, writtenCells });
      expect([read.faults, read.warnings]).toEqual([[], []]);
      expect(read.model).toBe(model);
    }
  },
);

test.each(cases)(
  'a workbook that was imported takes back nothing that a $link model has become since (seed $seed)',
  (given) => {
    const { target } = given;
    const { model: written, pick } = beginWith(given);
    let model = written;
    for (let round = 0; round < 10; round += 1) {
      const book = writeBook(target, model);
      // Taken before the cells are edited, so it tells what was written and not what is typed
      // below.
      const source = { ...readInformation(book.get(informationSheet)!), target, workbook: String(round) };
      for (let edit = 0; edit < 5; edit += 1) {
        // Edits go only to sheets that begin with a GUID column and have a row below the titles.
        const sheets = [...book].filter(([, [titles, ...rows]]) => titles?.[0] === 'GUID' && rows.length > 0);
        pick(plainEdits)(pick(sheets)[1], pick);
      }
      const read = readBook(target, model, book, source);
      // The model only notes what a workbook has said if anything has come of it.
      if (read.faults.length > 0 || read.model === model) continue;
      const repaired = atOnce(repairInSlices({ model: read.model, layout: emptyLayout }, target));
      model = editRandomly(repaired.model, { target, pick, steps: 10 });
      // The same workbook is read a second time into the model that has been edited since. Its
      // values have been taken over once, so they may neither win again nor count as conflicts.
      const again = readBook(target, model, book, source);
      expect([again.faults, again.conflicts]).toEqual([[], []]);
      expect(again.model).toBe(model);
    }
  },
);

test.each(cases)(
  'a description typed into a workbook changes no more, whatever $link model has become of its own (seed $seed)',
  (given) => {
    const { target } = given;
    const { model: written, pick } = beginWith(given);
    const original = writeBook(target, written);
    const { writtenRows, writtenCells } = readInformation(original.get(informationSheet)!);
    let model = written;
    for (let round = 0; round < 10; round += 1) {
      model = editRandomly(model, { target, pick, steps: 5 });
      // Copies each row, because the typing below writes into cells and the original has to stay
      // as it is for the next round.
      const book = new Map([...original].map(([name, rows]) => [name, rows.map((row) => [...row])]));
      const sheets = [...book.values()].filter((rows) => rows.length > 1 && rows[0]?.includes('Description'));
      for (let edit = 0; edit < 3; edit += 1) {
        const rows = pick(sheets);
        pick(rows.slice(1))[rows[0]!.indexOf('Description')] = `typed ${edit}`;
      }
      const read = readBook(target, model, book, { writtenRows, writtenCells });
      expect(read.faults).toEqual([]);
      // Both sides lose their descriptions here, so a difference that remains is a side effect of
      // the typing.
      expect(outline(read.model)).toEqual(outline(model));
    }
  },
);

test.each(cases)('whatever is done to a workbook, a $link model stays sound (seed $seed)', (given) => {
  const { target, seed } = given;
  const { model } = beginWith(given);
  for (let round = 0; round < 10; round += 1) {
    const book = writeBook(target, model);
    // Each round has its own seed: seed 2 gives 200 to 209. The model stays the same, so the
    // rounds don't build on one another.
    const pick = createPicker(seed * 100 + round);
    // The sheets are filtered again for each edit, since an edit may have removed the last row
    // below the titles.
    for (let edit = 0; edit < 5; edit += 1)
      pick(carelessEdits)(pick([...book.values()].filter((rows) => rows.length > 1)), pick);
    const read = readBook(target, model, book);
    if (read.faults.length > 0) continue;
    const repaired = atOnce(repairInSlices({ model: read.model, layout: emptyLayout }, target));
    // Boxes come afterwards.
    const faults = findFaults(repaired.model, repaired.layout, target).filter((text) => !text.includes('has no box'));
    expect(faults).toEqual([]);
  }
});

type Rows = Cell[][];
type Edit = (rows: Rows, pick: Chance['pick']) => void;
/**
 * These edits leave the titles alone and need at least one row below them, which the test makes
 * sure of by its filter.
 */
const carelessEdits: readonly Edit[] = [
  // Cells filled down, emptied or overwritten.
  (rows, pick) => {
    const column = pick([...rows[0]!.keys()]);
    pick(rows.slice(1))[column] = pick(rows.slice(1))[column] ?? null;
  },
  (rows, pick) => void (pick(rows.slice(1))[pick([...rows[0]!.keys()])] = null),
  (rows, pick) => void (pick(rows.slice(1))[pick([...rows[0]!.keys()])] = pick(['x', 'a.b', '1', 2, true])),
  // Rows copied with their GUID or without it, removed and sorted.
  (rows, pick) => void rows.push([...pick(rows.slice(1))]),
  (rows, pick) => void rows.push(pick(rows.slice(1)).with(0, null)),
  (rows, pick) => void rows.splice(pick([...rows.keys()].slice(1)), 1),
  (rows) => void rows.splice(1, rows.length, ...rows.slice(1).toReversed()),
];

/** Values typed over others, and new rows: what leaves no doubt about which object a row means. */
const plainEdits: readonly Edit[] = [
  (rows, pick) => {
    const [titles = []] = rows;
    // The columns that identify an object are left out, so a typed value can't make a row mean
    // another one.
    const columns = titles.flatMap((title, column) =>
      /^(?:GUID|Entity (?:ID|name))$/.test(String(title)) ? [] : column,
    );
    pick(rows.slice(1))[pick(columns)] = pick(['x', 'a.b', '1', 2, true, null]);
  },
  (rows, pick) => void rows.push(pick(rows.slice(1)).with(0, null).with(1, `typed ${rows.length}`)),
  // Spreadsheets insert a copy above its original or below it, together with the GUID.
  (rows, pick) => {
    // Place 3 puts the copy at 3, which pushes the original to 4, or at 4, right below it. The
    // second cell gets a new text, while the GUID in the first stays.
    const place = pick([...rows.keys()].slice(1));
    rows.splice(place + pick([0, 1]), 0, rows[place]!.with(1, `copied ${rows.length}`));
  },
];

/** A diagram view may show a container with nothing in it. Its rows are the objects that it shows. */
const withoutDrawnContainers = (model: Model): Model => ({
  ...model,
  diagramViews: model.diagramViews?.map((view) => ({ ...view, buckets: [] })),
});

/** Everything but the descriptions. Derived objects are as people see them, however their differences are stored. */
const outline = (model: Model): unknown =>
  withoutDescriptions({ ...model, collections: model.collections?.map((entity) => getShownContent(model, entity)) });

const withoutDescriptions = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(withoutDescriptions).filter((each) => each !== undefined);
  if (!isRecord(value)) return value;
  const members = Object.entries(value).flatMap(([key, member]) => {
    const kept = /description$|^referenceDiff/i.test(key) ? undefined : withoutDescriptions(member);
    return isBlank(kept) ? [] : [[key, kept] as const];
  });
  // An object with nothing but an id left becomes undefined and drops out of its list, as does an
  // empty one. A record with the id f and only a typed description is thus the same as no record
  // at all.
  return members.every(([key]) => key === 'id') ? undefined : Object.fromEntries(members);
};

/** What differs beyond what no cell shows: annotations, and what a field has of a type that it had before. */
const describe = (
  target: TargetConfigs,
  { category, path, types, item, properties }: ComparedRow,
): readonly string[] => {
  if (category === 'heading' || category === 'decorativeSymbol') return [];
  const own = new Set(
    getConfigStructureByItemAndCategory({ target, item, category }).map(({ fieldKeyword }) => fieldKeyword),
  );
  // A property counts if the configuration has a field for it, it is not derived, and its values
  // still differ once blanks are gone.
  const shown = properties.filter(
    ({ keyword, oldValue, currentValue }) =>
      own.has(keyword) && !derived.has(keyword) && !isEqual(bare(oldValue), bare(currentValue)),
  );
  // A row that is only modified is dropped if no property counts, but rows of other types are
  // reported even then.
  if (types.join() === 'modified' && shown.length === 0) return [];
  return [`${path.join('/')} ${types.join()} ${shown.map(({ keyword }) => keyword).join()}`];
};

/** Relationships say the first ones again, and the fields of a view what its pipeline ends with. */
const derived: ReadonlySet<string> = new Set([...relationshipLinkKeys, 'pipeline']);

/**
 * Blank and missing values become the same, at the top and inside records, so an empty value
 * equals one that was never set.
 */
const bare = (value: unknown): unknown =>
  isBlank(value) ? undefined : deepPickBy(value, (member) => !isBlank(member));
