/*
 * Times basic operations on a JSON model in which thousands of references use shared definitions.
 * The same sample is built in two sizes, and each operation runs for every use of a definition in
 * both, which shows whether its cost grows with the model. A use holds a reference and the path
 * through it to a field, from which the operations take what they need. Two further measures cover
 * unique names and the renaming of a definition.
 */
import { jsonTarget } from '../../config/builtInTargets.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, ReferenceType } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getItemById } from '../../modelling/fieldIndex.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import { getNewEntity } from '../../modelling/items/newEntities.ts';
import { getField, getReference } from '../../modelling/items/newFields.ts';
import { getDefinitionByReference, getItemByPath } from '../../modelling/navigation.ts';
import { getParentEntityData } from '../../modelling/owners.ts';
import { resolveEntityReferenceDiff } from '../../modelling/references/polyglot.ts';
import { updateReferenceNames } from '../../modelling/references/referenceNames.ts';
import { medianTime, type Measure } from './measure.ts';

const definitionCount = 2000;
const usesPerDefinition = 10;
/**
 * The number of references must be a multiple of this: 20,000 fill 1000 entities, and 5000 in the
 * small sample fill 250.
 */
const referencesPerEntity = 20;

interface Use {
  readonly reference: Field;
  /** The path to a field of the definition, through the reference. */
  readonly path: IdPath;
}

interface Sample {
  readonly model: Model;
  readonly uses: readonly Use[];
}

/**
 * Half of the definitions belong to the model. The others belong to a polyglot model, and each of their uses has a
 * difference.
 */
const createSample = (count: number): Sample => {
  const definitions = Array.from({ length: count }, (_, index) => createDefinition(index));
  const isPolyglot = (index: number): boolean => index % 2 === 1;
  const references = Array.from({ length: count * usesPerDefinition }, (_, use): Field => {
    // As 7 shares no factor with 500 or 2000, every definition is used exactly ten times. The
    // count is even, so odd uses get odd definitions: use 3 gets number 21, a polyglot one. Each
    // entity thus has ten references of both kinds.
    const index = (use * 7) % count;
    return createUse(use, index, isPolyglot(index) ? 'vodaravo' : 'model');
  });
  const collections = Array.from({ length: references.length / referencesPerEntity }, (_, index): Entity => {
    // Entity 1 gets the references 20 to 39.
    const properties = references.slice(index * referencesPerEntity, (index + 1) * referencesPerEntity);
    return { id: `entity-${index}`, collectionName: `entity_${index}`, type: 'object', properties };
  });

  // The ids of the two blocks must be the ones that createUse writes into refIdPath.
  const model: Model = {
    id: 'model',
    appTarget: 'JSON',
    modelName: `${count} definitions`,
    collections,
    definitions: { id: 'model-block', properties: definitions.filter((_, index) => !isPolyglot(index)) },
    vodaravoDefinitions: { id: 'vodaravo-block', properties: definitions.filter((_, index) => isPolyglot(index)) },
  };
  // The path goes through the entity, the reference and the definition to a field. For
  // definition-21 it ends with definition-21-5, so a definition needs at least six fields.
  const uses = collections.flatMap(({ id, properties = [] }) =>
    properties.map((reference) => ({ reference, path: [id, reference.id, reference.ref ?? '', `${reference.ref}-5`] })),
  );
  return { model, uses };
};

const createDefinition = (index: number): Definition => ({
  id: `definition-${index}`,
  type: 'document',
  childType: 'object',
  name: `Definition_${index}`,
  properties: Array.from({ length: 10 }, (_, field): Field => {
    return { id: `definition-${index}-${field}`, type: 'string', name: `field_${field}` };
  }),
});

/**
 * For use 3 of definition 21 the $ref is "#external/definitions/Definition_21". Its difference is
 * a description of the same field that the path leads to, so resolving it has something to change.
 */
