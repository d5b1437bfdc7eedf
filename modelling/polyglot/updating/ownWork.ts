import { memoize } from '../../../common/memoize.ts';
import type { ReferenceDiff, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { mapFieldsBelow } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import { isBlank, omit, pick } from '../../../model/objects.ts';
import {
  nestingKeys,
  noteKeys,
  pointingKeys,
  relationshipEndKeys,
  relationshipLinkKeys,
} from '../../../model/propertyRoles.ts';
import { isAddedInReference } from '../../../model/referenceDiff.ts';
import { isReference } from '../../navigation.ts';
import { getNotDuplicatedValues } from '../../references/differentValues.ts';
import { keysOfReference } from '../../references/generateDiff.ts';
import { hasOwnPipeline } from '../../views/ownPipeline.ts';
import { findDerivedObjects, getOriginId, type ObjectDefinition, originKeys } from '../links.ts';
import { type Surroundings, translate } from './derivedObjects.ts';
import { type Difference, listDifferences } from './differences.ts';
import { findDefinition, type Place } from './places.ts';

/** What a derived model says of one item of its source, where that says otherwise, or nothing. */
export interface OwnWork extends Place {
  readonly values: Readonly<Record<string, unknown>>;
  /** The fields that were added to the item. */
  readonly added: readonly TreeItem[];
}

/**
 * A team's work on a derived object and its fields: whatever differs from the source. Everything that decides about it,
 * or tells of it, asks this function.
 */
export const listOwnWork = (model: Model, object: TreeItem): readonly OwnWork[] => {
  const item = findDefinition(model, getOriginId(object));
  if (!item) return [];

  const ofFields = listDifferences(model, { item, path: [item.id] }, object.referenceDiff ?? {});
  return [
    { item, path: [item.id], values: getOwnValues(model, object, item as ObjectDefinition) },
    ...ofFields,
  ].flatMap(({ children, ...difference }: Difference) => {
    const added = (children?.shown ?? []).filter(isAddedInReference) as readonly TreeItem[];
    const work = {
      ...difference,
      values: isOfContainer(difference.item) ? pick(difference.values, noteKeys) : omit(difference.values, notWork),
      added: added.filter((field) => !isOfContainer(field) || !isBlank(pick(field, noteKeys))),
    };
    return isBlank(work.values) && work.added.length === 0 ? [] : work;
  });
};

/** What an object that stores values itself, or the reference to an entity, has otherwise than its definition. */
const getOwnValues = (model: Model, object: TreeItem, definition: ObjectDefinition): ReferenceDiff => {
  const around = getSurroundings(model);
  const given = translate(definition, object.id, around);
  if (isReference(object)) {
    const own = omit(object, [...keysOfReference, ...nestingKeys, ...notWork]);
    // What a reference doesn't store itself is as in its definition.
    return omit(getNotDuplicatedValues(own, pick(given, Object.keys(own))), given.bucketId ? [] : ['bucketId']);
  }

  // Links to what isn't derived any more can't be compared.
  const linkKeys = ['bucketId', 'viewOn', ...relationshipEndKeys];
  const ends = linkKeys.filter((key) => key in given && isBlank(given[key as keyof TreeItem]));
  const [own, theirs] = [object, given].map((each) =>
    omit(
      mapFieldsBelow(each, (field) => omit(field, pointingKeys)),
      [
        ...originKeys,
        ...notWork,
        ...(ends.length > 0 ? linkKeys : []),
        ...(hasOwnPipeline(object) ? [] : ['pipeline']),
      ],
    ),
  );
  return getNotDuplicatedValues(own ?? {}, theirs ?? {});
};

/** An entity has such fields from its container, whose key they follow. What is noted on them is a team's. */
const isOfContainer = (field: TreeItem): boolean => field['containerLevelKey' as keyof TreeItem] === true;

/** What follows from relationships, nesting and checks. */
const notWork: readonly string[] = [
  'id',
  'collectionIds',
  'definitionRefs',
  'error',
  'quorvelanMeta',
  'sources',
  ...relationshipLinkKeys,
];

/** What an object of a derived model stands among. */
export const getSurroundings = memoize((model: Model): Surroundings => {
  const objectIds = new Map<Id, Id>();
  for (const [id, [first]] of findDerivedObjects(model)) if (id !== undefined && first) objectIds.set(id, first.id);
  const { collection = [], view = [] } = Object.groupBy(
    model.vodaravoDefinitions?.properties ?? [],
    ({ definitionEntityType = 'field' }) => definitionEntityType,
  );
  const entityIds = new Set(collection.map(({ id }) => id));
  return { model, objectIds, entityIds, views: view as readonly ObjectDefinition[] };
});
