import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { withNote } from '../../model/systemData.ts';
import { isThere } from '../navigation.ts';
import { withRelationships } from './fieldLinks.ts';

/**
 * After definitions of other models and files were read again: notes the relationships to fields that these lack now,
 * before `repairLinks` removes or shortens them, and brings back those whose fields are there again.
 */
export const restRelationships = (model: Model): Model => {
  const { relationships = [], collections, externalDefinitions, vodaravoDefinitions } = model;
  const foreign = [externalDefinitions, vodaravoDefinitions].map((block) => indexById(block?.properties));
  const isAway = (path: IdPath): boolean => {
    const length = path.findIndex((id) => foreign.some((definitions) => definitions.has(id))) + 1;
    return length > 0 && !isThere(model, path) && isThere(model, path.slice(0, length));
  };
  // What the other model has drawn itself comes from there again.
  const isLacking = (each: RelationshipRecord): boolean => !('ref' in each) && listEnds(each).some(isAway);
  const isWhole = (each: RelationshipRecord): boolean =>
    [each.parentCollection, each.childCollection].every((id) => !id || indexById(collections).has(id)) &&
    listEnds(each).every((path) => isThere(model, path));

  const noted = listRestingRelationships(model);
  const returning = noted.filter(isWhole);
  const back = indexById(returning);
  const present = indexById(relationships);
  // What was left of one with several columns may have got another name meanwhile.
  const restored = relationships.map((each) => {
    const { parentField, childField } = back.get(each.id) ?? each;
    return back.has(each.id) ? { ...each, parentField, childField } : each;
  });
  const missing = returning.filter(({ id }) => !present.has(id));
  const whole = returning.length > 0 ? withRelationships(model, [...restored, ...missing]) : model;
  const resting = noted.filter(isLacking);
  const lost = relationships.filter((each) => isLacking(each) && !indexById(resting).has(each.id));
  return withNote(whole, 'restingRelationships', [...resting, ...lost]);
};

export const listRestingRelationships = ({ quorvelanMeta }: Model): readonly RelationshipRecord[] =>
  (quorvelanMeta?.restingRelationships ?? []) as readonly RelationshipRecord[];

const listEnds = ({ parentField, childField }: RelationshipRecord): readonly IdPath[] => [
  ...getFieldPaths(parentField),
  ...getFieldPaths(childField),
];
