import type { Sliced } from '../../../common/breathe.ts';
import { checkFeature, checkStrictlyFeatureByPath, hasNestedEntities } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { getAssociatedId } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList, without } from '../../../model/lists.ts';
import { mapFields } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import { omit } from '../../../model/objects.ts';
import { addArraysOnTop } from '../../adapters/arrays.ts';
import { applyAdapter } from '../../adapters/versionAdapters.ts';
import { repairNesting } from '../../entities/repairNesting.ts';
import { isTypeEnabled } from '../../fieldTypes/nesting.ts';
import { relationshipLinkKeys } from '../../items/relationshipLinks.ts';
import { getCompositeKeyIds } from '../../keys/compositeKeys.ts';
import { resetCompositeKey } from '../../keys/fieldKeys.ts';
import { withKeyOrder } from '../../keys/keyOrder.ts';
import { findKeyKeyword } from '../../keys/setPrimaryKey.ts';
import { normalize } from '../../normalization/normalize.ts';
import { gatherCustomProperties } from '../../relationships/customProperties.ts';
import { convertTypesToTarget } from '../../typeMapping/convertModel.ts';
import { asOwnField } from '../breakLink.ts';
import { fitFields } from './fitFields.ts';
import { fitObjects } from './fitObjects.ts';
import { createReplacer, moveInternalDefinitions, fitReferences } from './fitReferences.ts';
import { isPolyglotTarget } from '../links.ts';
import { convertChildEntitiesToFields } from './nestedAsFields.ts';

export interface Conversion {
  readonly from: TargetConfigs;
  readonly to: TargetConfigs;
  readonly model: Model;
  /** The model that the result is meant for: its version decides which types there are. */
  readonly targetModel?: Model | undefined;
  /** Documents and arrays become entities, where the target wants that. */
  readonly normalization?: boolean | undefined;
  /** What the target's model has taken from this one before. */
  readonly former?: readonly TreeItem[] | undefined;
}

/**
 * A model in the terms of another target: its types, its properties, and only what its features allow. Items keep their
 * ids, and what is made on the way has ids that follow from those, so the same model always gives the same result.
 * Fields don't repeat their relationships in it, nor definitions their users: whoever takes it in settles that.
 */
export function* convertModelToTarget(conversion: Conversion): Sliced<Model> {
  const { from, to, targetModel } = conversion;
  const normalization = Boolean(conversion.normalization) && canNormalize(to);
  const offered = isPolyglotTarget(from) ? withoutPolyglotOnly(conversion.model) : conversion.model;
  const own = fitReferences(conversion, withoutNotes(conversion, offered));
  yield;
  // Normalization leaves nested entities what they are, and joins them to their parents.
  const foldsEntities = isPolyglotTarget(from) && !hasNestedEntities(to) && !normalization;
  const plain = moveInternalDefinitions(
    to,
    foldsEntities ? convertChildEntitiesToFields({ target: from, model: own }, to) : own,
  );
  const typed = yield* convertTypesToTarget(
    {
      from,
      to,
      normalization,
      checkTypeAllowed: (field, _path, type) =>
        !targetModel || isTypeEnabled({ target: to, model: targetModel, path: [], type, field }),
    },
    plain,
  );
  const versioned = targetModel?.dbVersion ? { ...typed, dbVersion: targetModel.dbVersion } : typed;
  const fitted = yield* fitObjects(
    to,
    yield* fitFields(to, normalization ? normalizeModel(conversion, versioned) : versioned),
  );

  return applyConversionAdapter(conversion, fitted);
}

/** A plugin has the last word on what comes to its target: from a polyglot model, or from that of another target. */
export const applyConversionAdapter = ({ from, to }: Pick<Conversion, 'from' | 'to'>, model: Model): Model => {
  const adapter = isPolyglotTarget(from) ? to.vodaravoAdapterConfigJSON : to.targetConvertAdapterConfigJSON;
  return adapter ? applyAdapter({ target: to, model }, adapter) : model;
};

export const canNormalize = (target: TargetConfigs): boolean =>
  checkStrictlyFeatureByPath(target, 'enableComplexTypesNormalization') === true;

