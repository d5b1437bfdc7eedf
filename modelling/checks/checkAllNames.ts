import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { checkNames, hasGivenNames } from './checkNames.ts';

/** Marks the names of a whole model: somebody may have edited its file by hand, or under other rules. */
export const checkAllNames = (target: TargetConfigs, model: Model): Model => {
  const check = { target, model };
  const checkChildren = <Item extends TreeItem>(item: Item): Item => {
    const { properties, definitions } = item;
    const siblings = hasGivenNames(item) ? undefined : properties;
    return withChanges<TreeItem>(item, {
      ...(siblings && { properties: checkNames({ ...check, category: 'field', siblings }) }),
      ...(definitions && { definitions: checkChildren(definitions) }),
    }) as Item;
  };
  const { buckets, collections, views, definitions } = model;
  const groupOf = ({ bucketId }: { readonly bucketId?: string }): string | undefined => bucketId;

  return withChanges(model, {
    ...(buckets && { buckets: checkNames({ ...check, category: 'bucket', siblings: buckets }) }),
    ...(collections && {
      collections: checkNames({
        ...check,
        category: 'collection',
        siblings: mapPropertiesWithDefinitions(collections, checkChildren),
        groupOf,
      }),
    }),
    ...(views && { views: checkNames({ ...check, category: 'view', siblings: views, groupOf }) }),
    ...(definitions && { definitions: mapPropertiesWithDefinitions(definitions, checkChildren) }),
  });
};
