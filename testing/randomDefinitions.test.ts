/*
 * Reads JSON schemas into models that people have edited, and checks what merging them again does.
 * The first two tests use four definitions that refer to each other at random, and compare
 * outlines. The last two write three equal trees of places, let `shareDefinitions` turn some of
 * them into uses of one definition, and then merge the schema with a field renamed or with new
 * limits. Each test runs through many seeds and gives the seed as the message of a failure.
 */
import { expect, test } from 'vitest';
import { mapValues } from '../common/records.ts';
import { jsonTarget } from '../config/builtInTargets.ts';
import type { TreeItem } from '../model/field.ts';
import type { IdPath } from '../model/ids.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { changeItemAt } from '../modelling/edits/changeItemAt.ts';
import { replaceReferenceByAttributes } from '../modelling/edits/referenceUse.ts';
import { pick as pickKeys } from '../model/objects.ts';
import { getEmptyModel } from '../modelling/items/newEntities.ts';
import { getItemByPath, isReference } from '../modelling/navigation.ts';
import { getShownDefinition } from '../modelling/references/chains.ts';
import { replaceByDefinition } from '../ui/editing/fields/addReferences.ts';
import { convertToDefinition } from '../ui/editing/fields/convertToDefinition.ts';
import { changeFieldBusinessName } from '../ui/editing/fields/fieldNames.ts';
import type { WindowServices } from '../ui/store/services.ts';
import { createWindowStore } from '../ui/store/store.ts';
import { createPicker, listSeeds } from './edits/chance.ts';
import { targetsOfRandomModels as targets } from './edits/createRandomModel.ts';
import { mergeOrder, readOrder } from './mergeFile.ts';
import { outlineParts } from './outlineParts.ts';

type Pick = ReturnType<typeof createPicker>;
type Schema = Readonly<Record<string, unknown>>;
type Fields = Readonly<Record<string, Schema>>;

const names = ['customer', 'address', 'account', 'country'];
const refer = (name: string): Schema => ({ $ref: `#/definitions/${name}` });
/**
 * Every definition has to have a field `name`, as `createDefinitions` gives it, for `required` to
 * make sense.
 */
const objectOf = (properties: Fields): Schema => ({ type: 'object', properties, required: ['name'] });

/** Each definition may use any other, and itself. */
const createDefinitions = (pick: Pick): Readonly<Record<string, Fields>> =>
  Object.fromEntries(
    names.map((name) => {
      const [one, other] = [refer(pick(names)), refer(pick(names))];
      const list = { type: 'array', items: other };
      return [name, { name: { type: 'string' }, ...pick<Fields>([{}, { one }, { list }, { one, list }]) }];
    }),
  );

/**
 * Two properties use `customer`, so that at least one definition has more than one use, whatever
 * the random ones refer to.
 */
const createSchema = (definitions: Readonly<Record<string, Schema>>): Schema => ({
  $schema: 'http://json-schema.org/draft-07/schema#',
  type: 'object',
  properties: { buyer: refer('customer'), payer: refer('customer'), to: refer('address') },
  definitions,
});

/**
 * The version is that of the `$schema` in the schemas below.
 */
const empty = { ...getEmptyModel(jsonTarget), dbVersion: 'draft-07' };

/**
 * Expects the definitions within the first collection, so it works for models that a schema with
 * definitions has been read into.
 */
const outline = ({ collections }: Model): readonly string[] =>
  outlineParts({ collections: collections!, definitions: collections![0]!.definitions!.properties! });

/**
 * Gives the paths of all fields below the item, parents before their children, but not that of the
 * item itself. A field f with a child c under [r] gives [r, f] and [r, f, c].
 */
const listPaths = (item: TreeItem, path: IdPath): readonly IdPath[] =>
  (item.properties ?? []).flatMap((field) => [[...path, field.id], ...listPaths(field, [...path, field.id])]);

