/*
 * Random models of nested objects and choices are written as JSON Schema and put to two tests. In
 * the first, a sample document made from the model must have no violations of the schema. In the
 * second, the schema is read back into the model, which must come out with the same collections
 * and definitions. The seed stands in each failure message, so that one case can be run alone.
 */
import { expect, test } from 'vitest';
import { jsonTarget as target } from '../config/builtInTargets.ts';
import { jsonSchemaDrafts } from '../config/descriptors/jsonSchemaDrafts.ts';
import { readJson } from '../formats/documents/readFile.ts';
import type { JsonSchema } from '../formats/jsonSchema/jsonSchema.ts';
import { toPlainJson } from '../formats/jsonSchema/texts.ts';
import { convertEntityToJsonSchema, type DefinitionsRender } from '../formats/jsonSchema/writeSchema.ts';
import { getSampleDocument } from '../formats/samples/sampleDocument.ts';
import type { ChoiceKind, Field } from '../model/field.ts';
import type { Model } from '../model/model.ts';
import { updateReferenceNames } from '../modelling/references/referenceNames.ts';
import { findViolations } from '../workers/sampleWorker/findViolations.ts';
import { entity, field, modelOf, referTo } from './documentModels.ts';
import { createPicker, listSeeds } from './edits/chance.ts';
import { mergeOrder, readOrder } from './mergeFile.ts';
import { readText } from './readText.ts';

type Pick = ReturnType<typeof createPicker>;

/** Messages that are made of definitions, as people draw them: a new object allows no other fields. */
const createMessages = (pick: Pick): Model => {
  const definitions: Field[] = [];
  let count = 0;
  const createId = (): string => `f${(count += 1)}`;
  // Choices are drawn only while `depth` is above 0. All variants in the last list are built
  // before one is picked, so `definitions` can also hold some that nothing refers to.
  const createObject = (kind: Field, depth: number): Partial<Field> => ({
    additionalProperties: pick([false, false, true]),
    properties: [
      kind,
      ...[1, 2].map(() => field(createId(), pick(['string', 'boolean']), { required: pick([true, false]) })),
      ...(depth > 0 ? pick([[], [createChoice(depth - 1)], [createChoice(depth - 1), createChoice(depth - 1)]]) : []),
    ],
  });
  const createChoice = (depth: number): Field => {
    const choice = pick<ChoiceKind>(['oneOf', 'anyOf', 'allOf']);
    // In oneOf and anyOf the three alternatives share this field name, each with its own id as the
    // only value allowed, which tells them apart. In allOf one value would have to equal three ids
    // at once, so the shared name isn't used there.
    const kindName = createId();
    const alternatives = [1, 2, 3].map((): Field => {
      const id = createId();
      const kind = field(createId(), 'string', {
        enum: [id],
        required: true,
        ...(choice !== 'allOf' && { name: kindName }),
      });
      const content = field(id, 'object', createObject(kind, depth));
      if (pick([true, false, false])) return { ...content, name: '', subschema: true };
      definitions.push(content);
      return referTo(id, createId(), { name: '', subschema: true });
    });
    return field(createId(), 'choice', { name: '', choice, properties: alternatives });
  };
  // With a depth of 1 the order may hold choices, but their alternatives hold none. Drawing it
  // also fills `definitions`, which the model takes below.
  const order = entity('order', [], createObject(field('eventId', 'string', { required: true }), 1) as object);
  return modelOf([order], {
    appTarget: 'JSON',
    dbVersion: pick(jsonSchemaDrafts),
    definitions: { id: 'definitions', type: 'definitions', properties: definitions },
  });
};

const write = (model: Model, definitionsRender: DefinitionsRender): JsonSchema =>
  convertEntityToJsonSchema({
    target,
    model,
    collection: model.collections![0]!,
    definitionsRender,
    schemaType: 'standard',
    removeIds: true,
  });

test('a sample fits the schema that is written of its model, whatever that is made of', async () => {
  for (const seed of listSeeds(150)) {
    const pick = createPicker(seed);
    const model = createMessages(pick);
    const schema = write(model, pick(['internal', 'resolved'] as const));
    const place = pick([0, 1, 2, 3, 4, 5]);
    const data = toPlainJson(await getSampleDocument({ target, model, collection: model.collections![0]!, place }));
    expect(findViolations({ schema, data }), `${seed}: ${JSON.stringify(schema)} ${JSON.stringify(data)}`).toEqual([]);
  }
});

test('reading such a schema again changes nothing, and definitions stay what they are', async () => {
  for (const seed of listSeeds(40)) {
    const pick = createPicker(seed);
    const render = pick(['internal', 'resolved'] as const);
    const drawn = updateReferenceNames(createMessages(pick));
    const schema = write(drawn, render);
    // Two choices of one kind become alternatives of a third.
    if (/[[,]\{"(?:all|any|one)Of"/.test(JSON.stringify(schema))) continue;
    const read = await readText(readJson, { text: JSON.stringify(schema), target });
    expect(read.warnings, String(seed)).toEqual([]);
    // The drawn model is merged with its own schema once, and only the second reading is held to
    // changing nothing.
    const known = await mergeOrder(target, drawn, schema);
    const { model, warnings, replaced } = await readOrder(target, known, write(known, render));
    // Here the schema written from the result has to equal the first one; the next two lines
    // compare the model itself, ids included.
    expect([write(model, render), warnings, replaced], String(seed)).toEqual([schema, [], []]);
    expect(model.collections, String(seed)).toEqual(known.collections);
    expect(model.definitions, String(seed)).toEqual(known.definitions);
  }
});
