/*
 * Tests the search for types at two levels: directly on neutral descriptions, and through
 * conversions of whole fields between targets. Some targets are built in, others are assembled in
 * memory from plugin files or by replacing parts of the JSON target. These have so few types that
 * a result shows which step of the search has led to it.
 */
import { describe, expect, test } from 'vitest';
import { jsonTarget, mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import type { NeutralType, TypeDescriptor } from '../../config/descriptors/typeDescriptor.ts';
import { buildTarget } from '../../config/plugins/buildTarget.ts';
import { readPluginTree } from '../../config/plugins/pluginTree.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { convertFieldType, convertFieldTypes } from './convertTypes.ts';
import { findTypeByDescriptor } from './typeDescriptors.ts';

const type = (name: string, neutral: NeutralType): TypeDescriptor => ({ ...neutral, schema: { type: name } });
const integers = [2, 4, 8].map((capacity) => type(`int${capacity}`, { capacity }));
const floats = [4, 8].map((capacity) => type(`float${capacity}`, { capacity, mode: 'floating' }));
const dates = [type('date', { format: 'YYYY-MM-DD' }), type('time', { format: 'hh:mm:ss' })];

// Without an exact match, the next larger capacity wins, so 3 gives `int4`, while 9 exceeds all
// and gives the last. With the floats listed first, 3 initially finds `float4`, which then yields
// to `int4` for having the same capacity and, like the input, no mode. For 8 with `floating`,
// `float8` scores 1 and `int8` only 0.5. `YYYY` scores 0 everywhere and has no capacity to go by,
// so nothing is found.
test.each<[NeutralType, readonly TypeDescriptor[], string | undefined]>([
  [{ format: 'hh:mm:ss' }, dates, 'time'],
  [{ format: 'YYYY' }, dates, undefined],
  [{ capacity: 8, mode: 'floating' }, [...integers, ...floats], 'float8'],
  [{ capacity: 3 }, integers, 'int4'],
  [{ capacity: 9 }, integers, 'int8'],
  [{ capacity: 3 }, [...floats, ...integers], 'int4'],
  [{ capacity: 8 }, [], undefined],
])('%j is found among the types of a target', (input, descriptors, name) => {
  expect(findTypeByDescriptor(input, descriptors)?.schema['type']).toBe(name);
});

describe('fields of another target', () => {
  const toJson = { from: mongoDbTarget, to: jsonTarget };

  test('have its types, at every depth, and stay who they are', () => {
    const address: Field = {
      id: 'address',
      type: 'document',
      name: 'address',
      properties: [{ id: 'number', type: 'numeric', name: 'number', required: true, encrypt: true }],
    };

    const [converted] = convertFieldTypes(toJson, [address]);

    expect(converted).toMatchObject({ id: 'address', type: 'document', childType: 'object', name: 'address' });
    expect(converted?.properties).toMatchObject([{ id: 'number', childType: 'number', required: true }]);
    // A partial match would pass with `encrypt` still there, so its absence needs a check of its
    // own.
    expect(converted?.properties?.[0]).not.toHaveProperty('encrypt');
    expect(convertFieldType(toJson, { id: 'a', type: 'objectId' })).toMatchObject({ type: 'string' });
  });

  test('are in none of the keys that only their own target has, whatever number of types they have', () => {
    const key = { compositeKey: ['compositeUniqueKey'], compositeUniqueKey: true };
    const multipleTypes = ['string', 'boolean'].map((name) => ({ id: name, type: name }));
    const converted = convertFieldType(toJson, { id: 'a', type: 'multiple', multipleTypes, ...key });

    expect(converted).toMatchObject({ type: 'multiple' });
    expect(Object.keys(converted)).not.toContain('compositeUniqueKey');
  });

  /** A plugin with texts that have a length, and bytes. */
  const getTally = () => {
    // `label` is the default for texts, and its length starts at 40. `bytes` isn't marked as a
    // default, so it has to be found through its family.
    const files = Object.entries({
      'package.json': { name: 'tally', version: '1.0.0', engines: { quorvelan: '>=0.1.0' } },
      'types/label.json': { name: 'label', parentType: 'string', default: true, defaultValues: { length: 40 } },
      'types/bytes.json': { name: 'bytes', parentType: 'binary' },
      'properties_pane/field_level/fieldLevelConfig.json': {
        structure: { label: [{ propertyName: 'Length', propertyKeyword: 'length', propertyType: 'numeric' }] },
      },
    }).map(([path, content]) => ({ path, text: JSON.stringify(content) }));
    return buildTarget(readPluginTree(files));
  };

  // The 40 is only for a text that says nothing about its size. The names `clob`, `object` and
  // `array` imply `hasMaxLength`, which rules out a length.
  test.each([
    [{ type: 'string', childType: 'varchar' }, 40],
    [{ type: 'string', childType: 'varchar', length: 7 }, 7],
    [{ type: 'string', childType: 'varchar', hasMaxLength: true }, undefined],
    [{ type: 'blob', mode: 'clob' }, undefined],
    [{ type: 'document', childType: 'object' }, undefined],
    [{ type: 'array' }, undefined],
  ])('%#. only get the length of a new text where none of their values would be cut', (values, length) => {
    const converted = convertFieldType({ from: polyglotTarget, to: getTally() }, { id: 'a', ...values });
    expect(converted).toMatchObject({ childType: 'label' });
    expect(converted.length).toBe(length);
  });

  test('are bytes where the target has a name of its own for them', () => {
    const to = getTally();
    const convert = (type: string, mode: string) =>
      convertFieldType({ from: polyglotTarget, to }, { id: 'a', type, mode }).childType;

    // The target has neither `blob` nor `longblob`, but both are listed as synonyms of `varbinary`
    // and `binary`, which leads to the binary family and so to `bytes`.
    expect([convert('blob', 'blob'), convert('blob', 'longblob'), convert('binary', 'varbinary')]).toEqual(
      Array(3).fill('bytes'),
    );
    // No list of synonyms contains `clob`, so the search ends at the default type.
    expect(convert('blob', 'clob')).toBe('label');
  });

  test('have the default type where the others would cut off what they hold', () => {
    const types = [
      { name: 'short', parentType: 'numeric', descriptor: { capacity: 2 } },
      { name: 'long', parentType: 'numeric', descriptor: { capacity: 8 } },
      { name: 'tally', parentType: 'numeric', default: true },
    ];
    const build = (own: typeof types) =>
      buildTarget(
        readPluginTree([
          { path: 'package.json', text: JSON.stringify({ name: 'tally', version: '1.0.0' }) },
          ...own.map((each) => ({ path: `types/${each.name}.json`, text: JSON.stringify(each) })),
        ]),
      );
    const convert = (own: typeof types, ...names: readonly string[]) =>
      names.map(
        (childType) =>
          convertFieldType({ from: exampleTarget, to: build(own) }, { id: 'a', type: 'numeric', childType }).childType,
      );
    // `int` needs more than the 2 of `short` and takes the next type with room, `long`. `tally`
    // has no descriptor and is reached as the default of its family.
    expect(convert(types, 'float', 'real', 'decimal', 'bigint', 'int', 'tinyint')).toEqual(
      'tally tally tally long long short'.split(' '),
    );
    // Without `long`, `int` gets the default and not `short`: where a family has a default, types
    // that are too small aren't considered.
    expect(convert(types.toSpliced(1, 1), 'int', 'smallint')).toEqual(['tally', 'short']);
  });

  test('find a type by its modes and synonyms', () => {
    const { fieldConfiguration } = jsonTarget;
    // These keys decide which types may be used. As the structure, the empty lists offer no modes,
    // so those come from `modeMap` alone.
    const options = { char: [], num: [] };
    const modeMap = { char: { varchar: 'char', nvarchar: 'char' }, num: { integer: 'num', decimal: 'num', ts: 'num' } };
    const to: TargetConfigs = {
      ...jsonTarget,
      fieldConfiguration: {
        ...fieldConfiguration,
        options,
        structure: options,
        parentChildMap: { ...fieldConfiguration.parentChildMap, modeMap, defaults: { string: 'char' }, childOf: {} },
      },
    };
    const convert = (field: Partial<Field>) =>
      convertFieldType({ from: jsonTarget, to }, { id: 'a', type: 'string', ...field });

    expect([convert({}), convert({ mode: 'nvarchar' }), convert({ mode: 'decimal128' })]).toMatchObject([
      { type: 'char', mode: 'varchar' },
      { type: 'char', mode: 'nvarchar' },
      { type: 'num', mode: 'decimal' },
    ]);
    // No entry lists `timestamp` as a synonym, so the names in its own entry are tried next, and
    // the first, `ts`, is a mode of `num`.
    expect(convert({ mode: 'timestamp' })).toMatchObject({ type: 'num', mode: 'ts' });
  });
});
