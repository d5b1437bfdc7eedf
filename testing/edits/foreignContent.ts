/*
 * Gives a model content that originates elsewhere: entities and fields that refer to a definition
 * from a polyglot model or another file, and entities whose fields deviate from their definition.
 * The first two share a path: a sample definition is created, put into the matching block of the
 * model, and then referred to by the ids of model, block and definition. The deviating entity is
 * instead written out in full, changed, and reduced to a reference with differences. The thunks
 * change the store by replacing the whole model, so each must start from a model that has the
 * earlier steps in it.
 */
import { getShownContent } from '../../formats/importing/derivedEntities.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field } from '../../model/field.ts';
import { getNewGuid, type IdPath } from '../../model/ids.ts';
import { changeById } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { getChildType, getDefaultType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getField } from '../../modelling/items/newFields.ts';
import { generateReferenceDiff } from '../../modelling/references/generateDiff.ts';
import { addEntity } from '../../ui/editing/entities/addEntity.ts';
import { addReference } from '../../ui/editing/fields/addReferences.ts';
import { modelReplaced } from '../../ui/store/mainModel.ts';
import type { Thunk } from '../../ui/store/store.ts';
import type { Chance } from './chance.ts';

/** Adds an entity whose content comes from a polyglot model, as the files of derived models have them. */
export const deriveEntity =
  (chance: Chance): Thunk =>
  (dispatch, getState) => {
    dispatch(addEntity({ bucketId: chance.pick(chance.model.buckets).id }));
    // Read again after the dispatch, since `chance.model` doesn't have the new entity. The steps
    // below build on this model, or replacing it would lose the entity.
    const { mainModel } = getState();
    // Takes the last entity for the new one, which relies on `addEntity` appending to the list.
    const { id } = mainModel.collections!.at(-1)!;
    // The definition points back to the entity with `definitionRefs`, while the entity points to
    // the definition with `refIdPath`. Both ends are needed for a link that can be followed either
    // way.
    const definition = {
      ...createDefinition(chance),
      definitionEntityType: 'collection',
      definitionRefs: [[id]],
    } as const;
    const { model, refIdPath } = withDefinition(mainModel, 'vodaravoDefinitions', definition);
    // The entity keeps its id and place but gives up its own fields, as its content now comes from
    // the definition. Its indexes go too, since they could only name fields that it no longer
    // holds.
    const collections = changeById(model.collections!, id, (entity) => ({
      ...omit(entity, ['indexes']),
      type: 'reference',
      refType: 'vodaravo' as const,
      ref: definition.id,
      refIdPath,
      properties: [],
    }));
    dispatch(modelReplaced({ model: { ...model, collections } }));
  };

/** Adds a field whose content comes from another file, or from a polyglot model. */
export const referToForeign =
  (chance: Chance, path: IdPath): Thunk =>
  (dispatch) => {
    // The literal types matter: they let the template below form a valid key, so 'external' gives
    // 'externalDefinitions'.
    const refType = chance.pick(['external', 'vodaravo'] as const);
    const origin =
      refType === 'external' ? { link: 'other.json' } : { definitionEntityType: 'modelDefinition' as const };
    const definition = { ...createDefinition(chance), ...origin };
    const { model, refIdPath } = withDefinition(chance.model, `${refType}Definitions`, definition);
    // The definition must be in the store before the reference is added, because `addReference`
    // receives only the path to it.
    dispatch(modelReplaced({ model }));
    dispatch(addReference({ path, refIdPath, refType }));
  };

/** Lets an entity have other fields than the definition for which it stands, as an import does. */
export const differFromDefinition =
  ({ pick, target, model }: Chance, entity: Entity): Thunk =>
  (dispatch) => {
    const shown = getShownContent(model, entity);
    // The id stays the same, so `changeById` puts the described field where the old one was.
    const described = { ...pick(shown.properties), description: 'read' };
    const properties = changeById(shown.properties ?? [], described.id, () => described);
    // The name is an 'f' with the first six characters of a new id, such as 'f3a9c01', so it
    // hardly ever meets an existing name.
    const added = { ...getField({ target, type: getDefaultType(target) }), name: `f${getNewGuid().slice(0, 6)}` };
    // The changed description is in both outcomes; the additional field is in only one of them.
    const content = { ...shown, properties: pick([properties, [...properties, added]]) };
    // Compares the full content with the definition, and yields the entity as a reference that
    // records the differences.
    const reference = generateReferenceDiff({ target, model, reference: entity, content, onBlocked: () => {} });
    const collections = changeById(model.collections!, entity.id, () => reference as Entity);
    dispatch(modelReplaced({ model: { ...model, collections } }));
  };

/**
 * A small tree with two levels: 'sku', 'size' with 'unit' and 'amount' in it, and 'title'. So the
 * references also have nested fields to show.
 */
const createDefinition = ({ target }: Chance): Definition => {
  const text = (name: string): Field => ({ ...getField({ target, type: getDefaultType(target) }), name });
  const document = (name: string, properties: readonly Field[]): Field => ({
    ...getField({ target, type: getChildType(target, 'document') ?? 'document' }),
    name,
    properties,
  });
  return document('product', [text('sku'), document('size', [text('unit'), text('amount')]), text('title')]);
};

const withDefinition = (model: Model, key: 'externalDefinitions' | 'vodaravoDefinitions', definition: Definition) => {
  // Uses the block that is there or makes a new one. It is kept in a variable because the model
  // and the path must carry the same id, and each call of `getNewGuid` gives another.
  const block = model[key] ?? { id: getNewGuid(), type: 'definitions' };
  return {
    model: { ...model, [key]: { ...block, properties: [...(block.properties ?? []), definition] } },
    refIdPath: [model.id, block.id, definition.id],
  };
};
