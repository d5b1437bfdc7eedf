/*
 * Finds which field ids an item lost between two states, and clears a model of what still leads to
 * such ids. Relationships go first, then key rows and view fields, and references are turned into
 * plain content last. That last step needs the earlier model, where the lost fields still exist.
 */
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { mapList, without } from '../../model/lists.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { convertReferenceToAttribute } from '../../modelling/convert/references.ts';
import { withoutObjects } from '../../modelling/edits/withoutObjects.ts';
import { renewIds } from '../../modelling/items/duplicate.ts';
import { mapKeyRows, type KeyRow } from '../../modelling/keys/keyLinks.ts';

/** The ids of what the item had below it and its successor has not. */
export const findLostFields = (before: TreeItem, after: TreeItem): readonly Id[] => {
  // Only ids count, so a field that was renamed or moved within the item is kept.
  const kept = new Set(listIds(after));
  return listIds(before).filter((id) => !kept.has(id));
};

/**
 * Goes through all levels, definitions included, but leaves out the id of the item itself.
 */
const listIds = ({ properties = [], definitions }: TreeItem): readonly Id[] =>
  [...properties, ...(definitions?.properties ?? [])].flatMap((field) => [field.id, ...listIds(field)]);

interface Loss {
  readonly target: TargetConfigs;
  /** The model that still had them. */
  readonly before: Model;
  readonly lost: ReadonlySet<Id>;
}

/**
 * Nothing leads to fields that an import took away: relationships, keys and views let them go, and a reference gets
 * the content that it showed.
 */
export const forgetLostFields = (model: Model, { target, before, lost }: Loss): Model => {
  if (lost.size === 0) return model;

  // One lost id anywhere on the path is enough: with `a` lost, the path [a, b] leads nowhere, even
  // if `b` is still known.
  const isLost = (path: IdPath = []): boolean => path.some((id) => lost.has(id));
  // A relationship with several fields goes as a whole if just one of them, on either side, is
  // lost.
  const broken = (model.relationships ?? []).filter(({ parentField, childField }) =>
    [...getFieldPaths(parentField), ...getFieldPaths(childField)].some(isLost),
  );
  const {
    buckets = [],
    collections = [],
    views = [],
    ...rest
  } = withoutObjects(target, model, new Set(broken.map(({ id }) => id)));
  const change = (row: KeyRow): KeyRow | undefined => (lost.has(row.keyId ?? '') || isLost(row.path) ? undefined : row);
  const forgotten: Model = {
    ...rest,
    buckets: mapList(buckets, (item) => mapKeyRows({ target, item, category: 'bucket', change })),
    collections: mapList(collections, (item) => mapKeyRows({ target, item, category: 'collection', change })),
    views: mapList(views, (view) =>
      withChanges(view, { properties: without<Field>(view.properties ?? [], ({ refIdPath }) => isLost(refIdPath)) }),
    ),
  };

  // The field keeps its own id when it gets the content, so what leads to the field itself still
  // finds it.
  return mapFields(forgotten, (field) =>
    isLost(field.refIdPath)
      ? renewIds(convertReferenceToAttribute(target, field, before), { id: field.id }).item
      : field,
  );
};
