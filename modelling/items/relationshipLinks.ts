/*
 * Reads and strips the relationship properties copied onto a field; both functions work from the
 * same key list, so what one reads the other removes.
 */
import type { Field, TreeItem } from '../../model/field.ts';
import { omit, pick } from '../../model/objects.ts';
import { relationshipLinkKeys } from '../../model/propertyRoles.ts';

/** What a field repeats of the relationships that begin or end at it. */
export type RelationshipLinks = Readonly<
  Pick<
    Partial<Field>,
    'childRelationships' | 'foreignCollection' | 'foreignField' | 'parentRelationship' | 'relationshipType'
  >
>;

export const getRelationshipLinks = (item: TreeItem): RelationshipLinks | undefined => {
  const { parentRelationship, childRelationships } = item;

  // An empty childRelationships list counts as none, so an item with only foreignField set gives
  // undefined.
  return parentRelationship || childRelationships?.length ? pick(item, relationshipLinkKeys) : undefined;
};

export const deleteRelationshipLinks = <Item extends TreeItem>(item: Item): Item => omit(item, relationshipLinkKeys);
