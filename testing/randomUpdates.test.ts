/*
 * Puts models through long runs of random edits and checks that deriving one again, or reading its
 * source again, loses nothing that a person has made. The first three tests derive a target's
 * model from a polyglot one with deriveOrUpdate, change one or both sides and derive again. The
 * last test merges SQL scripts, a JSON schema and sample documents into a model that has been
 * edited since its first reading. Random choices come from a picker made from the test's seed, so
 * an added or reordered pick call changes the choices after it.
 */
import { expect, test } from 'vitest';
import { polyglotTarget } from '../config/builtInTargets.ts';
import type { TargetConfigs } from '../config/target.ts';
import { readDdl } from '../formats/sql/readDdl.ts';
import { readModelFile } from '../formats/modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../formats/modelFile/writeModelFile.ts';
import { updateViews } from '../formats/mongoDb/pipeline/updateView.ts';
import type { Entity } from '../model/entity.ts';
import type { Field } from '../model/field.ts';
import type { Id, IdPath } from '../model/ids.ts';
import { emptyLayout } from '../model/layout.ts';
import { mapFields } from '../model/mapFields.ts';
import type { Model } from '../model/model.ts';
import { omit } from '../model/objects.ts';
import { changeField, getChildren } from '../modelling/edits/fieldTree.ts';
import { getName } from '../modelling/items/idToNames.ts';
import { getEmptyModel } from '../modelling/items/newEntities.ts';
import { isReference } from '../modelling/navigation.ts';
import { canDerive, changeObjects, listObjectIds } from '../modelling/polyglot/links.ts';
import { renameFields } from '../ui/editing/fields/fieldNames.ts';
import { dropFieldsInto } from '../ui/editing/fields/pasteFields.ts';
import { renameItems } from '../ui/editing/names/renameItem.ts';
import type { WindowServices } from '../ui/store/services.ts';
import { createWindowStore, type WindowStore } from '../ui/store/store.ts';
import { createChance, createPicker, listSeeds, NothingToPick } from './edits/chance.ts';
import {
  beginning,
  createRandomModel,
  editRandomly,
  editsWithinModel,
  targetsOfRandomModels as targets,
} from './edits/createRandomModel.ts';
import { showUpdated } from './edits/polyglotEdits.ts';
import { randomEdits } from './edits/randomEdits.ts';
import { findFaults } from './invariants.ts';
import { mergeFile, mergeOrder } from './mergeFile.ts';
import { deriveOrUpdate } from './polyglotShop.ts';
import { readText } from './readText.ts';

const seeds = listSeeds(2);

/**
 * Puts a model into a window store of its own, so that edits run as dispatched actions and the
 * result is read back from mainModel. The services are an empty object, so only actions that get
 * along without them can be dispatched here.
 */
const open = (target: TargetConfigs, model: Model) => ({
  target,
  store: createWindowStore({
    services: {} as WindowServices,
    isChecked: true,
    preloadedState: { targets, mainModel: model, layout: emptyLayout },
  }),
});

/**
 * Runs a number of edits one after the other. The first ones are taken from names in their order,
 * and once that list is used up, each further step draws from editsWithinModel. With 3 names and
 * 50 steps, 47 edits are drawn.
 */
const edit = (
  { store, target }: { readonly store: WindowStore; readonly target: TargetConfigs },
  pick: ReturnType<typeof createPicker>,
  steps: number,
  names: readonly string[] = [],
): void => {
  for (let step = 0; step < steps; step += 1) {
    const name = names[step] ?? pick(editsWithinModel);
    try {
      // The model is read from the store again at each step, because an edit has to choose among
      // the items that the edits before it have left.
      store.dispatch(randomEdits[name]!(createChance(target, store.getState().mainModel, pick)));
    } catch (error) {
      // An edit that finds nothing to work on, such as a key in a model without tables, uses up
      // its step and isn't replaced by another one. Other errors end the test under the name of
      // the edit, with the first error as their cause.
      if (!(error instanceof NothingToPick)) throw new Error(name, { cause: error });
    }
  }
};

/**
 * The polyglot target is left out, as it is the source in these tests. Each remaining target that
 * can be derived runs once for each seed.
 */
