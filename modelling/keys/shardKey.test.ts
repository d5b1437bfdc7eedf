/*
 * Checks that renaming a field rewrites the shard key only when the key held that field's old
 * name.
 */
import { expect, it } from 'vitest';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { renameInShardKey } from './shardKey.ts';

const withNames = (first: string, second: string) =>
  modelOf([
    entity('orders', [field('a', 'string', { name: first }), field('b', 'string', { name: second })], {
      sharding: { key: 'town', hashed: true },
    }),
  ]);

it('the shard key follows its own field, and no other', () => {
  const before = withNames('town', 'zip');

  // Field a was town, which the key names, so the key becomes city; b was zip, so town stays.
  expect([
    renameInShardKey(withNames('city', 'zip'), before, ['orders', 'a']).collections?.[0]?.sharding,
    renameInShardKey(withNames('town', 'code'), before, ['orders', 'b']).collections?.[0]?.sharding,
  ]).toEqual([
    { key: 'city', hashed: true },
    { key: 'town', hashed: true },
  ]);
});
