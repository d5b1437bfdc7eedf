/*
 * Settles the sizes and types of columns in a model for a target that has a written dialect; for
 * others the model is returned untouched. Columns carry a mark while their size is open. It is
 * dropped first where the sizes match the former items, then fitUnsized and fitToKeys deal with
 * the columns still marked. Aligning the two ends of keys comes last, since it has to compare the
 * final sizes.
 */
import type { TargetConfigs } from '../../../config/target.ts';
import { getWrittenDialect } from '../../../config/writtenDialect.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { without } from '../../../model/lists.ts';
import { mapFields } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import { getProperty, omit } from '../../../model/objects.ts';
import { typeKeys } from '../../../model/propertyRoles.ts';
import { alignKeys } from '../../columnTypes/alignKeys.ts';
import { fitToKeys, fitUnsized, isUnsized, sizes } from '../../columnTypes/unsizedColumns.ts';
import { indexFields } from '../../fieldIndex.ts';

/**
 * Gives columns without a size the one that they would get from a script, and both ends of a key the same type. Those
 * that the derived model has taken before keep theirs, since its database has them like that, and new ones that refer
 * to them get it, too.
 */
export const fitSizes = (target: TargetConfigs, model: Model, former: readonly TreeItem[]): Model => {
  if (!getWrittenDialect(target)) return model;

  const known = new Map<Id, TreeItem>(
    former.flatMap((item) => [
      [item.id, item],
      ...[...indexFields(item)].map(([id, { field }]) => [id, field] as const),
    ]),
  );
  // Missing, empty and zero sizes count as equal, so a length that went from undefined to an empty
  // string is no change.
  const isAsBefore = (field: Field): boolean =>
    sizes.every((keyword) => (getProperty(known.get(field.id), keyword) || '') === (getProperty(field, keyword) || ''));
  const marked = mapFields(model, (field) => (isUnsized(field) && isAsBefore(field) ? withoutMark(field) : field));

  const { collections, definitions, relationships } = marked;
  const fitted = fitUnsized(target, { collections, definitions: definitions?.properties, relationships });
  const whole = {
    ...marked,
    collections: fitted.collections,
    ...(definitions && { definitions: { ...definitions, properties: fitted.definitions } }),
  };
  // The marks must last until here, because withSizedColumns tells by them which columns to leave
  // out of the model that is passed as the state before.
  const sized = mapFields(fitToKeys({ target, before: withSizedColumns(whole) }, whole), withoutMark);
  const { collections: tables = [], relationships: keys = [] } = sized;
  // The same sizes aren't enough: a column whose length stayed but whose type changed isn't known,
  // so aligning isn't told to spare it.
  const isKnown = (field: Field): boolean => isAsBefore(field) && hasTypeOf(known.get(field.id), field);
  const aligned = alignKeys(target, { collections: tables, relationships: keys }, isKnown);
  return aligned.changed.length > 0 ? { ...sized, collections: aligned.collections } : sized;
};

const hasTypeOf = (former: TreeItem | undefined, field: Field): boolean =>
  typeKeys.every((keyword) => (getProperty(former, keyword) || '') === (getProperty(field, keyword) || ''));

const withoutMark = (field: Field): Field => (isUnsized(field) ? omit(field, ['_hasNoSize']) : field);

const withSizedColumns = (model: Model): Model => ({
  ...model,
  collections: model.collections?.map((entity): Entity => ({
    ...entity,
    properties: without(entity.properties ?? [], isUnsized),
  })),
});
