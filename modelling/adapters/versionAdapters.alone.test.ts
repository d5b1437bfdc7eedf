/*
 * Runs `updateModel` on small models with rules written for each case, and compares what comes
 * back. Rules pass through `sortAdapters` into a target's `adapterConfigJSON`, from which
 * `updateModel` takes the versions newer than the model and applies them one after another. Later
 * cases go below the entities: to fields and their several types, relationships, rows of lists,
 * and references that differ from their definitions. Conversions, failing versions, source paths
 * and the pairing of a type with its family follow.
 */
import { getProperty } from '../../model/objects.ts';
import { expect, test, vi } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { sortAdapters, type ModelAdapter } from '../../config/plugins/modelAdapters.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Model } from '../../model/model.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { updateModel } from './versionAdapters.ts';

/**
 * The newer version stands first on purpose: sorted as text, "1.10.0" would also come before
 * "1.9.0". Run as versions, an entity with engine "disk" first gets storage "disk" from 1.9.0,
 * which 1.10.0 then turns into "drive".
 */
const adapters: Readonly<Record<string, ModelAdapter>> = {
  '1.10.0': { modify: { entity: [{ from: { key: 'storage', value: 'disk' }, to: { storage: 'drive' } }] } },
  '1.9.0': {
    modify: { entity: [{ from: { key: 'engine', exist: true }, to: { storage: { source: 'engine' }, engine: null } }] },
    add: { entity: [{ key: 'storage', value: 'memory' }], container: [{ key: 'zone', value: 'a' }] },
  },
};
const target: TargetConfigs = { ...mongoDbTarget, adapterConfigJSON: sortAdapters(adapters, 'PLAINSQL') };

/**
 * An entity's id is its place in the list unless its values bring one, since they are spread last.
 * Without a version there is no `pluginInformation` at all, so each version's rules apply.
 */
const modelOf = (pluginVersion: string | undefined, ...entities: readonly object[]): Model => ({
  id: 'm',
  appTarget: 'PLAINSQL',
  modelName: 'm',
  ...(pluginVersion && { pluginInformation: { pluginVersion } }),
  collections: entities.map((values, index) => ({ id: String(index), collectionName: 'e', ...values })),
});

// At 1.9.0 only the rules of 1.10.0 run, so `engine` stays while storage "disk" becomes "drive". A
// model already at 1.10.0 is left alone, because a version has to be greater, not equal.
test.each([
  [undefined, [{ engine: 'disk' }, {}], [{ storage: 'drive' }, { storage: 'memory' }]],
  ['1.9.0', [{ engine: 'disk' }, { storage: 'disk' }], [{ engine: 'disk' }, { storage: 'drive' }]],
  ['1.10.0', [{ storage: 'disk' }], [{ storage: 'disk' }]],
])('a model of version %s goes through the newer ones in order', (version, entities, expected) => {
  // The expected model has the version it came with: `updateModel` changes items but doesn't raise
  // the plugin version itself.
  expect(updateModel({ target, model: modelOf(version, ...entities) })).toEqual(modelOf(version, ...expected));
});

test('fields, and the types of fields that have several, follow rules of their own', () => {
  const from = { key: 'type', value: 'text' };
  // Both rules ask for type "text", so only the level tells them apart. The parent condition looks
  // at the entity that holds the field: without `strict`, the second entity keeps its plain text
  // field.
  const modify = {
    field: [{ from, parent: { key: 'strict', value: true }, to: { type: 'string' } }],
    multipleTypes: [{ from, to: { type: 'char' } }],
  };
  const text = { id: 'a', name: 'a', type: 'text' };
  const several = { id: 'b', name: 'b', type: 'multiple', multipleTypes: [text] };
  // The outer field has type "multiple", which neither rule asks for. Only the type inside
  // changes, and it becomes "char", not "string", as it belongs to `multipleTypes` of its parent.
  const changed = { ...several, multipleTypes: [{ ...text, type: 'char' }] };
  const properties = [text, several];
  const model = modelOf(undefined, { strict: true, properties }, { properties });

  expect(
    updateModel({ target: { ...target, adapterConfigJSON: sortAdapters({ '2.0.0': { modify } }, '') }, model }),
  ).toEqual(
    modelOf(
      undefined,
      { strict: true, properties: [{ ...text, type: 'string' }, changed] },
      { properties: [text, changed] },
    ),
  );
});

