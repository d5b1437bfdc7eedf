import isEqual from 'lodash/isEqual.js';
import pickBy from 'lodash/pickBy.js';
import type { Field, TreeItem } from '../../../model/field.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { isBlank, omit } from '../../../model/objects.ts';
import { mapPropertiesWithDefinitions } from '../../../model/treeWalks.ts';
import {
  getRelationshipLinks,
  relationshipLinkKeys,
  type RelationshipLinks,
} from '../../../modelling/items/relationshipLinks.ts';
import { getRelationshipLinksOfFields } from '../../../modelling/relationships/population.ts';

/** Lets every field of an entity say what the relationships say that end at it. */
export const repairFieldLinks = (model: Model): Model => {
  const { collections } = model;
  if (!collections) return model;

  const repaired = mapList(collections, (entity) => {
    const links = getRelationshipLinksOfFields(model, entity.id);
    const repair = <Item extends TreeItem>(item: Item): Item =>
      item.id === entity.id ? item : repairLinks(item, links.get(item.id));
    return mapPropertiesWithDefinitions(entity, repair);
  });

  return repaired === collections ? model : { ...model, collections: repaired };
};

const repairLinks = <Item extends TreeItem>(item: Item, links: RelationshipLinks | undefined): Item => {
  const present = getRelationshipLinks(item);
  if (!present && !links) return item;

  return isEqual(dropEmpty(present), dropEmpty(links)) ? item : { ...omit(item, relationshipLinkKeys), ...links };
};

const dropEmpty = (links: RelationshipLinks = {}): Partial<Field> => pickBy(links, (value) => !isBlank(value));
