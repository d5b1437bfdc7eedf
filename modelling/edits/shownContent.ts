import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { isReferenceToPolyglot } from '../references/referenceKinds.ts';
import { changeInReference } from './referenceDifferences.ts';
import { changeShownItem } from './shownItems.ts';

/** Changes the values and the fields of an entity, and stores how they now differ from its polyglot definition. */
export const changeShownContent = (
  model: Model,
  entity: Entity,
  change: <Content extends object>(content: Content) => Content,
): Entity => {
  if (!isReferenceToPolyglot(entity)) return change(entity);

  const reference = changeShownItem(model, entity, (shown) => ({
    ...shown,
    ...change(omit(shown, ['referenceDiff'])),
  }));
  return changeInReference(model, { reference: reference as Entity, fieldPath: [] }, (shown) => {
    const properties = shown.properties && change(shown.properties);
    return properties === shown.properties ? shown : { ...shown, properties };
  });
};
