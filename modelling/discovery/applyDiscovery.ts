/*
 * Writes chosen guesses into a copy of the model, in steps that build on each other. Plain
 * entities get their keys first, and references follow once the new collections are in the model,
 * because their content is resolved through it. Then the fields at the ends of the added
 * relationships are linked in slices, and edges and key types come last. Between steps it awaits
 * breathe, so long runs are interrupted regularly.
 */
import chunk from 'lodash/chunk.js';
import type { Breathe } from '../../common/breathe.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, omit } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { changeItemAt } from '../edits/changeItemAt.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { changeInReference } from '../edits/referenceDifferences.ts';
import { setPrimaryKey } from '../keys/setPrimaryKey.ts';
import { isReference } from '../navigation.ts';
import { resolveEntityReferenceDiff } from '../references/polyglot.ts';
import { withEdges } from '../relationships/edges.ts';
import { linkFields } from '../relationships/fieldLinks.ts';
import { followKeyTypes } from '../relationships/followKeys.ts';

export interface ChosenGuesses {
  /** The paths of key fields. Those in the same entity form one key. */
  readonly keyPaths: readonly IdPath[];
  readonly relationships: readonly RelationshipRecord[];
}

/** Adds these keys and relationships to a model. */
export const applyDiscovery = async (
  request: ModelOfTarget & ChosenGuesses & { readonly breathe: Breathe },
): Promise<Model> => {
  const { target, keyPaths, breathe } = request;
  const keys = Map.groupBy(keyPaths, ([entityId]) => entityId);
  const collections: Entity[] = [];
  for (const entity of request.model.collections ?? []) {
    const paths = keys.get(entity.id);
    collections.push(
      paths && !isReference(entity) ? setPrimaryKey({ target, entity, fieldIds: toIds(paths) }) : entity,
    );
    await breathe();
  }
  // The probability belongs to the guess and must not end up in the stored relationship.
  const added = request.relationships.map((each) => omit(each, ['probability']));
  let model: Model = {
    ...request.model,
    collections,
    relationships: [...(request.model.relationships ?? []), ...added],
  };

  // Each turn takes the model of the previous one, or earlier keys would be lost. A reference
  // without chosen paths leaves it unchanged.
  for (const entity of collections.filter(isReference)) {
    model = setKeyOfReference({ target, model }, entity, keys.get(entity.id) ?? []);
    await breathe();
  }
  // With 120 ends, a slice holds ceil(120 / 50) = 3 entities, which makes 40 slices. Without ends
  // there are no slices and the loop is skipped.
  const ends = listChangedEntities({ keyPaths: [], relationships: added });
  for (const owners of chunk(ends, Math.ceil(ends.length / mostSlices))) {
    model = linkFields(model, new Set(owners));
    await breathe();
  }
  return followKeyTypes({ target, model: withEdges({ target, model }) }, request.model).model;
};

/** Each slice costs a pass over all relationships, so their number is limited. */
const mostSlices = 50;

const toIds = (paths: readonly IdPath[]): readonly Id[] => paths.map((path) => path.at(-1) ?? '');

/** The content of a derived entity belongs to a polyglot model, so the key is stored as a difference. */
const setKeyOfReference = ({ target, model }: ModelOfTarget, reference: Entity, paths: readonly IdPath[]): Model => {
  const entity = paths.length > 0 && resolveEntityReferenceDiff({ model, reference });
  if (!entity) return model;

  const keyed = setPrimaryKey({ target, entity, fieldIds: toIds(paths) });
  // Values are compared by identity, so a keyword that setPrimaryKey passed through untouched
  // isn't stored as a difference. The properties are left to changeInReference.
  const lists = Object.fromEntries(
    Object.entries(keyed).filter(
      ([keyword, value]) => keyword !== 'properties' && value !== getProperty(entity, keyword),
    ),
  );
  const marked = changeInReference(model, { reference, fieldPath: [] }, () => keyed);
  return changeItemAt(model, [reference.id], () => ({
    ...marked,
    referenceDiff: { ...marked.referenceDiff, ...lists },
  }));
};

export const listChangedEntities = ({ keyPaths, relationships }: ChosenGuesses): readonly Id[] =>
  [
    ...new Set([
      ...keyPaths.map(([entityId]) => entityId),
      ...relationships.flatMap(({ parentCollection, childCollection }) => [parentCollection, childCollection]),
    ]),
  ].filter((id) => id !== undefined);
