/*
 * Reads small DDL scripts into models, alters one side or reads a second script, and checks what
 * the comparison passes on. Two tests take the result of compareModels, while the other runs
 * findChanges on a finished object comparison and looks at the relationships in its delta.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { isRecordOrList } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { emptyLayout } from '../../model/layout.ts';
import { omit } from '../../model/objects.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { compareModels } from '../../testing/writeAlter.ts';
import { compareModelObjects } from '../visual/compareModels.ts';
import { findChanges } from './findChanges.ts';

/**
 * Gathers the value under each compMod key at whatever depth, and searches inside that value too,
 * so nested records count as well. A plain value ends the recursion.
 */
const listChangeRecords = (value: unknown): readonly object[] =>
  isRecordOrList(value)
    ? Object.entries(value).flatMap(([key, each]) => [
        ...(key === 'compMod' ? [each as object] : []),
        ...listChangeRecords(each),
      ])
    : [];

test('plugins find the same members in each record of a change, and both values of what has changed', async () => {
  const old = await modelOfDdl('CREATE TABLE s.t (id int PRIMARY KEY); CREATE TABLE s.u (t int REFERENCES s.t (id));');
  // Without isActivated, the old table has no value of its own, yet the record must still give
  // true as the old one.
  const [first, second] = old.collections!.map((entity) => omit(entity, ['isActivated']));
  const present = { ...old, collections: [{ ...first!, isActivated: false }, second!] };
  const records = listChangeRecords(compareModels({ ...old, collections: [first!, second!] }, present, 'id'));
  expect(records).toContainEqual(
    expect.objectContaining({ isActivated: { old: true, new: false }, keyspaceName: 's' }),
  );
  expect(records.filter((record) => !('newProperties' in record))).toEqual([]);
});

test('a plugin that writes its scripts itself is only told of relationships that have changed', async () => {
  const read = (type: string) =>
    modelOfDdl(
      `CREATE TABLE s.t (id ${type} PRIMARY KEY); CREATE TABLE s.u (t int CONSTRAINT of_t REFERENCES s.t (id));`,
    );
  const [left, right] = [await read('int'), await read('bigint')].map((model) => ({ model, layout: emptyLayout }));
  const listChanged = (target: TargetConfigs) => {
    // The two models come from separate scripts, so their objects are paired by technical name
    // instead of by id.
    const request = { target, left: left!, right: right!, options: { matching: 'technicalName' } } as const;
    return findChanges(atOnce(compareModelObjects(request))).delta.relationships.new.map(({ name }) => name);
  };
  // Keys between other types must be made anew, which the application does itself in its own dialects.
  expect(listChanged(exampleTarget)).toEqual(['of_t']);
  // With no dialect written by the application, remakesKeys is false, and a key that is itself
  // unchanged is left out.
  expect(listChanged({ ...exampleTarget, forwardEngineeringConfig: {} })).toEqual([]);
});

test('a delta names the fields of a changed relationship, although their tables are as they were', async () => {
  const old = await modelOfDdl(
    'CREATE TABLE s.t (id int PRIMARY KEY); CREATE TABLE s.u (t int REFERENCES s.t (id), other int);',
  );
  const [key] = old.relationships!;
  const other = old.collections!.flatMap(({ properties = [] }) => properties).find(({ name }) => name === 'other');
  // Only the child end moves, from t to other. The relationship keeps its id and its parent end.
  const relationships = [{ ...key!, name: 'other', childField: [[key!.childCollection!, other!.id]] }];
  const { idToNameHashTable = {} } = compareModels(old, { ...old, relationships }, 'id');
  // Here id is the parent end, t the former child end and other the present one.
  expect(Object.values(idToNameHashTable)).toEqual(['id', 't', 'other']);
});