const cases = [...targets.values()]
  .filter((target) => canDerive(target) && target !== polyglotTarget)
  .flatMap((target) => seeds.map((seed) => ({ link: target.target.link, target, seed })));

// Two stores live through four rounds. Each round updates the derived model, checks it in memory
// and as a file, and then edits both sides, so that the next update meets changes from both.
test.each(cases)('a $link model follows a polyglot one while both are worked on (seed $seed)', ({ target, seed }) => {
  const pick = createPicker(seed);
  const source = open(polyglotTarget, getEmptyModel(polyglotTarget));
  edit(source, pick, 50, beginning);
  const derived = open(target, getEmptyModel(target));
  // Drawn once and held for the whole test, since the rounds have to update the model by the same
  // setting by which it was derived.
  const normalization = pick([true, false]);
  // Both defaults are evaluated at each call, so update() works on what the derived store holds at
  // that moment. The polyglot model, too, is read from its store only then.
  const update = (model = derived.store.getState().mainModel, skipped = new Set<Id>()) =>
    deriveOrUpdate({
      target,
      model,
      polyglotModel: source.store.getState().mainModel,
      path: 'source.json',
      normalization,
      skipped,
    });

  for (let round = 0; round < 4; round += 1) {
    // The person leaves some of it for later.
    const leftOut = listObjectIds(source.store.getState().mainModel).filter(() => pick([true, false, false, false]));
    // The first update leaves out the drawn objects, about one in four, and the second one leaves
    // out nothing. So the second has to take up what was skipped, on top of a model that is
    // already partly updated.
    derived.store.dispatch(showUpdated(update(undefined, new Set(leftOut))));
    derived.store.dispatch(showUpdated(update()));
    const { mainModel, layout } = derived.store.getState();
    const faults = findFaults(mainModel, layout, target);
    expect(faults, `Update ${round}: ${faults[0]}`).toEqual([]);
    // Compares by identity: an update that finds nothing to do has to return the very model that
    // it was given. An equal copy would fail here.
    expect(update().model === mainModel, `Update ${round} is complete`).toBe(true);

    // The same layout and version go into both texts, so a difference between them can only come
    // from the model.
    const write = (model: Model) =>
      prepareModelContentForSave({
        document: { model: updateViews({ target, model }), layout },
        target,
        applicationVersion: '6.3.0',
      });
    const text = write(mainModel);
    const reading = readModelFile(text, targets);
    if (reading.kind !== 'document') throw new Error(reading.message);
    // Writing, reading and writing again has to give the same text. It is split into lines so that
    // a failure shows the lines that differ instead of two long strings.
    expect(write(reading.document.model).split('\n'), `Update ${round} opens without repairs`).toEqual(
      text.split('\n'),
    );
    // Reading has made new objects, so completeness is checked against the model from the file and
    // not against mainModel.
    const again = update(reading.document.model);
    expect(again.model === reading.document.model, `Update ${round} is complete in the file`).toBe(true);

    edit(source, pick, 10);
    edit(derived, pick, 10);
  }
});

/**
 * A field together with the way that leads to it. The path holds the ids of definitions as well: a
 * field c of definition D, shown through reference r in table t, has the path [t, r, D, c] and the
 * uses [r].
 */
interface ShownField {
  readonly path: IdPath;
  readonly field: Field;
  /** The references on the way. */
  readonly uses: IdPath;
}

/** All that entities show, through references too. Those may lead round in a circle. */
const listShown = (model: Model): readonly ShownField[] => {
  // A plain field is listed and then searched for children. A reference isn't listed itself: the
  // fields of its definition stand in its place, with the ids of both on their path.
  const listBelow = (above: IdPath, uses: IdPath = []): readonly ShownField[] =>
    getChildren(model, above).flatMap((field) => {
      const path = [...above, field.id];
      if (!isReference(field)) return [{ path, field, uses }, ...listBelow(path, uses)];
      // A definition that is already on the path ends the walk. If a field below D refers to D
      // again, it yields nothing, where otherwise the recursion would have no end.
      return path.includes(field.ref ?? '') ? [] : listBelow([...path, field.ref ?? ''], [...uses, field.id]);
    });
  // A table that refers to a definition as a whole starts with both ids on the path. Its uses stay
  // empty, since no field was the reference.
  return (model.collections ?? []).flatMap(({ id, ref }) => listBelow(ref ? [id, ref] : [id]));
};

