import { expect, test } from 'vitest';
import { mapValues } from '../common/records.ts';
import { jsonTarget } from '../config/builtInTargets.ts';
import type { TreeItem } from '../model/field.ts';
import type { IdPath } from '../model/ids.ts';
import type { Model } from '../model/model.ts';
import { changeItemAt } from '../modelling/edits/changeItemAt.ts';
import { replaceReferenceByAttributes } from '../modelling/edits/referenceUse.ts';
import { getEmptyModel } from '../modelling/items/newEntities.ts';
import { getItemByPath, isReference } from '../modelling/navigation.ts';
import { createPicker, listSeeds } from './edits/chance.ts';
import { mergeOrder } from './mergeFile.ts';
import { outlineParts } from './outlineParts.ts';

type Pick = ReturnType<typeof createPicker>;
type Schema = Readonly<Record<string, unknown>>;
type Fields = Readonly<Record<string, Schema>>;

const names = ['customer', 'address', 'account', 'country'];
const refer = (name: string): Schema => ({ $ref: `#/definitions/${name}` });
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

const createSchema = (definitions: Readonly<Record<string, Schema>>): Schema => ({
  $schema: 'http://json-schema.org/draft-07/schema#',
  type: 'object',
  properties: { buyer: refer('customer'), payer: refer('customer'), to: refer('address') },
  definitions,
});

const empty = { ...getEmptyModel(jsonTarget), dbVersion: 'draft-07' };

const outline = ({ collections }: Model): readonly string[] =>
  outlineParts({ collections: collections!, definitions: collections![0]!.definitions!.properties! });

const listPaths = (item: TreeItem, path: IdPath): readonly IdPath[] =>
  (item.properties ?? []).flatMap((field) => [[...path, field.id], ...listPaths(field, [...path, field.id])]);

/** Puts the content of a definition in place of a reference, and renames a field there. */
const openOne = (model: Model, pick: Pick): Model => {
  const [{ id, definitions, ...order }] = model.collections as [TreeItem];
  const paths = [...listPaths({ id, ...order }, [id]), ...listPaths(definitions!, [id, definitions!.id])];
  const path = pick(paths.filter((each) => isReference(getItemByPath(model, each))));
  const opened = replaceReferenceByAttributes(jsonTarget, model, path);
  const [name] = getItemByPath(opened, path)!.properties!;
  return changeItemAt(opened, [...path, name!.id], (item) => ({ ...item, name: pick(['name', 'title']) }));
};

test('an unchanged schema changes nothing, whatever people have put in place and renamed', async () => {
  for (const seed of listSeeds(40)) {
    const pick = createPicker(seed);
    const schema = createSchema(mapValues(createDefinitions(pick), objectOf));
    const read = await mergeOrder(jsonTarget, empty, schema);
    const edited = pick([['a'], ['a', 'b'], ['a', 'b', 'c']]).reduce((model) => openOne(model, pick), read);
    expect(outline(await mergeOrder(jsonTarget, edited, schema)), String(seed)).toEqual(outline(edited));
  }
});

test('a schema that writes out its definitions in each other is read once', async () => {
  for (const seed of listSeeds(40)) {
    const pick = createPicker(seed);
    const definitions = createDefinitions(pick);
    const writeOut = (field: Schema): Schema => {
      const name = names.find((each) => field['$ref'] === refer(each)['$ref']);
      return name && pick([true, false]) ? objectOf(definitions[name]!) : field;
    };
    const inPlace = mapValues(definitions, (fields) => objectOf(mapValues(fields, writeOut)));
    const read = await mergeOrder(jsonTarget, empty, createSchema(mapValues(definitions, objectOf)));
    const next = await mergeOrder(jsonTarget, read, createSchema(inPlace));
    expect(outline(await mergeOrder(jsonTarget, next, createSchema(inPlace))), String(seed)).toEqual(outline(next));
  }
});