const createUse = (use: number, index: number, refType: ReferenceType): Field => ({
  ...getReference({
    $ref: `#${refType === 'model' ? 'model' : 'external'}/definitions/Definition_${index}`,
    refIdPath: ['model', `${refType}-block`, `definition-${index}`],
    refType,
    id: `reference-${use}`,
    name: `use_${use}`,
  }),
  ...(refType === 'vodaravo' && {
    referenceDiff: { properties: [{ id: `definition-${index}-5`, description: 'Here only' }] },
  }),
});

/**
 * Provides the siblings of a new field or reference. This search is part of their measured time.
 */
const entityOf = ({ model }: Sample, { path }: Use): Entity | undefined =>
  indexById(model.collections).get(path[0] ?? '');

/** The operations that run for each use of a definition. */
const operations: Readonly<Record<string, (sample: Sample, use: Use) => unknown>> = {
  'a field inside of a reference, by its path': ({ model }, { path }) => getItemByPath(model, path),
  'an item of the model, by its id': ({ model }, { reference }) => getItemById(model, reference.id),
  'whose differences a change belongs to': ({ model }, { path }) => getParentEntityData(model, path),
  'the definition of a reference': ({ model }, { reference }) => getDefinitionByReference(reference, model, 'shown'),
  'a definition with the differences of a reference': ({ model }, { reference }) =>
    resolveEntityReferenceDiff({ model, reference }),
  'a new field': (sample, use) =>
    getField({ target: jsonTarget, type: 'string', siblings: entityOf(sample, use)?.properties ?? [] }),
  'a new entity': ({ model }) => getNewEntity({ target: jsonTarget, siblings: model.collections ?? [] }),
  'a new reference': (sample, use) =>
    getReference({
      $ref: use.reference.$ref ?? '',
      refIdPath: use.reference.refIdPath ?? [],
      refType: 'model',
      siblings: entityOf(sample, use)?.properties ?? [],
    }),
};

/** Returns the time of one call, after all have run once. */
const measureEach = (sample: Sample, operation: (sample: Sample, use: Use) => unknown): number => {
  // This round isn't timed. What it caches for the model is there for the rounds below, so the
  // result doesn't include building an index.
  for (const use of sample.uses) operation(sample, use);
  const rounds = Array.from({ length: 5 }, () => {
    const start = performance.now();
    for (const use of sample.uses) operation(sample, use);
    // Converts milliseconds for all uses to microseconds for one: 40 ms for 20,000 uses are 2 µs.
    return ((performance.now() - start) * 1000) / sample.uses.length;
  });
  // The middle one of the five rounds, so that a single disturbed round doesn't matter.
  return rounds.toSorted((a, b) => a - b)[2] ?? 0;
};

/**
 * The small sample comes first. The lines that take the samples and their times apart rely on that
 * order.
 */
const samples = [definitionCount / 4, definitionCount].map(createSample);
const [, large] = samples;

export const measures: readonly Measure[] = [
  ...Object.entries(operations).map(([name, operation]) => ({
    name,
    run: async () => {
      // An operation that finds things by an index takes about the same time in both samples. One
      // that searches the whole model takes about four times as long in the large one.
      const [small = 0, full = 0] = samples.map((sample) => measureEach(sample, operation));
      return `${full.toFixed(2)} µs each (${small.toFixed(2)} µs in a quarter of the model)`;
    },
  })),
  {
    name: `${definitionCount * usesPerDefinition} names that are all the same at first`,
    run: () =>
      medianTime(() => {
        // A new checker for each run, since it would otherwise know the names of the run before.
        // If every name were tried from the first number on, 20,000 of them would need about 200
        // million attempts.
        const getName = createNameChecker({ fieldKeyword: 'name', siblings: [] });
        for (let count = 0; count < definitionCount * usesPerDefinition; count += 1) getName('field');
      }),
  },
  {
    name: 'another name for a definition in all references to it',
    // Ten references use this definition, among the 20,000 of the model. It has an even number, so
    // it belongs to the model itself.
    run: () => medianTime(() => large && updateReferenceNames(large.model, new Set(['definition-0']))),
  },
];
