import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import { mapFields, mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import {
  convertReferenceToAttribute,
  convertReferenceToAttributeByDefinition,
} from '../../modelling/convert/references.ts';
import { renewIds } from '../../modelling/items/duplicate.ts';
import {
  getDefinitionByReferenceWithoutReferenceDiffResolving,
  isReference,
  isThere,
} from '../../modelling/navigation.ts';
import { isForeignReference } from '../../modelling/references/referenceKinds.ts';
import { withContent } from './mergeItems.ts';
import { openReference } from './shownItems.ts';

interface Merged {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** Models in which lost definitions can be found. */
  readonly sources: readonly Model[];
}

/**
 * Where a definition wasn't taken, fields that refer to it get the content that they showed. Fields of views are
 * another matter: they go with what they show.
 */
export const settleReferences = (merged: Merged): Model => {
  const { model } = merged;
  const isView = (item: TreeItem): boolean => indexById(model.views).has(item.id);
  const settled = mapFields(model, (field, parent) => (isView(parent) ? field : settleField(merged, field)));

  return withChanges(settled, {
    ...(settled.collections && {
      collections: mapList(settled.collections, (entity) => settleDifferences(merged, entity, [entity.id])),
    }),
  });
};

interface Way {
  /** The definitions that the field has come out of. One that contains itself has no end. */
  readonly passed?: readonly Id[];
  /** What has the internal definitions that it can refer to, where that isn't simply its entity. */
  readonly homes?: readonly Id[];
}

const settleField = (merged: Merged, field: Field, way: Way = {}): Field => {
  const { target, model, sources } = merged;
  const { refIdPath = [], refType, ref = '' } = field;
  if (!isReference(field)) return field;

  const isInReach = refType !== 'internal' || !way.homes || way.homes.some((id) => refIdPath.includes(id));
  // Only what another model defines can be shown with differences.
  const isOwnWithDifferences = field.referenceDiff !== undefined && !leadsToForeign(field, model);
  if (isInReach && !isOwnWithDifferences && isThere(model, refIdPath)) return settleDifferences(merged, field);

  const block = refType === 'internal' && !isOwnWithDifferences ? findInternalBlock(model, refIdPath, ref) : undefined;
  if (isInReach && block) return { ...field, refIdPath: [...refIdPath.slice(0, 1), block, ref] };

  const { passed = [] } = way;
  const source = sources.find((each) => isThere(each, refIdPath)) ?? model;
  const content = renewIds(convertReferenceToAttribute(target, field, source), { id: field.id }).item;
  const further = { ...way, passed: [...passed, ref] };
  // A definition may be a reference itself, to one that wasn't taken either.
  if (isReference(content)) {
    return passed.includes(ref)
      ? convertReferenceToAttributeByDefinition({ target, reference: field, definition: undefined })
      : settleField(merged, content, further);
  }
  if (passed.includes(ref)) return { ...content, properties: [] };
  return mapFieldsBelow(content, (below) => settleField(merged, below, further));
};

const leadsToForeign = (field: Field, model: Model): boolean => {
  const definition = getDefinitionByReferenceWithoutReferenceDiffResolving(field, model);
  return isForeignReference(field, model) || (definition !== undefined && isForeignReference(definition, model));
};

/** The internal definitions of an entity may stand in the block of the other side. */
const findInternalBlock = (model: Model, [entityId = '']: IdPath, ref: Id): Id | undefined => {
  const block = indexById(model.collections).get(entityId)?.definitions;
  return indexById(block?.properties).has(ref) ? block?.id : undefined;
};

/** What a reference has otherwise than its definition may refer to something, too. */
const settleDifferences = <Reference extends Entity | Field>(
  merged: Merged,
  reference: Reference,
  homes?: readonly Id[],
): Reference => {
  const { item, definition } = reference.referenceDiff ? openReference(reference, merged.model) : {};
  if (!item || !definition) return reference;

  const way = homes ? { homes: [...homes, definition.id] } : {};
  const content = mapFieldsBelow(item, (field) => settleField(merged, field, way));
  return content === item ? reference : withContent(reference, content, definition);
};
