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
import { getProperty, omit } from '../../../model/objects.ts';
import { relationshipLinkKeys } from '../../../model/propertyRoles.ts';
import { addArraysOnTop } from '../../adapters/arrays.ts';
import { applyAdapter } from '../../adapters/versionAdapters.ts';
import { repairNesting } from '../../entities/repairNesting.ts';
import { isTypeEnabled } from '../../fieldTypes/nesting.ts';
import { getCompositeKeyIds } from '../../keys/compositeKeys.ts';
import { resetCompositeKey } from '../../keys/fieldKeys.ts';
import { withKeyOrder } from '../../keys/keyOrder.ts';
import { findKeyKeyword } from '../../keys/setPrimaryKey.ts';
import { normalize } from '../../normalization/normalize.ts';
import { gatherCustomProperties } from '../../relationships/customProperties.ts';
import { convertTypesToTarget } from '../../typeMapping/convertModel.ts';
import { asOwnField } from '../breakLink.ts';
import { dissolveChoices } from './dissolveChoices.ts';
import { fitFields } from './fitFields.ts';
import { fitObjects } from './fitObjects.ts';
import { createReplacer, moveInternalDefinitions, fitReferences } from './fitReferences.ts';
import { isPolyglotTarget } from '../links.ts';
import { convertChildEntitiesToFields } from './nestedAsFields.ts';

export interface Conversion {
  readonly from: TargetConfigs;
  readonly to: TargetConfigs;
  readonly model: Model;
  /** The model that will take the result. Its version decides which types there are. */
  readonly targetModel?: Model | undefined;
  /** Whether documents and arrays become entities, if the target supports that. */
  readonly normalization?: boolean | undefined;
  /** With normalization: notes where each field is. Once documents are tables of their own, nobody knows that any more. */
  readonly traceBeforeSplit?: ((model: Model) => Model) | undefined;
  /** The objects that the derived model has taken from this model before. */
  readonly former?: readonly TreeItem[] | undefined;
}

/**
 * Converts a model to another target: its types, its properties, and only what the target's features allow. Items keep
 * their ids, and new items get ids made from those, so the same model always gives the same result. Fields don't repeat
 * their relationships in it, nor definitions their users: the caller adds both when it takes the result. It also gives
 * sizes to the columns that are marked to have none.
 */
export function* convertModelToTarget(conversion: Conversion): Sliced<Model> {
  const { from, to, targetModel } = conversion;
  const normalization = Boolean(conversion.normalization) && canNormalize(to);
  const offered = isPolyglotTarget(from) ? withoutPolyglotOnly(conversion.model) : conversion.model;
  const own = fitReferences(conversion, withoutNotes(conversion, offered));
  yield;
  // With normalization, nested entities stay entities, joined to their parents.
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
      marksUnsized: true,
      checkTypeAllowed: (field, _path, type) =>
        !targetModel || isTypeEnabled({ target: to, model: targetModel, path: [], type, field }),
    },
    // Normalization keeps the fields of all alternatives.
    normalization ? plain : yield* dissolveChoices(conversion, plain),
  );
  const versioned = targetModel?.dbVersion ? { ...typed, dbVersion: targetModel.dbVersion } : typed;
  const fitted = yield* fitObjects(
    to,
    yield* fitFields(to, normalization ? normalizeModel(conversion, versioned) : versioned),
  );

  return applyConversionAdapter(conversion, fitted);
}

/**
 * Applies the adapter that a plugin has for models converted to its target: from a polyglot model, or from another
 * target.
 */
export const applyConversionAdapter = ({ from, to }: Pick<Conversion, 'from' | 'to'>, model: Model): Model => {
  const adapter = isPolyglotTarget(from) ? to.vodaravoAdapterConfigJSON : to.targetConvertAdapterConfigJSON;
  return adapter ? applyAdapter({ target: to, model }, adapter) : model;
};

export const canNormalize = (target: TargetConfigs): boolean =>
  checkStrictlyFeatureByPath(target, 'enableComplexTypesNormalization') === true;

const normalizeModel = ({ to: target, former, traceBeforeSplit }: Conversion, whole: Model): Model => {
  const model = traceBeforeSplit?.(whole) ?? whole;
  const { collections, relationships, definitions } = model;
  // The definitions have become entities, so references are replaced by their content.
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

/**
 * Removes items that are marked to exist in polyglot models only. Links to them are removed when the objects are
 * fitted.
 */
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
    // A view whose container is missing couldn't be chosen.
    views: withoutMarked(model.views).filter(({ bucketId }) => !bucketId || indexById(model.buckets).has(bucketId)),
    relationships: withoutMarked(model.relationships),
    ...(model.definitions && { definitions: withoutMarkedBelow(model.definitions) }),
  });
};

/** Removes what the application has stored on fields and only holds in their own model. */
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
    const dimensions = getProperty(field, dimensionsKeyword);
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

/** Marks the fields of the primary key. Targets without one have a partition key and a sort key instead. */
const withMarkedKey = (target: TargetConfigs, entity: Entity): Entity => {
  const { properties = [] } = entity;
  const partitioning = ['partitionKey', 'sortKey'].flatMap((keyword, place) =>
    properties.filter(
      (field) => getProperty(field, keyword) === true && findKeyKeyword({ target, field, place }) === keyword,
    ),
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

/** The property in which the columns of relational targets list their dimensions as arrays. */
const dimensionsKeyword = 'array_type';
