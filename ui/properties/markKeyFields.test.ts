/*
 * Runs the marking on an entity as it was and as it is, and reads back the "unique" of its two
 * fields.
 */
import { expect, test } from 'vitest';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { markKeyFields } from './markKeyFields.ts';

test('a field is marked as long as one of its keys says so', () => {
  const descriptors = [
    {
      fieldKeyword: 'keys',
      fieldType: 'group',
      structure: [{ fieldKeyword: 'unique', fieldType: 'checkbox', setFieldPropertyBy: 'columns' }],
    },
  ];
  const properties = ['a', 'b'].map((id) => ({ id, name: id, type: 'string' }));
  const withKeys = (...keys: readonly { unique: boolean; columns: readonly { keyId: string }[] }[]) =>
    ({ id: 'entity', collectionName: 'entity', properties, keys }) as TreeItem;
  const [a, b] = [{ keyId: 'a' }, { keyId: 'b' }];

  // Only the new entity lies in the model; the old one serves to find which marks have changed.
  const mark = (before: TreeItem, entity: TreeItem) => {
    const model = { id: 'model', appTarget: 'X', modelName: 'X', collections: [entity] } as unknown as Model;
    const marked = markKeyFields({ model, descriptors, before, entity });
    return marked.collections?.[0]?.properties?.map((field) => field['unique']);
  };
  expect(mark(withKeys(), withKeys({ unique: true, columns: [a, b] }))).toEqual([true, true]);
  const both = withKeys({ unique: true, columns: [a, b] }, { unique: true, columns: [b] });
  const oneLess = withKeys({ unique: false, columns: [a, b] }, { unique: true, columns: [b] });
  // The first key no longer marks "a", which gets false. "b" is marked before and after by the
  // second key, so it isn't written, and stays undefined as the test's fields began.
  expect(mark(both, oneLess)).toEqual([false, undefined]);
});
