/*
 * Checks that a value chosen from a list elsewhere in the model stays in step with that list. The
 * tests share one small model and spread it into a new object where they need more, so none
 * changes what another reads. They start with clearing a reference whose row is gone, go on to
 * finding rows by a source path, and end with whole edits, where copying a container or changing
 * it has to adjust the value in a field.
 */
import type { Extended } from '../../model/field.ts';
import type { Container } from '../../model/container.ts';
import { getProperty } from '../../model/objects.ts';
import { expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import type { Model } from '../../model/model.ts';
import { copyObjects } from '../edits/copyObjects.ts';
import { fitToContainer } from '../edits/fitToContainer.ts';
import { clearBrokenPropertySourceReference, getPropertySource } from './propertySources.ts';

const source = (id: string) => ({ id: 'row', lineageSourceGUID: id });
const model: Model = {
  id: 'model',
  appTarget: 'JSON',
  modelName: '',
  sources: [{ id: 'legacy', sourceName: 'Legacy system' }],
  collections: [
    {
      id: 'order',
      collectionName: 'Order',
      properties: [
        { id: 'total', type: 'string', sources: [source('legacy')] },
        { id: 'number', type: 'string' },
      ],
    },
  ],
};

test('a choice goes with what was chosen', () => {
  const item = { id: 'total', type: 'string', sources: [source('legacy'), source('gone')] };

  // Only the broken key is taken out: its row stays with its `id`, and the row that points to
  // `legacy` is unchanged.
  expect(clearBrokenPropertySourceReference({ target: jsonTarget, model, item, category: 'field' }).sources).toEqual([
    source('legacy'),
    { id: 'row' },
  ]);
});

test('one property can choose the list for another one', () => {
  const sheets = (id: string, title: string) => ({ id, sheets: [{ id: `${id}-first`, title }, { id: 'untitled' }] });
  const withFiles: Extended<Model> = { ...model, files: [sheets('budget', 'Costs'), sheets('plan', 'Dates')] };
  // The step in braces is filled from the item. With `fileId: 'plan'`, the path leads to the file
  // with that id, then to its `sheets`, where `title` gives the names.
  const source = { level: 'model', source: 'files.{fileId}.sheets.*.title' } as const;

  // The row `untitled` has no title, so it is not offered.
  expect(getPropertySource(withFiles, ['order'], { ...source, item: { fileId: 'plan' } })).toEqual({
    'plan-first': 'Dates',
  });
  // Without a `fileId` no file matches, and the result is an empty record, not an error.
  expect(getPropertySource(withFiles, ['order'], { ...source, item: {} })).toEqual({});
});

test('fields choose from their container: a copied one from its own copy, a left one no more', () => {
  const zone = {
    fieldKeyword: 'zone',
    fieldType: 'select',
    propertySource: { level: 'container', source: 'zones.*.name' },
  };
  const target = {
    ...jsonTarget,
    fieldConfiguration: { ...jsonTarget.fieldConfiguration, structure: { string: [zone as PropertyDescriptor] } },
  };
  const field = { id: 'city', type: 'string', name: 'city', zone: 'north' };
  const shops: Model = {
    ...model,
    buckets: [{ id: 'europe', name: 'Europe', zones: [{ id: 'north', name: 'North' }] } as Container],
    collections: [{ id: 'shop', collectionName: 'Shop', bucketId: 'europe', properties: [field] }],
  };

  const { model: copied } = copyObjects({ target, source: shops, model: shops, ids: ['europe'] });
  const zones = getProperty(copied.buckets?.at(-1), 'zones') as readonly { readonly id: string }[] | undefined;
  // The original comes first and keeps `north`; the copy's field holds the id of the zone in the
  // copied container.
  expect(copied.collections?.map(({ properties }) => getProperty(properties?.[0], 'zone'))).toEqual([
    'north',
    zones?.[0]?.id,
  ]);

  const buckets = [{ id: 'asia', name: 'Asia', zones: [{ id: 'south', name: 'South' }] }];
  const collections = shops.collections!.map((entity) => ({ ...entity, bucketId: 'asia' }));
  const moved = fitToContainer({ target, model: { ...shops, buckets, collections } }, new Set(['shop']));
  // Asia only has the zone `south`, so `north` can't be kept. The key itself has to go, not just
  // its value.
  expect(moved.collections?.[0]?.properties?.[0]).not.toHaveProperty('zone');
});
