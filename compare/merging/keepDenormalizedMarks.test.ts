/*
 * Checks that embedding isn't repeated after a merge. The example shop is denormalized on one side
 * and edited on the other, both are merged, and the result is denormalized again. If the number of
 * relationships stays the same then, the marks of what was embedded have come through the merge.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { denormalize } from '../../modelling/denormalization/denormalize.ts';
import { planDenormalization } from '../../modelling/denormalization/plan.ts';
import { createModelSource } from '../../modelling/lineage/sources.ts';
import { shopLayout as layout, shopModel } from '../../testing/exampleShop.ts';
import { compareModelObjects } from '../visual/compareModels.ts';
import { compareWithBase } from './compareWithBase.ts';
import { mergeModels } from './mergeModels.ts';

const embed = (model: Model, twoWayReferencing = true): Model => {
  const plan = planDenormalization({
    target,
    model,
    modelSource: createModelSource('denormalization'),
    entityIds: new Set(['customers', 'orders']),
    favorEmbedding: 'array',
    cascadingLevels: 1,
    twoWayReferencing,
  });
  return atOnce(denormalize(plan));
};

// The other person has only renamed the model, so the embedding comes from one side alone. Both
// orders of the sides are tried.
test('what one of two people has embedded isn’t embedded once more after their merge', () => {
  const [one, other] = [embed(shopModel), { ...shopModel, modelName: 'Market' }].map((model) => ({ model, layout }));
  for (const sides of [
    { left: one!, right: other! },
    { left: other!, right: one! },
  ]) {
    const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, { model: shopModel, layout }));
    const { model } = atOnce(mergeModels(comparison, decisions));
    expect(model.relationships?.length).toBeGreaterThan(1);
    expect(embed(model).relationships).toHaveLength(model.relationships!.length);
  }
});

test('a relationship that one person deletes by embedding, and the other one keeps, isn’t embedded again', () => {
  // The kept side describes the field and the relationships, so the other side's deletion meets a
  // change and the relationship can stay.
  const describe = <Item extends object>(item: Item): Item => ({ ...item, description: 'Needed' });
  const kept = {
    ...mapFields(shopModel, (each) => (each.id === 'buyer' ? describe(each) : each)),
    relationships: shopModel.relationships!.map(describe),
  };
  const sides = { left: { model: kept, layout }, right: { model: embed(shopModel, false), layout } };
  const request = { target, ...sides };
  // The second comparison has no base and no decisions. `keepDenormalizedMarks` takes the other
  // side's relationships as the former ones when it has no base.
  for (const { comparison, decisions } of [
    atOnce(compareWithBase(request, { model: shopModel, layout })),
    { comparison: atOnce(compareModelObjects(request)), decisions: new Map() },
  ]) {
    const { model } = atOnce(mergeModels(comparison, decisions));
    // Without `places` in the merged model, the equal count below would prove nothing about it.
    expect(model.relationships?.map(({ id }) => id)).toContain('places');
    expect(embed(model, false).relationships).toHaveLength(model.relationships!.length);
  }
});
