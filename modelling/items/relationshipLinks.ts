import type { Field, TreeItem } from '../../model/field.ts';
import { omit, pick } from '../../model/objects.ts';

/** What a field repeats of the relationships that begin or end at it. */
export type RelationshipLinks = Readonly<
  Pick<
    Partial<Field>,
    'childRelationships' | 'foreignCollection' | 'foreignField' | 'parentRelationship' | 'relationshipType'
  >
>;

export const relationshipLinkKeys = [
  'childRelationships',
  'parentRelationship',
  'relationshipType',
  'foreignCollection',
  'foreignField',
] as const;

export const getRelationshipLinks = (item: TreeItem): RelationshipLinks | undefined => {
  const { parentRelationship, childRelationships } = item;

  return parentRelationship || childRelationships?.length ? pick(item, relationshipLinkKeys) : undefined;
};

export const deleteRelationshipLinks = <Item extends TreeItem>(item: Item): Item => omit(item, relationshipLinkKeys);
