/*
 * Checks how nested entities of a polyglot model arrive in targets with and without choices, and
 * that a derived model stays stable when it is updated. The tests share one model, people, and
 * most compare short text outlines of the converted entities and relationships. The last one goes
 * through deriveOrUpdate twice, since ids that changed between runs would only show there.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../../common/breathe.ts';
import { mongoDbTarget, polyglotTarget } from '../../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Entity } from '../../../model/entity.ts';
import { emptyLayout } from '../../../model/layout.ts';
import type { Model } from '../../../model/model.ts';
import { exampleTarget } from '../../../testing/examplePlugin.ts';
import { findFaults } from '../../../testing/invariants.ts';
import { classesTarget } from '../../../testing/nestingPlugins.ts';
import { outlineParts } from '../../../testing/outlineParts.ts';
import { polyglotShop, table, deriveOrUpdate, text } from '../../../testing/polyglotShop.ts';
import { getEmptyModel } from '../../items/newEntities.ts';
import { convertModelToTarget } from './convertModel.ts';

/**
 * The first of the parents becomes the main one. Under the main parent an entity keeps its id,
 * while the others get copies with ids of their own.
 */
const entity = (id: string, parents: readonly string[], childCollection: readonly string[] = []): Entity => ({
  ...table(id, [text(`${id}No`, { primaryKey: true })]),
  ...(parents.length > 0 && { parentCollection: parents[0], parentCollections: parents }),
  childCollection,
});

/**
 * Covers three cases at once: pilot is two levels deep, guest has a second parent, and the
 * relationship ends at a field that moves when pilot is folded into person.
 */
const people: Model = {
  ...polyglotShop,
  collections: [
    entity('person', [], ['crew', 'guest']),
    entity('crew', ['person'], ['pilot']),
    entity('guest', ['person', 'payer']),
    entity('pilot', ['crew']),
    entity('payer', [], ['guest']),
  ],
  views: [],
  relationships: [
    {
      id: 'pays',
      name: 'pays',
      parentCollection: 'payer',
      parentField: [['payer', 'payerNo']],
      childCollection: 'pilot',
      childField: [['pilot', 'pilotNo']],
    },
  ],
};

const convert = (to: TargetConfigs, model = people) => {
  const { collections, relationships } = atOnce(convertModelToTarget({ from: polyglotTarget, to, model }));
  return outlineParts({ collections, relationships });
};

test('nested entities become alternatives in their roots, and relationships follow', () => {
  // The nested keys lose their star, as only a root keeps its primary key. The last alternative
  // with "not" admits a person who has neither crew nor guest.
  expect(convert(mongoDbTarget)).toEqual([
    'person { personNo* string, oneOf { document { crew! document { crewNo string, oneOf { document { pilot! document { pilotNo string } }, document { not } } } }, document { guest! document { guestNo string } }, document { not } } }',
    'payer { payerNo* string, oneOf { document { guest! document { guestNo string } }, document { not } } }',
    'person.crew.pilot.pilotNo -> payer.payerNo (0..n)',
  ]);
});

test('without choices they are plain fields', () => {
  // Only the roots remain, person at 0 and payer at 1. The guest has no exclamation mark here,
  // because only an entity inside an alternative is made required.
  expect(convert(exampleTarget)[1]).toEqual('payer { payerNo!* varchar, guest json { guestNo jsonString } }');
});

test('a circle of nested entities is cut, and one holds the other', () => {
  // Each names the other as its main parent, so neither is a root by itself.
  const collections = [entity('a', ['b'], ['b']), entity('b', ['a'], ['a'])];

  expect(convert(mongoDbTarget, { ...people, collections })).toHaveLength(1);
});

// The last number is the count of entities: 2 are the roots person and payer, 5 are as many as
// people has.
test.each([
  [mongoDbTarget, false, 2],
  [exampleTarget, true, 5],
  [classesTarget, false, 5],
])('a derived model is sound, and an update finds all again (%#)', (target, normalization, entityCount) => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: people, normalization });

  expect(model.collections).toHaveLength(entityCount);
  expect(findFaults(model, emptyLayout, target).filter((fault) => !fault.includes('diagram'))).toEqual([]);
  // This compares identity, so an equal copy would fail too: the update has to find each item by
  // its id and change nothing.
  expect(deriveOrUpdate({ target, model, polyglotModel: people }).model).toBe(model);
});
