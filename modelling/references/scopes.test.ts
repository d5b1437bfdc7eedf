/*
 * Checks that references of five scopes lead to the right field, and still do after their
 * definitions got other names. One model holds a block of definitions per scope, with the scope as
 * a prefix of the ids, so that a reference that resolves in the wrong block is noticed. Each case
 * first reads a field through its reference, then renames definitions, lets the references be
 * updated and reads again.
 */
import { expect, test } from 'vitest';
import type { Definition, Definitions, Field, ReferenceType } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { getItemByPath } from '../navigation.ts';
import { updateReferenceNames } from './referenceNames.ts';

const city: Field = { id: 'city', type: 'string', name: 'city', description: 'Where' };
/**
 * The blocks differ in their ids but not in their names, so names alone can't tell them apart. The
 * city has the same id in all of them.
 */
const block = (scope: string): Definitions => {
  const address: Definition = { id: `${scope}-address`, type: 'document', name: 'Address', properties: [city] };
  const group: Definition = { id: `${scope}-group`, type: 'object', name: 'shared', properties: [address] };
  return { id: `${scope}-block`, properties: [group] };
};

/**
 * The reference type is also the id, so the tests can use a scope as a step of a path. Only the
 * vodaravo reference changes something of its definition: the description of the city.
 */
const refer = (refType: ReferenceType, $ref: string, refIdPath: IdPath): Field => ({
  id: refType,
  type: 'reference',
  name: 'home',
  refDescription: 'Of this person',
  refType,
  $ref,
  refIdPath,
  ref: refIdPath.at(-1) ?? '',
  ...(refType === 'vodaravo' && { referenceDiff: { properties: [{ id: 'city', description: 'Home town' }] } }),
});
/**
 * Builds the ids that block() gives for the same scope. The two must stay in step, or the
 * references lead nowhere.
 */
const inBlock = (refType: ReferenceType, mark: string, root = 'model'): Field => {
  const below = ['block', 'group', 'address'].map((part) => `${refType}-${part}`);
  return refer(refType, `${mark}/definitions/shared/Address`, [root, ...below]);
};

const model: Model = {
  id: 'model',
  appTarget: 'JSON',
  modelName: '',
  collections: [
    {
      id: 'person',
      collectionName: 'Person',
      properties: [
        inBlock('internal', '#', 'person'),
        inBlock('model', '#model'),
        inBlock('external', '#external'),
        inBlock('vodaravo', '#external'),
        { id: 'work', type: 'document', name: 'work', properties: [city] },
      ],
      definitions: block('internal'),
    },
  ],
  views: [
    {
      id: 'list',
      name: 'List',
      properties: [refer('collectionReference', '#collection/definitions/Person/work', ['person', 'work'])],
    },
  ],
  definitions: block('model'),
  externalDefinitions: block('external'),
  vodaravoDefinitions: block('vodaravo'),
};

/** Everything that has one of these names gets another one. */
const rename = (names: Readonly<Record<string, string>>): Model => {
  // Entities have a collectionName instead of a name, so they keep theirs, and "Person" stays in
  // the expected $ref.
  const change = <Item extends { readonly name?: string }>(item: Item): Item =>
    item.name && names[item.name] ? { ...item, name: names[item.name] } : item;
  const changeBlock = (definitions: Definitions | undefined) =>
    definitions && { ...definitions, properties: mapPropertiesWithDefinitions(definitions.properties ?? [], change) };

  return {
    ...model,
    collections: mapPropertiesWithDefinitions(model.collections ?? [], change),
    definitions: changeBlock(model.definitions),
    externalDefinitions: changeBlock(model.externalDefinitions),
    vodaravoDefinitions: changeBlock(model.vodaravoDefinitions),
  };
};

// The path ends at the item that is reported as renamed. For the blocks that is the group around
// the address, yet the new $ref must have the new name of the address too.
test.each<[ReferenceType, IdPath, string]>([
  ['internal', ['person', 'internal-block', 'internal-group'], '#/definitions/common/Place'],
  ['model', ['model', 'model-block', 'model-group'], '#model/definitions/common/Place'],
  // What other files call their definitions is theirs to say.
  ['external', ['model', 'external-block', 'external-group'], '#external/definitions/shared/Address'],
  ['vodaravo', ['model', 'vodaravo-block', 'vodaravo-group'], '#external/definitions/shared/Address'],
  ['collectionReference', ['person', 'work'], '#collection/definitions/Person/office'],
])('a reference of scope %s resolves, and survives a rename with its differences', (scope, renamedPath, $ref) => {
  // The collectionReference is the one that stands in the view, not in the entity.
  const entity = scope === 'collectionReference' ? 'list' : 'person';
  const contentOf = (present: Model, ...below: string[]) => getItemByPath(present, [entity, scope, ...below]);
  const definitionId = scope === 'collectionReference' ? 'work' : `${scope}-address`;
  const description = scope === 'vodaravo' ? 'Home town' : 'Where';
  expect(contentOf(model, definitionId, 'city')).toEqual({ ...city, description });

  const renamed = updateReferenceNames(
    rename({ shared: 'common', Address: 'Place', city: 'town', work: 'office' }),
    new Set(renamedPath.slice(-1)),
  );

  // The new name comes from the definition, while the changed description of the vodaravo
  // reference must outlast the rename.
  expect(contentOf(renamed, definitionId, 'city')).toEqual({ ...city, name: 'town', description });
  // Apart from $ref, the reference itself must be as before, including its own name and
  // refDescription.
  expect(contentOf(renamed)).toEqual({ ...contentOf(model), $ref });
});

test('a rename of something else leaves references as they are', () => {
  // No refIdPath leads over the city, so nothing has to change. toBe asks for the very same list,
  // not for an equal copy.
  expect(updateReferenceNames(model, new Set(['city'])).collections).toBe(model.collections);
});