/** Puts the content of a definition in place of a reference, and renames a field there. */
const openOne = (model: Model, pick: Pick): Model => {
  // Definitions are taken out of the root and listed under a path of their own, so that references
  // within definitions can be opened too.
  const [{ id, definitions, ...order }] = model.collections as [TreeItem];
  const paths = [...listPaths({ id, ...order }, [id]), ...listPaths(definitions!, [id, definitions!.id])];
  const path = pick(paths.filter((each) => isReference(getItemByPath(model, each))));
  const opened = replaceReferenceByAttributes(jsonTarget, model, path);
  // The field is looked up in the new model, because it stands at this path only since the
  // reference was replaced.
  const [name] = getItemByPath(opened, path)!.properties!;
  // Choosing "name" can leave the field as it was, so putting in place without renaming is covered
  // as well.
  return changeItemAt(opened, [...path, name!.id], (item) => ({ ...item, name: pick(['name', 'title']) }));
};

test('an unchanged schema changes nothing, whatever people have put in place and renamed', async () => {
  for (const seed of listSeeds(40)) {
    const pick = createPicker(seed);
    const schema = createSchema(mapValues(createDefinitions(pick), objectOf));
    const read = await mergeOrder(jsonTarget, empty, schema);
    // The letters mean nothing; their number says how often `openOne` runs, each time on the
    // result of the time before.
    const edited = pick([['a'], ['a', 'b'], ['a', 'b', 'c']]).reduce((model) => openOne(model, pick), read);
    expect(outline(await mergeOrder(jsonTarget, edited, schema)), String(seed)).toEqual(outline(edited));
  }
});

test('a schema that writes out its definitions in each other is read once', async () => {
  for (const seed of listSeeds(40)) {
    const pick = createPicker(seed);
    const definitions = createDefinitions(pick);
    // Writes out one level. The references inside the copied definition stay, so one that uses
    // itself doesn't lead to endless nesting. Arrays have no `$ref` of their own and are kept.
    const writeOut = (field: Schema): Schema => {
      const name = names.find((each) => field['$ref'] === refer(each)['$ref']);
      return name && pick([true, false]) ? objectOf(definitions[name]!) : field;
    };
    const inPlace = mapValues(definitions, (fields) => objectOf(mapValues(fields, writeOut)));
    const read = await mergeOrder(jsonTarget, empty, createSchema(mapValues(definitions, objectOf)));
    const next = await mergeOrder(jsonTarget, read, createSchema(inPlace));
    // The first reading in this form may still change the model. Reading the same once more must
    // not.
    expect(outline(await mergeOrder(jsonTarget, next, createSchema(inPlace))), String(seed)).toEqual(outline(next));
  }
});

/**
 * Nine places on three levels, such as home, home.geo and home.geo.at. Each gets one text below:
 * home.name, home.geo.name and home.geo.at.lat.
 */
const places = ['home', 'office', 'site'].flatMap((name) => [name, `${name}.geo`, `${name}.geo.at`]);
const leaves = places.map((name) => `${name}.${name.endsWith('at') ? 'lat' : 'name'}`);

/** Three documents that are alike but for these limits. */
const writePlaces = (limits: ReadonlyMap<string, number>): Schema => {
  const text = (path: string): Schema => ({ type: 'string', ...(limits.has(path) && { maxLength: limits.get(path) }) });
  const write = (path: string): Schema => ({
    type: 'object',
    properties: Object.fromEntries(
      [...places, ...leaves].flatMap((each) => {
        // Keeps direct children. For "home." the path home.geo leaves [geo] and is taken, while
        // home.geo.at leaves [geo, at] and is written one level deeper. The dot at the end keeps a
        // place from matching itself.
        const [name = '', ...others] = each.startsWith(path) ? each.slice(path.length).split('.').filter(Boolean) : [];
        if (!name || others.length > 0) return [];
        return [[name, leaves.includes(each) ? text(each) : write(`${each}.`)]];
      }),
    ),
  });
  return { $schema: 'http://json-schema.org/draft-07/schema#', ...write('') };
};