/**
 * What is said of a field below one reference is meant for that place. It stays when a definition's content comes into
 * the place of a reference, or the other way round, but doesn't go to other references, nor to fields beside them.
 */
const isSamePlace = (one: ShownField, other: ShownField): boolean =>
  one.path[0] === other.path[0] &&
  one.uses.every((id) => other.path.includes(id)) &&
  other.uses.every((id) => one.path.includes(id));

/**
 * Each of these starts from the same polyglot model and not from the result of the one before, so
 * a lost description can be put down to one kind of edit.
 */
const fieldEdits = [
  'drag a field',
  'make a definition',
  'make a reference',
  'replace a reference by its content',
  'move a field down',
  'change a type',
];

test.each(cases)(
  'what a $link model says of a field stays with it, wherever the polyglot model puts that (seed $seed)',
  ({ target, seed }) => {
    const pick = createPicker(seed);
    const names = ['add a field', 'add from the menu', 'make a definition', 'refer to a definition'];
    const drawn = createRandomModel({ target: polyglotTarget, pick, names, steps: 40 });
    // The comments come from there, by which each field is known again, and the description is the model's own.
    const polyglotModel = mapFields(drawn, (field) => ({ ...field, comments: `About ${field.id}` }));
    const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
    // Copies each comment into the description, so both read "About f1" for a field f1. After the
    // next update the comment tells which field it is, and the description tells whether the
    // person's words are still there. The paths are listed beforehand and stay valid, because only
    // descriptions change.
    const edited = listShown(model).reduce(
      (changed, { path }) => changeField(changed, path, (field) => ({ ...field, description: field.comments ?? '' })),
      model,
    );
    for (const name of fieldEdits) {
      const later = editRandomly(polyglotModel, { target: polyglotTarget, pick, names: [name], steps: 2 });
      const after = deriveOrUpdate({ target, model: edited, polyglotModel: later }).model;
      // One comment can belong to several fields, for instance when two references show the same
      // definition, so each comment leads to a list.
      const byWords = Map.groupBy(listShown(after), ({ field }) => field.comments);
      const lost = listShown(edited).filter((was) => {
        const now = byWords.get(was.field.description)?.filter((shown) => isSamePlace(was, shown)) ?? [];
        // A description is lost only if the field is still shown in its place and none of the
        // fields there has the words. A field that the edit has removed, or taken to another
        // place, leaves the list empty and isn't counted.
        return now.length > 0 && !now.some(({ field }) => field.description === was.field.description);
      });
      expect(lost, name).toEqual([]);
    }
  },
);

test.each(cases)(
  'what a team says in a $link model stays, or is told as gone, whatever the polyglot model changes (seed $seed)',
  ({ target, seed }) => {
    const pick = createPicker(seed);
    const polyglotModel = createRandomModel({ target: polyglotTarget, pick, names: editsWithinModel, steps: 60 });
    const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
    let count = 0;
    // Each description gets a number of its own. The full stop closes it, as "word 1" would also
    // be found within "word 12", and a loss would go unseen.
    const say = <Item extends object>(item: Item): Item => ({ ...item, description: `word ${(count += 1)}.` });
    const described = changeObjects(model, (objects) =>
      objects.map((object) => (pick([true, false]) ? say(object) : object)),
    );
    const edited = listShown(described)
      .filter(() => pick([true, false, false]))
      .reduce((changed, { path }) => changeField(changed, path, say), described);
    // The words are collected from the edited model instead of being counted up, so one that a
    // later description has replaced isn't asked for.
    const words = new Set(JSON.stringify(edited).match(/word \d+\./g));
    const later = editRandomly(polyglotModel, { target: polyglotTarget, pick, names: editsWithinModel, steps: 15 });

    const {
      model: updated,
      warnings = [],
      metChanges = [],
    } = deriveOrUpdate({ target, model: edited, polyglotModel: later });
    // It is enough for a word to turn up anywhere in the updated model, in the warnings or in
    // metChanges. Only one that is in none of them has vanished without notice.
    const told = JSON.stringify([updated, warnings, metChanges]);
    expect([...words].filter((word) => !told.includes(word))).toEqual([]);
  },
);

