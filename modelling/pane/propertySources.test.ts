import { expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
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

  expect(clearBrokenPropertySourceReference({ target: jsonTarget, model, item, category: 'field' }).sources).toEqual([
    source('legacy'),
    { id: 'row' },
  ]);
});

test('one property can choose the list for another one', () => {
  const sheets = (id: string, title: string) => ({ id, sheets: [{ id: `${id}-first`, title }, { id: 'untitled' }] });
  const withFiles: Model = { ...model, files: [sheets('budget', 'Costs'), sheets('plan', 'Dates')] };
  const source = { level: 'model', source: 'files.{fileId}.sheets.*.title' } as const;

  expect(getPropertySource(withFiles, ['order'], { ...source, item: { fileId: 'plan' } })).toEqual({
    'plan-first': 'Dates',
  });
  expect(getPropertySource(withFiles, ['order'], { ...source, item: {} })).toEqual({});
});
