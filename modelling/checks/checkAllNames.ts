import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { changeInReference } from '../edits/referenceDifferences.ts';
import { isReference } from '../navigation.ts';
import { isVodaravoReference } from '../references/referenceKinds.ts';
import { checkNames, hasGivenNames } from './checkNames.ts';

/** Marks the names of a whole model: somebody may have edited its file by hand, or under other rules. */
export const checkAllNames = (target: TargetConfigs, model: Model): Model => {
  const checkFields = <Owner extends TreeItem>(owners: readonly Owner[] | undefined) =>
    owners && mapList(owners, (owner) => checkNamesBelow(target, model, owner));
  const checked = withChanges(model, { collections: checkFields(model.collections), views: checkFields(model.views) });

  return checkNamesOfObjects(target, checked);
};

/** All but the fields of entities and views, which are the many. */
export const checkNamesOfObjects = (target: TargetConfigs, model: Model): Model => {
  const check = { target, model };
  const { buckets, collections, views, graphConnections, definitions } = model;
  const groupOf = ({ bucketId }: { readonly bucketId?: string }): string | undefined => bucketId;

  return withChanges(model, {
    ...(buckets && { buckets: checkNames({ ...check, category: 'bucket', siblings: buckets }) }),
    ...(collections && {
      collections: checkNames({ ...check, category: 'collection', siblings: collections, groupOf }),
    }),
    ...(views && { views: checkNames({ ...check, category: 'view', siblings: views, groupOf }) }),
    ...(graphConnections && {
      graphConnections: mapList(graphConnections, (edge) => checkNamesBelow(target, model, edge)),
    }),
    ...(definitions && { definitions: checkNamesBelow(target, model, definitions) }),
  });
};

export const checkNamesBelow = <Owner extends TreeItem>(target: TargetConfigs, model: Model, owner: Owner): Owner => {
  // A field of its own may be called like one that the polyglot model has, or gets later.
  if (isVodaravoReference(owner) && owner.referenceDiff) {
    return changeInReference(model, { reference: owner, fieldPath: [] }, (shown) =>
      isReference(shown) ? shown : checkNamesBelow(target, model, shown),
    );
  }
  const checkChildren = <Item extends TreeItem>(item: Item): Item => {
    const { properties, definitions } = item;
    if (!properties && !definitions) return item;

    const siblings = hasGivenNames(item) ? undefined : properties;
    return withChanges<TreeItem>(item, {
      ...(siblings && { properties: checkNames({ target, model, category: 'field', siblings }) }),
      ...(definitions && { definitions: checkChildren(definitions) }),
    }) as Item;
  };
  return mapPropertiesWithDefinitions(owner, checkChildren);
};
