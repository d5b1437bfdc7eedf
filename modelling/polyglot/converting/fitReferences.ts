/*
 * Puts copies of definitions in the place of references that the target can't keep, and moves
 * definitions from entities to the model. An entity that is itself a reference is filled first,
 * then its fields are walked. In that walk, `replace` and `replaceBelow` call each other and pass
 * down the chain of definitions being copied, which stops cycles. Marking a reference as
 * `external` is how other steps request a copy.
 */
import { checkFeature } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { getAssociatedId, type Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import { mapFields } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import { omit, withChanges } from '../../../model/objects.ts';
import { definitionOnlyKeys, placeKeys, referenceOnlyKeys } from '../../../model/propertyRoles.ts';
import { mapProperties } from '../../../model/treeWalks.ts';
import { convertReferenceToAttribute, describeWithReference, withOpenEnd } from '../../convert/references.ts';
import { renewIds } from '../../items/duplicate.ts';
import { deleteRelationshipLinks } from '../../items/relationshipLinks.ts';
import { isReference, isThere } from '../../navigation.ts';
import { createRefText } from '../../references/definitions.ts';
import { resolveEntityReferenceDiff } from '../../references/polyglot.ts';

/**
 * Replaces references by their content, unless their definition is converted, too, and the target allows the reference.
 */
export const fitReferences = (
  { from, to }: { readonly from: TargetConfigs; readonly to: TargetConfigs },
  model: Model,
): Model => {
  const refersToEntities = checkFeature(to, 'enableEntitiesForModelDefinitions');
  // A reference is copied if its path leads nowhere. Otherwise those to collections depend on the
  // target's feature, those of the types `model` and `internal` stay, and the remaining types,
  // such as `external`, are copied.
  const isReplaced = ({ refType, refIdPath = [] }: Field): boolean =>
    !isThere(model, refIdPath) ||
    (refType === 'collectionReference' ? !refersToEntities : refType !== 'model' && refType !== 'internal');
  const replaceIn = createReplacer({ target: from, model, isReplaced });
  const { collections = [], definitions } = model;

  return {
    ...omit(model, ['externalDefinitions', 'vodaravoDefinitions', 'vodaravoModelPaths']),
    collections: mapList(collections, (entity) => replaceIn(withContent(model, entity))),
    ...(definitions && { definitions: withChanges(definitions, { properties: replaceIn(definitions).properties }) }),
  };
};

/** An entity may stand for a definition as a whole. */
const withContent = (model: Model, entity: Entity): Entity => {
  const content = isReference(entity) && resolveEntityReferenceDiff({ model, reference: entity });
  if (!content) return entity;

  const createId = (id: Id): Id => getAssociatedId(id, entity.id);
  const { item } = renewIds(omit(content, [...definitionOnlyKeys, ...placeKeys, 'definitions']), {
    id: entity.id,
    createId,
  });
  // The internal definitions of the content aren't taken along, so fields that refer to them are
  // marked for copying.
  const properties = mapProperties(item.properties, (field) =>
    field.refType === 'internal' ? { ...field, refType: 'external' } : field,
  );
  const description = describeWithReference(entity, entity.description ?? item.description);
  // The entity's own properties win over those of the definition, except for the type and the
  // fields.
  return { ...item, ...omit(entity, referenceOnlyKeys), ...description, type: 'object', properties };
};

/** Entities that refer to each other multiply when they are copied into each other, so the copies are limited. */
const mostCopiesInOneItem = 1000;

/**
 * Creates a function that replaces references by their content. The copies get ids made from that of the reference and
 * their own.
 */
export const createReplacer = ({
  target,
  model,
  isReplaced,
}: {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly isReplaced: (reference: Field) => boolean;
}): (<Item extends TreeItem>(item: Item) => Item) => {
  // Shared by the whole recursion within one item and reset for the next, so a large item doesn't
  // use up the copies of others.
  let copies = 0;
  const replace = (field: Field, above: readonly Id[]): Field => {
    if (!isReference(field) || !isReplaced(field)) return replaceBelow(field, above);

    const { ref = '' } = field;
    const content = deleteRelationshipLinks(convertReferenceToAttribute(target, field, model));
    copies += 1;
    // Ends the recursion, as the result isn't walked again. If `person` has a field that refers to
    // `person`, the chain in an order is [order, person] at the inner field, which is therefore
    // left open. The count rises before the check, so the 1000th copy is still filled and the
    // 1001st isn't.
    if (above.includes(ref) || copies > mostCopiesInOneItem) {
      return isReference(content)
        ? convertReferenceToAttribute(target, omit(field, ['ref', 'refIdPath']), model)
        : withOpenEnd(content);
    }
    const createId = (id: Id): Id => getAssociatedId(id, field.id);
    // The copy takes over the id of the reference, so paths that end at this field remain valid.
    // The ids of its children depend on that id, which keeps two copies of one definition apart.
    const { item } = renewIds(omit(content, ['definitions']), { id: field.id, createId });
    // The definition may be a reference itself, and can't use the internal definitions of another entity.
    return replace(item, [...above, ref]);
  };
  const replaceBelow = <Item extends TreeItem>(item: Item, above: readonly Id[]): Item => {
    const { properties, definitions } = item;
    if (!properties) return item;

    // Applies inside of copies, where the chain has more than the item's own id. Within entity A,
    // an internal reference with the path [B, ...] becomes external and is copied, while one with
    // [A, ...] stays internal.
    const isOutOfReach = ({ refType, refIdPath }: Field): boolean =>
      above.length > 1 && refType === 'internal' && refIdPath?.[0] !== above[0];
    return withChanges<TreeItem>(item, {
      properties: mapList(properties, (field) =>
        replace(isOutOfReach(field) ? { ...field, refType: 'external' } : field, above),
      ),
      ...(definitions && { definitions: replaceBelow(definitions, above) }),
    }) as Item;
  };

  return (item) => {
    copies = 0;
    return replaceBelow(item, [item.id]);
  };
};

/** Moves the definitions of entities to the model, for targets whose entities have none. */
export const moveInternalDefinitions = (target: TargetConfigs, model: Model): Model => {
  const { collections = [], definitions } = model;
  if (!definitions || !checkFeature(target, 'disableDefinitions.internal')) return model;

  const moved = collections.flatMap((entity) => entity.definitions?.properties ?? []);
  const gathered = {
    ...model,
    definitions: { ...definitions, properties: [...(definitions.properties ?? []), ...moved] },
    collections: collections.map((entity) =>
      entity.definitions ? { ...entity, definitions: { ...entity.definitions, properties: [] } } : entity,
    ),
  };
  return mapFields(gathered, (field) => {
    if (!isReference(field) || field.refType !== 'internal') return field;

    // The first two ids name the entity and its definitions, and are exchanged for those of the
    // model. [orders, orderDefinitions, address, city] becomes [model, modelDefinitions, address,
    // city], which holds because moved definitions keep their ids.
    const below = field.refIdPath?.slice(2) ?? [];
    const $ref = createRefText('model', [indexById(moved).get(below[0] ?? '')?.name ?? '']);
    return { ...field, refType: 'model', refIdPath: [model.id, definitions.id, ...below], $ref };
  });
};