/** A person makes a definition of what stands in one place, and uses it in others. */
const shareDefinitions = (pick: Pick, read: Model) => {
  const preloadedState = { targets, mainModel: read, layout: emptyLayout };
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, preloadedState });
  const show = (field: TreeItem): TreeItem => getShownDefinition(getState().mainModel, field);
  // Turns names into a path of ids in the current state, so it has to be called again after each
  // change.
  const find = (path: string): IdPath => {
    let [item] = getState().mainModel.collections as [TreeItem];
    const ids = [item.id];
    for (const name of path.split('.')) {
      // Below a reference the path goes on through the definition, whose id is part of it. This is
      // done before a step down, so a path that ends at a reference stays at the reference and
      // doesn't enter its definition.
      if (isReference(item)) ids.push((item = show(item)).id);
      ids.push((item = item.properties!.find((each) => each.name === name)!).id);
    }
    return ids;
  };
  for (const _ of pick([[1], [1, 2]])) {
    const depth = pick([0, 1, 2]);
    const alike = places.filter((path) => path.split('.').length === depth + 1);
    const first = pick(alike);
    const others = alike.filter((path) => path !== first);
    const { mainModel } = getState();
    // Places that already use a definition can't be made into one again, so a second round may do
    // nothing.
    if (alike.some((path) => isReference(getItemByPath(mainModel, find(path))))) continue;
    dispatch(convertToDefinition({ path: find(first) }));
    // Read from the state after the conversion, which has put a reference where the content was.
    const { refIdPath = [] } = getItemByPath(getState().mainModel, find(first))!;
    // With the shorter list, one of the three places keeps its own content.
    for (const path of pick([others, others.slice(1)]))
      dispatch(replaceByDefinition({ path: find(path), refIdPath, refType: 'model' }));
  }
  return { dispatch, getState, find };
};

test('fields that people rename in a definition are no others where they have used it since', async () => {
  for (const seed of listSeeds(60)) {
    const pick = createPicker(seed);
    const schema = writePlaces(new Map());
    const { dispatch, getState, find } = shareDefinitions(pick, await mergeOrder(jsonTarget, empty, schema));
    // The path is found before the name changes. Afterwards `find` would no longer get there by
    // the old name.
    dispatch(changeFieldBusinessName({ path: find(pick([...places, ...leaves])), value: 'ours' }));
    const { mainModel } = getState();
    const { model, returnedNames } = await readOrder(jsonTarget, mainModel, schema);
    expect(returnedNames, String(seed)).toEqual([]);
    expect(pickKeys(model, ['collections', 'definitions']), String(seed)).toEqual(
      pickKeys(mainModel, ['collections', 'definitions']),
    );
  }
});

test('what a schema says anew of one use of a definition, it says of no other', async () => {
  for (const seed of listSeeds(60)) {
    const pick = createPicker(seed);
    const read = await mergeOrder(jsonTarget, empty, writePlaces(new Map()));
    const { getState } = shareDefinitions(pick, read);
    // A later draw of the same leaf replaces the earlier one, so there are one to three limits.
    const limits = new Map([1, 2, 3].map((length) => [pick(leaves), length]));
    const { mainModel } = getState();
    const next = await mergeOrder(jsonTarget, mainModel, writePlaces(limits));
    const ofOther = await mergeOrder(jsonTarget, mainModel, writePlaces(limits));
    // Merging the same schema into the same model twice has to give the same collections.
    expect(ofOther.collections, String(seed)).toEqual(next.collections);
    // Follows references, so the fields of a definition are listed under each place that uses it.
    // A limit that had reached the shared definition would appear under paths that the schema
    // doesn't limit.
    const listLimits = (item: TreeItem, above = ''): readonly string[] => {
      const { maxLength, properties = [] } = getShownDefinition(next, item) as TreeItem & { maxLength?: number };
      return [
        ...(maxLength ? [`${above} ${maxLength}`] : []),
        ...properties.flatMap((field) => listLimits(field, above ? `${above}.${field.name}` : field.name)),
      ];
    };
    const told = [...limits].map(([path, length]) => `${path} ${length}`);
    expect(listLimits(next.collections![0]!).toSorted(), String(seed)).toEqual(told.toSorted());
  }
});