/** A database has a name for each constraint and index, and the script that has made them may have none. */
const writeShop = (isNamed: boolean, limit = 0): string => {
  const name = (constraint: string): string => (isNamed ? `CONSTRAINT ${constraint}` : '');
  // Without names, the statements are still valid PostgreSQL, where even CREATE INDEX may leave
  // the name out. The table orders and the key orders_pkey occur in two schemas, so a name
  // identifies them only together with its schema. The limit goes into the check alone: 1 gives
  // credit >= 1.
  return `
  CREATE TABLE customers (id int ${name('customers_pkey')} PRIMARY KEY, credit numeric(10,2) DEFAULT 0,
    email varchar(80) NOT NULL ${name('customers_email_key')} UNIQUE, ${name('solvent')} CHECK (credit >= ${limit}));
  CREATE TABLE orders (id int, customer int, placed timestamp, note text,
    ${name('orders_pkey')} PRIMARY KEY (id, customer), ${name('orders_customer_placed_key')} UNIQUE (customer, placed),
    ${name('orders_customer_fkey')} FOREIGN KEY (customer) REFERENCES customers (id) ON DELETE CASCADE);
  CREATE INDEX ${isNamed ? 'by_day' : ''} ON orders (placed, customer);
  CREATE SCHEMA archive;
  CREATE TABLE archive.orders (id int ${name('orders_pkey')} PRIMARY KEY, closed timestamp);
  COMMENT ON TABLE orders IS 'What was ordered';
  COMMENT ON COLUMN orders.note IS 'From the customer';`;
};

/** What another team says of the same tables, which has none of their rules. */
const extract = `
  CREATE TABLE customers (id int, credit numeric(10,2), email varchar(80));
  CREATE TABLE orders (id int, customer int, placed timestamp, note text);`;

/**
 * The definition address is reached in two ways, from the buyer and through party, which is a
 * reference itself. The field paid has a choice between an object written in place and a
 * reference, so both kinds of alternative are present.
 */
const orderSchema = {
  $schema: 'http://json-schema.org/draft-07/schema#',
  type: 'object',
  description: 'What was ordered',
  required: ['id'],
  properties: {
    id: { type: 'string', pattern: '^[A-Z]+$', description: 'Printed on the invoice' },
    total: { type: 'number', minimum: 0, maximum: 1000 },
    buyer: {
      type: 'object',
      properties: { name: { type: 'string', maxLength: 40 }, address: { $ref: '#/definitions/address' } },
    },
    lines: { type: 'array', minItems: 1, items: { type: 'object', properties: { product: { type: 'string' } } } },
    seller: { $ref: '#/definitions/party' },
    paid: {
      type: 'object',
      properties: { day: { type: 'string' } },
      oneOf: [{ type: 'object', properties: { iban: { type: 'string' } } }, { $ref: '#/definitions/card' }],
    },
  },
  definitions: {
    address: { type: 'object', properties: { zip: { type: 'string', description: 'Or post code' } } },
    party: { type: 'object', properties: { vat: { type: 'string' }, home: { $ref: '#/definitions/address' } } },
    card: { type: 'object', properties: { issuer: { type: 'string' } } },
  },
};

/**
 * Documents show values and no references: the address and the card appear here as plain content.
 * Each document leaves out something that the other has, and city isn't in the schema at all.
 */
const orderDocuments = [
  { id: 'A', total: 1.5, buyer: { name: 'a', address: { zip: '1', city: 'c' } }, paid: { day: '1', iban: 'DE1' } },
  { id: 'B', total: 2, lines: [{ product: 'p' }], seller: { vat: 'v', home: { zip: '2' } }, paid: { issuer: 'i' } },
];

