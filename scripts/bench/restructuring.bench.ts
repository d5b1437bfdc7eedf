/*
 * Measures embedding related entities in each other and dividing them again. `embed` plans and
 * performs a denormalization for all entities of a model, and `time` runs it once. The number of
 * relationships in the result stands beside the time, so that a change in the outcome shows up
 * too.
 */
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { denormalize } from '../../modelling/denormalization/denormalize.ts';
import type { EmbeddingKind } from '../../modelling/denormalization/embeddings.ts';
import { planDenormalization } from '../../modelling/denormalization/plan.ts';
import { createModelSource } from '../../modelling/lineage/sources.ts';
import { normalize } from '../../modelling/normalization/normalize.ts';
import { withRelationships } from '../../modelling/relationships/fieldLinks.ts';
import { createJoinedModel } from '../../testing/joinedModel.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { formatTime, type Measure } from './measure.ts';

const time = (work: () => Pick<Model, 'relationships'>): string => {
  const start = performance.now();
  const { relationships = [] } = work();
  return `${formatTime(performance.now() - start)} (${relationships.length} relationships)`;
};

/**
 * Planning is part of the measured time. All entities are selected, so the plan isn't limited to
 * some of them.
 */
const embed = (model: Model, favorEmbedding: EmbeddingKind, cascadingLevels = 1): string =>
  time(() =>
    atOnce(
      denormalize(
        planDenormalization({
          target: mongoDbTarget,
          model,
          modelSource: createModelSource('denormalization'),
          entityIds: new Set(model.collections?.map(({ id }) => id)),
          favorEmbedding,
          cascadingLevels,
          twoWayReferencing: false,
        }),
      ),
    ),
  );

/** Divides the relationships into short chains. Only the ends of chains are embedded, so these are the most work. */
const splitIntoShortChains = (model: Model): Model => {
  // Looks up places in a map, since searching the list for each relationship would take quadratic
  // time.
  const places = new Map(model.collections?.map(({ id }, place) => [id, place]));
  const kept = model.relationships?.filter(({ parentCollection = '', childCollection = '' }) => {
    const [parent = 0, child = 0] = [places.get(parentCollection), places.get(childCollection)];
    // Keeps links to the entity three places on, unless the child is among the first three of
    // nine. So 0 → 3 → 6 is a chain, while 6 → 9 is dropped because 9 % 9 = 0, and 9 → 12 → 15 is
    // the next.
    return child - parent === 3 && child % 9 >= 3;
  });
  return withRelationships(model, kept ?? []);
};

export const measures: readonly Measure[] = [
  ...[800, 5000].map((count) => ({
    name: `restructuring ${count} entities (goal: linear)`,
    run: async () => {
      const { model } = createLargeModel(count);
      const { collections, relationships } = model;
      const chained = splitIntoShortChains(model);
      // Normalizing uses the model with all its relationships, not the chains. It runs before both
      // embeddings, although it comes last in the text.
      const normalizing = time(() => normalize({ target: mongoDbTarget, model, collections, relationships }));
      return `${embed(chained, 'document')} as documents, ${embed(chained, 'array')} as arrays, ${normalizing} to normalize`;
    },
  })),
  {
    name: 'denormalizing 30 entities that all refer to each other, over 10 levels',
    run: async () => {
      const names = Array.from({ length: 30 }, (_, index) => `entity${index}`);
      // Pairs each name with all 30, itself included, which gives 900 relationships such as
      // "entity0>entity1".
      return embed(
        createJoinedModel(names.flatMap((parent) => names.map((child) => `${parent}>${child}`))),
        'document',
        10,
      );
    },
  },
];
