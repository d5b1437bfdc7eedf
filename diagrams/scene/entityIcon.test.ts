/*
 * Checks that findEntityIcon takes the first entry whose dependency holds, accepts an entry
 * without one, and returns undefined for a target that has no icons.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { shopModel } from '../../testing/exampleShop.ts';
import { findEntityIcon } from './entityIcon.ts';

test('an entity has the first icon of its target that fits', () => {
  const entityIcon = [
    { icon: 'data:event', dependency: { key: 'kind', value: 'event' } },
    { icon: 'data:any', tooltip: 'Something' },
  ];
  const target = {
    ...mongoDbTarget,
    centralPaneConfigJSON: { ...mongoDbTarget.centralPaneConfigJSON, generalCentralPaneConfig: { entityIcon } },
  };
  const find = (kind: string) => {
    const entity = { id: 'e', kind };
    return findEntityIcon({ target, model: shopModel, entity });
  };

  // The second entry fits both kinds, so "event" only gets the first icon because of the order.
  expect([find('event'), find('table')]).toEqual(entityIcon);
  expect(findEntityIcon({ target: mongoDbTarget, model: shopModel, entity: { id: 'e' } })).toBeUndefined();
});