const normalizeModel = ({ to: target, former }: Conversion, model: Model): Model => {
  const { collections, relationships, definitions } = model;
  // No definition is left for them to refer to.
  const views = model.views?.map(createReplacer({ target, model, isReplaced: ({ refType }) => refType === 'model' }));
  const normalized = normalize({
    target,
    model,
    collections,
    relationships,
    views,
    definitions: definitions?.properties,
    former,
  });

  return { ...model, ...normalized, definitions: definitions && { ...definitions, properties: [] } };
};

/** Whatever leads to something that is gone now is dropped when the objects are fitted. */
const withoutPolyglotOnly = (model: Model): Model => {
  const isMarked = (item: TreeItem): boolean => item.vodaravoOnly === true;
  const goneContainers = new Set<unknown>(model.buckets?.filter(isMarked).map(({ id }) => id));
  const withoutMarked = <Item extends TreeItem>(items: readonly Item[] = []): readonly Item[] =>
    mapList(
      without(items, (item) => isMarked(item) || goneContainers.has(item.bucketId)),
      withoutMarkedBelow,
    );
  const withoutMarkedBelow = <Item extends TreeItem>(item: Item): Item =>
    item.properties
      ? {
          ...item,
          properties: withoutMarked(item.properties),
          ...(item.definitions && { definitions: withoutMarkedBelow(item.definitions) }),
        }
      : item;

  return repairNesting({
    ...model,
    buckets: withoutMarked(model.buckets),
    collections: withoutMarked(model.collections),
    // One whose container is missing is offered nowhere.
    views: withoutMarked(model.views).filter(({ bucketId }) => !bucketId || indexById(model.buckets).has(bucketId)),
    relationships: withoutMarked(model.relationships),
    ...(model.definitions && { definitions: withoutMarkedBelow(model.definitions) }),
  });
};

/** What the application has noted on fields is true in their own model only. */
const withoutNotes = ({ from, to }: Conversion, model: Model): Model => {
  const holdsArrays = isPolyglotTarget(to) && !checkFeature(to, 'disableChildren');
  const collections = model.collections?.map((entity) => {
    const { definitions = { id: getAssociatedId('definitions', entity.id), type: 'definitions' } as const } = entity;
    return {
      ...(isPolyglotTarget(to) ? withMarkedKey(from, entity) : entity),
      definitions: { properties: [], ...definitions },
    };
  });
  const relationships = model.relationships?.map((relationship) => gatherCustomProperties(from, relationship));

  return mapFields({ ...model, collections, relationships }, (noted) => {
    const field = omit(asOwnField(noted), notes);
    const dimensions = field[dimensionsKeyword];
    return holdsArrays && Array.isArray(dimensions) && dimensions.length > 0
      ? addArraysOnTop({
          target: from,
          polyglotTarget: to,
          field,
          typeOfVodaravoArray: 'array',
          keyword: dimensionsKeyword,
        })
      : field;
  });
};

/** The primary key as marks on its fields. A partition key and a sort key are that, where a target has no other. */
const withMarkedKey = (target: TargetConfigs, entity: Entity): Entity => {
  const { properties = [] } = entity;
  const partitioning = ['partitionKey', 'sortKey'].flatMap((keyword, place) =>
    properties.filter((field) => field[keyword] === true && findKeyKeyword({ target, field, place }) === keyword),
  );
  const listed = [...getCompositeKeyIds(target, entity), ...partitioning.map(({ id }) => id)];
  if (listed.length === 0) return entity;

  const mark = (field: Field): Field =>
    field.primaryKey || field.compositePrimaryKey || partitioning.includes(field)
      ? { ...resetCompositeKey(field), primaryKey: true }
      : field;
  return withKeyOrder({ ...entity, properties: properties.map(mark) }, listed);
};

const notes = [...relationshipLinkKeys, 'definitionRefs', 'error', 'sources', 'vodaravoOnly'];

/** Where the columns of relational targets say that they are arrays. */
const dimensionsKeyword = 'array_type';
