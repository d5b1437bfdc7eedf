/*
 * Flattens the offered tree into nested lists of name, pickability and children, so that one
 * comparison covers its order, its depth and what can be picked.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../../config/builtInTargets.ts';
import type { FieldNode } from '../../../modelling/picking/fieldNodes.ts';
import { shopModel } from '../../../testing/exampleShop.ts';
import { offerEntities } from './offerEntities.ts';

test('entities can be picked, with or without a container, and neither containers nor fields', () => {
  const [customers, orders] = shopModel.collections!;
  // Without a bucketId the second entity stands in no container, so it has to come up as a root
  // beside "sales".
  const collections = [customers!, { ...orders!, bucketId: undefined }];
  const { roots, canPick } = offerEntities({ target, model: { ...shopModel, collections } });
  const list = (nodes: readonly FieldNode[]): readonly unknown[] =>
    nodes.map((node) => [node.name, canPick(node), ...list(node.getChildren())]);

  expect(list(roots)).toEqual([
    ['sales', undefined, ['customers', true]],
    ['orders', true],
  ]);
});