/** The references of a model, and the field of an alternative, if the model had it before. */
const listKept = (model: Model, before = model): readonly Id[] => {
  // The documents contain an iban themselves. Without a look at the model before, a field that
  // only they have brought in would count as one that was kept, and the two lists would differ.
  const hasAlternative = JSON.stringify(before).includes('"name":"iban"');
  const kept: Id[] = [];
  // mapFields serves only to visit the fields here, so each one is returned as it is and the new
  // model is dropped.
  mapFields(model, (field) => {
    if (isReference(field) || (hasAlternative && field.name === 'iban')) kept.push(field.id);
    return field;
  });
  return kept.toSorted();
};

/** Edits that leave things where they are. */
const editsInPlace = [
  'edit a field in the pane',
  'edit an object in the pane',
  'edit a relationship in the pane',
  'edit a key',
  'add a key',
  'change a type',
  'make a definition',
  'make a reference',
  'add from the menu',
];

/** Drags a column into a document, if there is one, or else to another table. */
const dragColumn = (target: TargetConfigs, model: Model, pick: ReturnType<typeof createPicker>): Model => {
  const { store } = open(target, model);
  const { collections = [] } = model;
  const documents = collections.flatMap(({ id, properties = [] }) =>
    // A document in a list would be another kind of item, which has no name to be known by.
    properties.flatMap((field) =>
      field.properties?.every(({ arrayItem }) => !arrayItem) && !field.arrayItem ? [[id, field.id]] : [],
    ),
  );
  const { id, properties } = pick(collections);
  // Keys stay where they are. A table with nothing else to drag leaves the model unchanged.
  const columns = properties?.filter((field) => !field.containerLevelKey && !field.primaryKey) ?? [];
  if (columns.length === 0) return model;
  const column = pick(columns);
  // Documents and tables are in one draw, and a document of the column's own table may be chosen
  // as well.
  const targetPath = pick([...documents, ...collections.map((entity) => [entity.id])]);
  // A path of one id turns into just that id as a string, so the comparison rules out the column's
  // own table, while "t,d" for a document d in table t passes. The other condition keeps a column
  // from being dropped into itself.
  if (!targetPath.includes(column.id) && String(targetPath) !== id)
    store.dispatch(dropFieldsInto({ paths: [[id, column.id]], targetPath, isCopy: false }));
  return store.getState().mainModel;
};

/** Gives two tables each other's names, and two columns of each table. */
const exchangeNames = (target: TargetConfigs, model: Model, pick: ReturnType<typeof createPicker>): Model => {
  const { store } = open(target, model);
  const exchange = (items: readonly (Entity | Field)[] = []): ReadonlyMap<Id, string> => {
    if (items.length < 2) return new Map();
    // Both draws may hit the same item. The map then has one entry, which gives the item its own
    // name again.
    const [one, other] = [pick(items), pick(items)];
    return new Map([
      [one.id, getName(other)],
      [other.id, getName(one)],
    ]);
  };
  // Only tables of one schema take part. If customers exchanged names with archive.orders, there
  // would be two tables called orders beside each other.
  const siblings = model.collections?.filter(({ bucketId }) => bucketId === model.collections?.[0]?.bucketId);
  store.dispatch(renameItems({ category: 'collection', fieldKeyword: 'collectionName', names: exchange(siblings) }));
  for (const { id, properties } of model.collections ?? []) {
    const columns = properties?.filter(({ name, containerLevelKey }) => name && !containerLevelKey);
    const changes = [...exchange(columns)].map(([field, value]) => ({ path: [id, field], value }));
    store.dispatch(renameFields(changes, 'name'));
  }
  return store.getState().mainModel;
};

/** Without what the application notes of names and of the source. Where definitions are used is counted again. */
const withoutNotes = (model: Model): Model => {
  const strip = <Item extends object>(item: Item): Item => omit<object>(item, notes) as Item;
  return mapFields({ ...strip(model), collections: model.collections?.map(strip) }, strip);
};

const notes = ['quorvelanMeta', 'error', 'definitionRefs'];

/**
 * Unlike withoutNotes, this keeps the notes, and it makes the order of keywords count too. One
 * value to a line lets a failure point at the place.
 */
const write = (model: Model): readonly string[] => JSON.stringify(model, null, 1).split('\n');

/**
 * Recognizes the check by its text, so a model in which that expression has been edited has no
 * such table.
 */
