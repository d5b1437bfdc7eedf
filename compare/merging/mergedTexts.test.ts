import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { followNames } from '../../formats/following/followNames.ts';
import type { Entity } from '../../model/entity.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { getProperty } from '../../model/objects.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { compareWithBase } from './compareWithBase.ts';
import { mergeModels } from './mergeModels.ts';

const shipped = 'shipped > 1';
const filter = (name: string, limit = 1) => JSON.stringify({ [name]: { $gt: limit } });

test.each([
  ['a check', exampleTarget, 'chkConstr', 'constrExpression', [shipped, 'shipped > 2'], 'delivered > 2'],
  ['a filtered index', exampleTarget, 'Indxs', 'indxFilterExpression', [shipped, 'shipped > 2'], 'delivered > 2'],
  ['a computed column', exampleTarget, 'properties', 'expression', ['shipped + 1', 'shipped + 2'], 'delivered + 2'],
  [
    'a partial index',
    mongoDbTarget,
    'indexes',
    'partialFilterExpression',
    [filter('shipped'), filter('shipped', 2)],
    filter('delivered', 2),
  ],
] as const)(
  '%s has the new name of its column, whoever has written it and whoever merges',
  (_, target, list, keyword, [first, second], expected) => {
    const modelWith = (name: string, text?: string): Model => {
      const row = { id: 'row', name: 'row', type: 'string', ...(text && { [keyword]: text }) };
      const columns = [field('shipped', 'string', { name })];
      const orders: Entity =
        list === 'properties'
          ? entity('orders', [...columns, ...(text ? [row] : [])])
          : entity('orders', columns, text ? { [list]: [{ ...row, key: [{ keyId: 'shipped' }] }] } : {});
      return modelOf([orders], { appTarget: target.target.link });
    };
    const rename = (before: Model, text?: string) =>
      followNames({ target, model: { ...modelWith('delivered', text) }, before });
    const document = (model: Model) => ({ model, layout: emptyLayout });
    const merge = (base: Model, left: Model, right: Model): unknown => {
      const sides = { left: document(left), right: document(right) };
      const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, document(base)));
      expect(comparison.differences.filter(({ isConflict }) => isConflict)).toEqual([]);
      const [orders] = atOnce(mergeModels(comparison, decisions)).model.collections ?? [];
      const rows = getProperty(orders, list) as readonly object[];
      return getProperty(rows.at(-1), keyword);
    };

    const added = [modelWith('shipped'), rename(modelWith('shipped')), modelWith('shipped', second)] as const;
    const base = modelWith('shipped', first);
    const edited = [base, rename(base, first), modelWith('shipped', second)] as const;
    for (const [common, renamed, written] of [added, edited]) {
      expect(merge(common, renamed, written)).toBe(expected);
      expect(merge(common, written, renamed)).toBe(expected);
    }
  },
);
