import { expect, test } from 'vitest';
import type { Field } from '../../../model/field.ts';
import { entity, field, modelOf, referTo } from '../../../testing/documentModels.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { findFaults } from '../../../testing/invariants.ts';
import { undo } from '../../store/history.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { removeFieldsInSlices } from './removeFields.ts';

test('a definition that a thousand fields refer to leaves them its content, in one step at the end', async () => {
  const { dispatch, getState } = createShopStore();
  const paths = Array.from({ length: 1001 }, (_, index) => [`entity${index % 13}`, `home${index}`]);
  const address = field('address', 'document', {
    properties: [field('city', 'string')],
    definitionRefs: paths,
  });
  const entities = Array.from({ length: 13 }, (_, index) =>
    entity(
      `entity${index}`,
      paths.flatMap(([owner, id = '']): readonly Field[] =>
        owner === `entity${index}` ? [referTo('address', id, { name: id })] : [],
      ),
    ),
  );
  const model = modelOf(entities, { definitions: { id: 'definitions', type: 'definitions', properties: [address] } });
  dispatch(modelReplaced({ model }));
  const removal = dispatch(removeFieldsInSlices({ paths: [[model.id, 'definitions', 'address']] }));
  expect(getState().mainModel).toBe(model);

  await removal;
  const { mainModel, layout, longRuns } = getState();
  const fields = mainModel.collections?.flatMap(({ properties = [] }) => properties) ?? [];
  expect(fields.filter(({ type, properties }) => type === 'document' && properties?.[0]?.name === 'city')).toHaveLength(
    1001,
  );
  // The layout is that of another model.
  expect(findFaults(mainModel, layout)).toEqual(findFaults(model, layout));
  expect(longRuns).toEqual([]);
  dispatch(undo);
  expect(getState().mainModel).toEqual(model);
});