const findChecked = ({ collections }: Model): Id | undefined =>
  collections?.find((entity) => JSON.stringify(entity).includes('credit >= 0'))?.id;

/** The window shows such tables and fields as errors. Nobody can tell which of them a source means. */
const hasNamesakes = (model: Model): boolean => /"(?:name|collectionName)":"duplicate"/.test(JSON.stringify(model));

/**
 * Here the polyglot target and those that can't be derived take part as well.
 */
const readAgain = [...targets.values()].flatMap((target) =>
  seeds.map((seed) => ({ link: target.target.link, target, seed })),
);

test.each(readAgain)(
  'what a person has made of a $link model outlasts reading its source again (seed $seed)',
  async ({ target, seed }) => {
    let night = 10;
    const readScript = async (model: Model, text: string): Promise<Model> => {
      const result = await readText(readDdl, { text, target, options: { dialect: 'postgres' } });
      // Each reading gets a file name with a new number, beginning with 11, so no script comes
      // under the path of an earlier one.
      night += 1;
      const name = text === extract ? 'extract' : 'shop';
      return mergeFile(target, model, { path: `${name}-2026-12-${night}.sql`, format: 'ddl', result });
    };
    const [ofDatabase, script, changed] = [writeShop(true), writeShop(false), writeShop(false, 1)];
    const readSchema = (model: Model): Promise<Model> => mergeOrder(target, model, orderSchema);
    // The schema has no SQL text, and undefined is what makes read turn to readSchema below.
    const readers = { database: ofDatabase, script, schema: undefined };
    for (const [source, text] of Object.entries(readers)) {
      const pick = createPicker(seed);
      const read = (model: Model, again = text) => (again ? readScript(model, again) : readSchema(model));
      const first = await read(getEmptyModel(target));
      // After these edits, names are exchanged and a column may change its table. The names in the
      // model then no longer agree with those in the source, so the merge can't match by the
      // present names alone.
      const changedInPlace = editRandomly(first, { target, pick, names: editsInPlace, steps: 20 });
      const edited = dragColumn(target, exchangeNames(target, changedInPlace, pick), pick);
      if (hasNamesakes(edited)) continue;
      const again = await read(edited);
      // Apart from notes, reading an unchanged source has to leave the edited model as it was: no
      // old name comes back and no dragged column appears a second time.
      expect(withoutNotes(again), source).toEqual(withoutNotes(edited));
      // Whoever reads a source every night would commit something every night.
      expect(write(await read(again)), `The ${source} once more`).toEqual(write(again));
      // The schema is followed by documents instead of scripts. They may add fields, but the ids
      // of references and of the alternative's field have to stay the same.
      if (source === 'schema') {
        const sampled = await mergeOrder(target, again, orderDocuments);
        expect(listKept(sampled, again), 'Documents undo neither references nor choices').toEqual(listKept(again));
        continue;
      }

      // The scripts take turns on one model, each following the result of the one before. The
      // unnamed one mustn't remove or double constraints that have names, and the extract, which
      // lacks keys, checks, indexes and a whole table, mustn't delete any of them.
      const other = await read(edited, script);
      expect(withoutNotes(other), `The script after the ${source}`).toEqual(withoutNotes(edited));
      expect(withoutNotes(await read(other)), `The ${source} after the script`).toEqual(withoutNotes(edited));
      const shared = await read(other, extract);
      expect(withoutNotes(shared), `An extract after the ${source}`).toEqual(withoutNotes(edited));
      expect(withoutNotes(await read(shared)), `The ${source} after the extract`).toEqual(withoutNotes(edited));
      expect(write(await read(shared, extract)), 'The extract once more').toEqual(write(shared));
      const print = (model: Model): string => JSON.stringify(withoutNotes(model), null, 1);
      const expected = print(edited).replaceAll('credit >= 0', 'credit >= 1');
      // One that has gone along with its column to another table is only named.
      const [before, now] = [first, edited].map(findChecked);
      // If the check is still in the table where the first reading put it, a new limit in the
      // script has to arrive, and nothing else may change. The expected text is therefore the
      // edited model with 0 replaced by 1.
      if (now && now === before) expect(print(await read(shared, changed))).toEqual(expected);
    }
  },
);
