import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Id } from '../../model/ids.ts';
import { pick } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import type { ReadFile } from './channels.ts';
import { arrangeAsRead } from './arrangeAsRead.ts';
import { requireOnlyShared, joinItem } from './joinItems.ts';
import { pairIds } from './pairIds.ts';

/**
 * Combines files into one entity with the fields of all, named after the first. If two differ in a field, the later one
 * wins. Relationships between the combined entities lead from the entity to itself, and are dropped if both ends are
 * the same field.
 */
export const combineFiles = (target: TargetConfigs, files: readonly ReadFile[]): readonly ReadFile[] => {
  const results = files.map(({ result }) => result);
  const [first, ...others] = results.flatMap(({ parts }) => parts.collections ?? []);
  const leading = files.find(({ result }) => result.parts.collections?.length);
  if (!first || !leading) return files;

  const idMap: Record<Id, Id> = {};
  const entity = others.reduce((own, other) => {
    const known = arrangeAsRead(target, { own, read: other }, 'business');
    pairIds(known, other, { target, idMap, displayName: 'business' });
    const paired = replaceIdsByMap(idMap, other);
    const merged = joinItem(known, paired, { target, category: 'collection' });
    return { ...requireOnlyShared(merged, [known, paired]), ...pick(first, ['collectionName', 'code', 'bucketId']) };
  }, first);
  const definitions = results.flatMap(({ parts }) => parts.definitions ?? []);
  const inOne = <Item extends object>(item: Item): Item => ({
    ...replaceIdsByMap(idMap, item),
    ...pick(first, ['bucketId']),
  });
  const views = results.flatMap(({ parts }) => parts.views ?? []).map(inOne);
  const relationships = results
    .flatMap(({ parts }) => parts.relationships ?? [])
    .map(inOne)
    .filter(({ parentField, childField }) => !isEqual(parentField, childField));
  const result = {
    ...leading.result,
    parts: { ...leading.result.parts, collections: [entity], definitions, views, relationships },
    warnings: results.flatMap(({ warnings = [] }) => warnings),
    reducedChoices: results.flatMap(({ reducedChoices = [] }) => reducedChoices),
  };
  return [{ ...leading, result }];
};
