import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, withChanges } from '../../model/objects.ts';
import {
  convertReferenceToAttribute,
  convertReferenceToAttributeByDefinition,
} from '../../modelling/convert/references.ts';
import { renewIds } from '../../modelling/items/duplicate.ts';
import { getDefinitionByReference, getItemByPath, isReference, isThere } from '../../modelling/navigation.ts';
import { getCopyId } from '../../modelling/polyglot/separateObjects.ts';
import { isForeignReference } from '../../modelling/references/referenceKinds.ts';
import { withContent } from './mergeItems.ts';
import { openReference } from '../visual/shownItems.ts';

interface Merged {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** Models in which lost definitions can be found. */
  readonly sources: readonly Model[];
}

/**
 * Fields that refer to a definition that wasn't taken get the content that they showed. What a view shows of an entity is
 * no such field: it depends on that entity.
 */
export const inlineLostDefinitions = (merged: Merged): Model => {
  const { collections, views, graphConnections, definitions, externalDefinitions, vodaravoDefinitions } = merged.model;
  const inlineBelow = <Item extends TreeItem>(item: Item, ownerId?: Id): Item =>
    mapFieldsBelow(item, (field) => inlineInField(merged, field, { ownerId }));
  const inlineInEntity = (stored: Entity): Entity => {
    const entity = isReference(stored) ? referToCopy(merged.model, stored) : stored;
    return inlineInDifferences(merged, inlineBelow(entity, entity.id), { homes: [entity.id] });
  };
  // The views of a polyglot model show its own entities, which aren't in this model.
  const inlineInDefinition = (definition: Definition): Definition =>
    definition.definitionEntityType === 'view' ? definition : inlineBelow(inlineInField(merged, definition));

  return withChanges(merged.model, {
    ...(collections && { collections: mapList(collections, inlineInEntity) }),
    ...(views && { views: mapList(views, (view) => inlineBelow(view, view.id)) }),
    ...(graphConnections && { graphConnections: mapList(graphConnections, (edge) => inlineBelow(edge, edge.id)) }),
    ...(definitions && { definitions: inlineBelow(definitions, merged.model.id) }),
    ...(externalDefinitions && { externalDefinitions: inlineBelow(externalDefinitions) }),
    ...(vodaravoDefinitions && {
      vodaravoDefinitions: withChanges(vodaravoDefinitions, {
        properties: mapList(vodaravoDefinitions.properties ?? [], inlineInDefinition),
      }),
    }),
  });
};

interface Way {
  /** The definitions that were passed on the way to this field: one that contains itself would never end. */
  readonly passed?: readonly Id[];
  /** The entity that the field belongs to. The field can refer to the internal definitions of this entity. */
  readonly ownerId?: Id | undefined;
  /** Other owners of internal definitions that the field can refer to, if it is among the differences of an entity. */
  readonly homes?: readonly Id[] | undefined;
  /** The definitions whose differences the field is among. A definition may contain itself, with differences. */
  readonly opened?: readonly Id[] | undefined;
}

const inlineInField = (merged: Merged, stored: Field, way: Way = {}): Field => {
  const { target, model, sources } = merged;
  if (!isReference(stored) || stored.refType === 'collectionReference') return stored;

  const field = referToCopy(model, stored);
  const { refIdPath = [], refType, ref = '' } = field;

  const { passed = [], ownerId = refIdPath[0], homes = [ownerId] } = way;
  const isInReach =
    refType === 'internal'
      ? isInternalDefinition(model, refIdPath) && homes.some((id) => id && refIdPath.includes(id))
      : refType !== 'model' || refIdPath[0] === model.id;
  // Only what another model defines can be shown with differences. The keys of a field are its own anyway.
  const hasDifferences = Object.entries(field.referenceDiff ?? {}).some(
    ([key, value]) => !isEqual(getProperty(field, key), value),
  );
  const isOwnWithDifferences = hasDifferences && !leadsToForeign(field, model);
  if (isInReach && !isOwnWithDifferences && isThere(model, refIdPath))
    return inlineInDifferences(merged, field, { opened: way.opened });

  const isOfOwner = refType === 'internal' && !isOwnWithDifferences && homes.some((id) => id === ownerId);
  const block = isOfOwner ? findInternalBlock(model, ownerId, ref) : undefined;
  if (ownerId && block) return { ...field, refIdPath: [ownerId, block, ref] };

  const source = sources.find((each) => isThere(each, refIdPath)) ?? model;
  // Whoever merges, the copied fields have the same ids.
  const createId = (id: Id): Id => getCopyId(id, field.id);
  const content = renewIds(convertReferenceToAttribute(target, field, source), { id: field.id, createId }).item;
  const further = { ...way, passed: [...passed, ref] };
  // A definition may be a reference itself, to one that wasn't taken either.
  if (isReference(content)) {
    return passed.includes(ref)
      ? convertReferenceToAttributeByDefinition({ target, reference: field, definition: undefined })
      : inlineInField(merged, content, further);
  }
  if (passed.includes(ref)) return { ...content, properties: [] };
  return mapFieldsBelow(content, (below) => inlineInField(merged, below, further));
};

/** One side may have an ordinary field where the other one has made a definition of it. */
const isInternalDefinition = (model: Model, path: IdPath): boolean =>
  getItemByPath(model, path.slice(0, -2))?.definitions?.id === path.at(-2);

/** A definition that one side has moved into an entity is a copy where the other one has it. */
const referToCopy = <Reference extends TreeItem>(model: Model, reference: Reference): Reference => {
  const { refIdPath = [], ref = '' } = reference;
  if (isThere(model, refIdPath)) return reference;

  const copyId = getCopyId(ref);
  const copyPath = [...refIdPath.slice(0, -1), copyId];
  return isThere(model, copyPath) ? { ...reference, ref: copyId, refIdPath: copyPath } : reference;
};

const leadsToForeign = (field: Field, model: Model): boolean => {
  const definition = getDefinitionByReference(field, model, 'stored');
  return isForeignReference(field, model) || (definition !== undefined && isForeignReference(definition, model));
};

/** The internal definitions of an entity may stand in the block of the other side. */
const findInternalBlock = (model: Model, ownerId: Id | undefined, ref: Id): Id | undefined => {
  const block = indexById(model.collections).get(ownerId ?? '')?.definitions;
  return indexById(block?.properties).has(ref) ? block?.id : undefined;
};

/** The differences of a reference may refer to lost definitions, too. */
const inlineInDifferences = <Reference extends Entity | Field>(
  merged: Merged,
  reference: Reference,
  { homes, opened = [] }: Pick<Way, 'homes' | 'opened'>,
): Reference => {
  const { item, definition } = reference.referenceDiff ? openReference(reference, merged.model) : {};
  if (!item || !definition || opened.includes(definition.id)) return reference;

  const way = { opened: [...opened, definition.id], ...(homes && { homes: [...homes, definition.id] }) };
  const content = mapFieldsBelow(item, (field) => inlineInField(merged, field, way));
  return content === item ? reference : withContent(reference, content, definition);
};
