/*
 * Checks how a layout is cut down to some of its objects, and which styles subclass lines get in a
 * diagram view. Both tests compare complete results, so a box or option that is left over fails
 * them too.
 */
import { expect, test } from 'vitest';
import { getDbLevel } from './partOfLayout.ts';
import type { ErdLayout } from '../../model/layout.ts';
import { getDbLevelOptions } from './subclassStyles.ts';

/**
 * All boxes have the same place and size, so only their ids decide what is kept.
 */
const box = (id: string) => ({ id, x: 0, y: 0, width: 100, height: 50 });

test('a part of a model takes along its boxes, on each diagram that it keeps', () => {
  const dbLevel: ErdLayout = {
    erd: [box('orders'), box('customers')],
    buckets: [box('sales'), box('stock')],
    decorativeSymbols: [box('note'), box('other note')],
    diagramViews: [
      { id: 'checkout', entities: [box('orders'), box('customers'), box('note')], buckets: [box('sales')] },
      { id: 'gone', entities: [box('orders')] },
    ],
  };
  // The model lists checkout but not gone, so the layout of gone is dropped although it contains
  // orders, which is kept.
  const part = getDbLevel({
    model: { diagramViews: [{ id: 'checkout', name: 'Checkout' }] },
    entitiesIds: ['orders'],
    bucketsIds: ['sales'],
    decorativeSymbolsIds: ['note'],
    dbLevel,
  });

  // The note also stays among the entities of the view, because that list holds decorative symbols
  // as well as entities.
  expect(part).toEqual({
    erd: [box('orders')],
    buckets: [box('sales')],
    decorativeSymbols: [box('note')],
    diagramViews: [{ id: 'checkout', entities: [box('orders'), box('note')], buckets: [box('sales')] }],
  });
});

test('in a diagram view, lines of subclasses have the styles of that view', () => {
  const options = [
    { id: 'orders', autoWidth: false },
    { id: 'line', quorvelanStyles: { color: 'red' } },
  ];
  const view = { id: 'checkout', entities: [], relationships: [{ id: 'line', color: 'blue' }, { id: 'fk' }] };
  const question = { options, subclassIds: new Set(['line']), defaultStyle: { thickness: 2, color: 'grey' } };

  // Without a view, the very same array comes back, not a copy.
  expect(getDbLevelOptions({ ...question, view: undefined })).toBe(options);
  // The blue of the view wins over the grey default and replaces the red of the model, while the
  // thickness comes from the default. The relationship `fk` is not in `subclassIds` and adds no
  // option.
  expect(getDbLevelOptions({ ...question, view })).toEqual([
    { id: 'orders', autoWidth: false },
    { id: 'line', quorvelanStyles: { id: expect.any(String), thickness: 2, color: 'blue' } },
  ]);
});
