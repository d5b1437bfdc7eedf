/*
 * Checks that definitions which refer to each other in circles can be removed in one go, with
 * their content copied to where an entity used it.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Field } from '../../model/field.ts';
import { emptyLayout } from '../../model/layout.ts';
import { entity, field, modelOf, referTo } from '../../testing/documentModels.ts';
import { findFaults } from '../../testing/invariants.ts';
import { updateAllDefinitionRefs } from '../references/updateAllDefinitionRefs.ts';
import { withoutFields } from './withoutField.ts';

test('definitions that refer to each other and go together leave their content, each once on the way down', () => {
  const names = ['person', 'company', 'address'];
  // Each definition refers to all three, itself included, so copying without a limit would never
  // end.
  const referToAll = (owner: string): readonly Field[] =>
    names.map((name) => referTo(name, `${owner} ${name}`, { name }));
  const properties = names.map((name) => field(name, 'document', { properties: referToAll(name) }));
  // The lists of users are filled first, since the removal finds references through them.
  const model = updateAllDefinitionRefs(
    modelOf([entity('orders', [referTo('person', 'buyer')])], {
      definitions: { id: 'definitions', type: 'definitions', properties },
    }),
  );
  const { collections, ...rest } = withoutFields(
    { target, model },
    names.map((name) => [model.id, 'definitions', name]),
  );

  const describe = ({ name, properties: below = [] }: Field): unknown =>
    below.length > 0 ? { [name ?? '']: below.map(describe) } : name;
  // Below `buyer`, which stands for person, `person` stays a bare name. `company` opens once, and
  // the `address` in it finds all three names already used above, so they end there as leaves.
  expect(collections?.[0]?.properties?.map(describe)).toEqual([
    {
      buyer: [
        'person',
        { company: ['person', 'company', { address: names }] },
        { address: ['person', { company: names }, 'address'] },
      ],
    },
  ]);
  expect(rest.definitions?.properties).toEqual([]);
  // Compares with the faults of the model before, so the removal must not add any.
  expect(findFaults({ ...rest, collections }, emptyLayout)).toEqual(findFaults(model, emptyLayout));
});
