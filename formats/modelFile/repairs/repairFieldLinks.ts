import { isEqual, pickBy } from '../../../common/records.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { haveSameItems, mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { isBlank, omit, pick } from '../../../model/objects.ts';
import { relationshipLinkKeys } from '../../../model/propertyRoles.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import type { Place } from '../../../model/treeWalks.ts';
import { mapMarkableFields } from '../../../modelling/edits/referenceDifferences.ts';
import { getRelationshipLinks, type RelationshipLinks } from '../../../modelling/items/relationshipLinks.ts';
import { isReference } from '../../../modelling/navigation.ts';
import { relationshipsOf } from '../../../modelling/relationships/relationshipsOf.ts';
import { getRelationshipLinksOfFields } from '../../../modelling/relationships/population.ts';

/** Updates the links on the fields of entities by the relationships that end at them. */
export const repairFieldLinks = (model: Model): Model => {
  const { collections } = model;
  if (!collections) return model;

  const hasDerived = Boolean(model.vodaravoDefinitions?.properties?.length);
  const repaired = mapList(collections, (entity) => {
    const relationships = relationshipsOf(model, entity.id);
    if (haveSameItems(linkedBy.get(entity), relationships)) return entity;
    const linked = repairLinksOfEntity(model, entity);
    // Content that is shown from a definition has links, too.
    if (linked === entity && !hasDerived && !isReference(entity)) linkedBy.set(entity, relationships);
    return linked;
  });

  return repaired === collections ? model : { ...model, collections: repaired };
};

/** The relationships by which an entity was last updated. Versions of a model share most of both. */
const linkedBy = new WeakMap<Entity, readonly RelationshipRecord[]>();

export const repairLinksOfEntity = (model: Model, entity: Entity): Entity => {
  const findLinks = getRelationshipLinksOfFields(model, entity.id);
  const repair = <Item extends TreeItem>(item: Item, { path }: Place): Item => {
    const present = getRelationshipLinks(item);
    const found = findLinks(path);
    if ((!present && !found) || isSame(present, found)) return item;

    const wanted = withChosenLinks({ model, path, field: item as TreeItem as Field, found });
    return isSame(present, wanted) ? item : { ...omit(item, relationshipLinkKeys), ...dropEmpty(wanted) };
  };
  return mapMarkableFields(model, entity, repair);
};

interface LinkedField {
  readonly model: Model;
  readonly path: IdPath;
  readonly field: Field;
  /** The links by the relationships. */
  readonly found: RelationshipLinks | undefined;
}

/** Adds links that the relationships leave open, as a person has edited them. */
const withChosenLinks = ({ model, path, field, found = {} }: LinkedField): RelationshipLinks => {
  const { childRelationships: listed = [], parentRelationship } = field;
  const { childRelationships: children = [] } = found;
  const isInOtherOrder = listed.length === children.length && children.every((id) => listed.includes(id));

  // A field may be the child in several relationships, and its link may name any of them.
  const named = [indexById(model.relationships).get(parentRelationship ?? '') ?? []].flat();
  const ofNamed = getRelationshipLinksOfFields({ ...model, relationships: named }, path[0] ?? '')(path);

  return {
    // A person has chosen these in the properties pane for a relationship that doesn't exist yet.
    ...(!parentRelationship && pick(field, ['foreignCollection', 'relationshipType'])),
    ...found,
    ...(ofNamed?.parentRelationship && omit(ofNamed, ['childRelationships'])),
    ...(isInOtherOrder && listed.length > 0 && { childRelationships: listed }),
  };
};

const isSame = (left: RelationshipLinks | undefined, right: RelationshipLinks | undefined): boolean =>
  isEqual(left, right) || isEqual(dropEmpty(left), dropEmpty(right));

const dropEmpty = (links: RelationshipLinks = {}): Partial<Field> => pickBy(links, (value) => !isBlank(value));