test('rules reach relationships with what the plugin adds to them, and each row of a list', () => {
  const knot = { id: 'k', indxName: 'a', weave: 'tight', inside: { weave: 'loose' } };
  const relationship = { id: 'r', name: 'r', customProperties: { weave: 'tight' } };
  const before: Model = { ...modelOf(undefined, { Indxs: [knot, { id: 'l' }] }), relationships: [relationship] };
  // Entries of `to` run in order, each on the result of the one before. The copy has to precede
  // the null, which removes the value that the copy reads.
  const renamed = { from: { key: 'id', exist: true }, to: { knot: { source: 'weave' }, weave: null } };
  // The second row has no `weave` until the add rule gives it "plain", and the modify rule then
  // moves that to `knot`. The first row has "tight" already, so adding leaves it. "[0]" reaches
  // one row only, and its nested `weave` isn't touched by the "[*]" paths.
  const adapter: ModelAdapter = {
    add: { entity: [{ key: 'Indxs.[*].weave', value: 'plain' }], relationship: [{ key: 'span', value: 2 }] },
    modify: {
      relationship: [renamed],
      entity: [
        {
          from: { key: 'Indxs', exist: true },
          to: {
            'Indxs.[*].knot': { source: 'Indxs.[*].weave' },
            'Indxs.[*].weave': null,
            'Indxs.[0].inside.weave': 'none',
          },
        },
      ],
    },
  };
  const adapterConfigJSON = sortAdapters({ '2.0.0': adapter }, '');
  const { collections, relationships } = updateModel({ target: { ...target, adapterConfigJSON }, model: before });

  expect(collections?.[0]).toEqual({
    id: '0',
    collectionName: 'e',
    Indxs: [
      { id: 'k', indxName: 'a', inside: { weave: 'none' }, knot: 'tight' },
      { id: 'l', knot: 'plain' },
    ],
  });
  // The rules see custom properties beside the relationship's own. Afterwards, keys that the
  // relationship didn't have itself, here `span` and `knot`, go back into `customProperties`.
  expect(relationships).toEqual([{ id: 'r', name: 'r', customProperties: { span: 2, knot: 'tight' } }]);
});

test('a derived model keeps what a team has said otherwise than its source', () => {
  const of = (definitionEntityType: 'collection' | 'relationship', id: string, values: object) => ({
    id,
    type: 'object',
    definitionEntityType,
    ...values,
  });
  const knot = { id: 'k', weave: 'loose' };
  const model: Model = {
    ...modelOf(
      undefined,
      { ref: 'of', type: 'reference', referenceDiff: { Indxs: [knot], properties: [{ id: 'a', weave: 'tight' }] } },
      { ref: 'of', type: 'reference', codec: 'small', referenceDiff: { properties: [{ id: 'b', childType: 'text' }] } },
    ),
    vodaravoDefinitions: {
      id: 'block',
      type: 'definitions',
      properties: [
        of('collection', 'of', {
          codec: 'fast',
          properties: ['a', 'b'].map((id) => ({ id, name: id, type: 'string' })),
        }),
        of('relationship', 'r', { weave: 'plain' }),
      ],
    },
  };
  const rename = (from: string, to: string) => ({
    from: { key: from, exist: true },
    to: { [to]: { source: from }, [from]: null },
  });
  // The second entity rule wants `codec` to be absent, but the definition starts with "fast". It
  // still reaches the `Indxs` of the first reference, because each rule is applied to the
  // definition's values too before the next one is checked: by then, `codec` has become `press`.
  const adapter: ModelAdapter = {
    add: { entity: [{ key: 'zone', value: 'north' }] },
    modify: {
      entity: [
        rename('codec', 'press'),
        {
          from: { key: 'codec', exist: false },
          to: { 'Indxs.[*].knit': { source: 'Indxs.[*].weave' }, 'Indxs.[*].weave': null },
        },
      ],
      relationship: [rename('weave', 'force')],
      field: [
        { from: { key: 'type', value: 'string' }, to: { knit: { source: 'weave' }, weave: null, isWoven: true } },
        { from: { key: 'childType', value: 'text' }, to: { childType: 'varchar' } },
      ],
    },
  };
  const migrating = { ...exampleTarget, adapterConfigJSON: sortAdapters({ '2.0.0': adapter }, '') };
  const { collections, vodaravoDefinitions } = updateModel({ target: migrating, model });

  // A reference is matched by its definition's values together with its own, but gets only what it
  // says itself. So `zone`, `isWoven` and the inherited `press` don't appear here. Field "b" gains
  // type "string" because its new "varchar" belongs to that family.
  expect(collections).toEqual(
    modelOf(
      undefined,
      {
        ref: 'of',
        type: 'reference',
        referenceDiff: { Indxs: [{ id: 'k', knit: 'loose' }], properties: [{ id: 'a', knit: 'tight' }] },
      },
      {
        ref: 'of',
        type: 'reference',
        press: 'small',
        referenceDiff: { properties: [{ id: 'b', type: 'string', childType: 'varchar' }] },
      },
    ).collections,
  );
  const properties = ['a', 'b'].map((id) => ({ id, name: id, type: 'string', isWoven: true }));
  expect(vodaravoDefinitions?.properties).toEqual([
    of('collection', 'of', { press: 'fast', zone: 'north', properties }),
    of('relationship', 'r', { customProperties: { force: 'plain' } }),
  ]);
});

