import { atOnce, type Sliced } from '../../common/breathe.ts';
import { isEqual, pickBy } from '../../common/records.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapListInSlices } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, omit } from '../../model/objects.ts';
import { relationshipLinkKeys } from '../../model/propertyRoles.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { mapMarkableFields } from '../edits/referenceDifferences.ts';
import { type RelationshipLinks } from '../items/relationshipLinks.ts';
import { getRelationshipLinksOfFields } from './population.ts';

/**
 * Replaces the relationships of a model. Fields repeat the relationships that end at them, and only this function keeps
 * both the same, so every edit of a relationship must use it.
 */
export const withRelationships = (model: Model, relationships: readonly RelationshipRecord[]): Model =>
  atOnce(withRelationshipsInSlices(model, relationships));

/** The same in slices, for thousands of new relationships. */
export function* withRelationshipsInSlices(model: Model, relationships: readonly RelationshipRecord[]): Sliced<Model> {
  const { relationships: before = [] } = model;
  if (relationships === before) return model;

  return yield* linkFieldsInSlices({ ...model, relationships }, findChangedEnds(before, relationships));
}

/** The entities whose fields repeat other relationships now. */
export const findChangedEnds = (
  before: readonly RelationshipRecord[] = [],
  after: readonly RelationshipRecord[] = [],
): ReadonlySet<Id> => new Set(before === after ? [] : findChanged(before, after).flatMap(getEnds));

/** Updates what the fields of these entities repeat of the relationships that end at them. */
export const linkFields = (model: Model, owners: ReadonlySet<Id>): Model => atOnce(linkFieldsInSlices(model, owners));

function* linkFieldsInSlices(model: Model, owners: ReadonlySet<Id>): Sliced<Model> {
  const { relationships = [], collections, definitions } = model;
  const joined = relationships.filter((relationship) => getEnds(relationship).some((id) => owners.has(id)));
  const link = <Owner extends TreeItem>(owner: Owner, ownerId: Id): Owner => {
    const findLinks = getRelationshipLinksOfFields({ ...model, relationships: joined }, ownerId);
    const above = ownerId === owner.id ? [] : [ownerId];
    return mapMarkableFields(model, owner, (item, { path }) => setLinks(item, findLinks([...above, ...path])));
  };

  return {
    ...model,
    ...(collections && {
      collections: yield* mapListInSlices(collections, (each) => (owners.has(each.id) ? link(each, each.id) : each)),
    }),
    ...(definitions && owners.has(model.id) && { definitions: link(definitions, model.id) }),
  };
}

/**
 * The old and the new form of the relationships that have changed. An edit changes few of thousands, mostly side by
 * side.
 */
const findChanged = (
  before: readonly RelationshipRecord[],
  after: readonly RelationshipRecord[],
): readonly RelationshipRecord[] => {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start += 1;
  let end = 0;
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end += 1;

  const gone = before.slice(start, before.length - end);
  const come = after.slice(start, after.length - end);
  const old = new Set(gone);
  const present = new Set(come);
  return [...gone.filter((each) => !present.has(each)), ...come.filter((each) => !old.has(each))];
};

/** The ids of the entities at both ends, or of the model where definitions are joined. */
const getEnds = ({ parentCollection, childCollection, parentField, childField }: RelationshipRecord): readonly Id[] =>
  [parentCollection, childCollection, getFieldPaths(parentField)[0]?.[0], getFieldPaths(childField)[0]?.[0]].filter(
    (id): id is Id => Boolean(id),
  );

const setLinks = <Item extends TreeItem>(item: Item, found: RelationshipLinks | undefined): Item => {
  const links: RelationshipLinks = pickBy(found, (value) => !isBlank(value));
  // Without a relationship, a person may have chosen the foreign entity before the foreign field.
  const isChild = Boolean(item.parentRelationship || links.parentRelationship);
  const cleaned = omit(item, isChild ? relationshipLinkKeys : ['childRelationships']);
  const linked: Item = { ...cleaned, ...links };
  const isSame = relationshipLinkKeys.every(
    (key) => isEqual(linked[key], item[key]) || (isBlank(linked[key]) && isBlank(item[key])),
  );

  return isSame ? item : linked;
};