test('what single values can’t say is converted', () => {
  const from = { key: 'indexes', exist: true };
  // The conversion runs first and `to` is applied to its result. `as const` keeps the conversion's
  // name a literal type, as the rule's type requires.
  const modify = { entity: [{ from, convert: 'cosmosDbIndexes', to: { indexingMode: 'Lazy' } }] } as const;
  const adapterConfigJSON = sortAdapters({ '2.0.0': { modify } }, '');
  const model = modelOf(undefined, { indexes: [{ kind: 'Range', indexIncludedPath: '/*', automatic: false }] });
  const [entity] = updateModel({ target: { ...target, adapterConfigJSON }, model }).collections ?? [];

  expect(entity).toMatchObject({ indexingMode: 'Lazy', includedPaths: [{ kind: 'Range' }] });
  // No entry of `to` clears `indexes`, so it is the conversion that takes it away.
  expect(entity).not.toHaveProperty('indexes');
});

test('a version whose rules fail is left out, and so is one that is no version', () => {
  // A string has no `reduce`, so applying these rules throws.
  const broken = { add: { entity: 'all' } } as unknown as ModelAdapter;
  // The spy has to be in place before `sortAdapters`, which reports "latest" while sorting.
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const adapterConfigJSON = sortAdapters({ ...adapters, '1.9.5': broken, latest: broken }, 'PLAINSQL');
  expect(log).toHaveBeenCalledWith('Version in the plugin PLAINSQL adapter latest is incorrect!');
  log.mockRestore();

  const onFailure = vi.fn();
  const model = modelOf('1.0.0', { engine: 'disk' });
  const updated = updateModel({ target: { ...target, adapterConfigJSON }, model, onFailure });
  // "drive" needs 1.9.0 before the failing 1.9.5 and 1.10.0 after it: a failure drops only its own
  // version's changes.
  expect(updated.collections).toMatchObject([{ storage: 'drive' }]);
  // One call, for 1.9.5: "latest" was dropped in sorting and never ran.
  expect(onFailure).toHaveBeenCalledOnce();
});

// An empty list fails "[*]" but meets "[?]", as nothing in it contradicts. "[+]" refuses two
// matches, places count from zero, a list can't be entered by a plain name, and the text "1" isn't
// the number 1.
test.each([
  ['a.[*].b', [{ b: 2 }, { b: 1 }], true],
  ['a.[*].b', [], false],
  ['a.[?].b', [], true],
  ['a.[?].b', [{ b: 2 }, { b: 1 }], false],
  ['a.[+]', [1, 1], false],
  ['a.[+]', [1, 2], true],
  ['a.[1]', [2, 1], true],
  ['a.b', [{ b: 1 }], false],
  ['a', '1', false],
])('a rule for a 1 at %s, in %j: %s', (sourcePath, a, isMet) => {
  const modify = { entity: [{ from: { sourcePath, value: 1 }, to: { isMet: true } }] };
  const adapterConfigJSON = sortAdapters({ '2.0.0': { modify } }, '');
  const updated = updateModel({ target: { ...target, adapterConfigJSON }, model: modelOf(undefined, { a }) });
  // A rule that isn't met leaves the property out, which counts as false here.
  expect(getProperty(updated.collections?.[0], 'isMet') ?? false).toBe(isMet);
});

// Whichever property the rule sets to "int", the field ends with type "numeric" and childType
// "int". With "type", the old "varchar" is overridden, since only the property that changed names
// the new type. The field "title" matches no rule and keeps both.
test.each(['type', 'childType'])('a field that a rule gives a new type by "%s" joins the family of that', (key) => {
  const modify = { field: [{ from: { key: 'name', value: 'count' }, to: { [key]: 'int' } }] };
  const properties = ['count', 'title'].map((id) => ({ id, name: id, type: 'string', childType: 'varchar' }));
  const migrating = { ...exampleTarget, adapterConfigJSON: sortAdapters({ '1.0.0': { modify } }, '') };
  const { collections } = updateModel({ target: migrating, model: modelOf(undefined, { properties }) });

  expect(collections?.[0]?.properties).toMatchObject([{ type: 'numeric', childType: 'int' }, properties[1]!]);
});
