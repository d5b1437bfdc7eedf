/*
 * Builds a new model whose only entity describes the differences between two versions. The groups
 * become nested folders first, since the later steps work on that finished entity: `nameEnds`
 * looks up which ids it already describes, and `addDefinitions` copies in what its fields refer
 * to. That copying also moves references and ids from the two compared models to the new one. Last
 * come two notes and a layout with a single box.
 */
import { getTargetText } from '../../config/texts/getText.ts';
import type { Document } from '../../model/document.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Definitions, Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, getNewGuid, type Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { IdToNameHashTable, Model } from '../../model/model.ts';
import { getTopItems } from '../../model/modelParts.ts';
import { omit, pick } from '../../model/objects.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { mapProperties, mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { withNote } from '../../model/systemData.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { getDatabaseName } from '../../modelling/items/databaseName.ts';
import { listNames } from '../../modelling/items/idToNames.ts';
import { getEmptyDefinitions, getEmptyModel } from '../../modelling/items/newEntities.ts';
import { updateAllDefinitionRefs } from '../../modelling/references/updateAllDefinitionRefs.ts';
import { changeKinds, type Delta, deltaGroups } from './delta.ts';
import { findUsedDefinitions } from './definitionUse.ts';
import { listMadeUpNames } from './madeUpNames.ts';
import { type DeltaToWrite, listNodes } from './nodes.ts';

/**
 * The delta as a model. It has one entity: a field for each group of objects, in that one for each kind of change, and in
 * that one for each object (`nodes.ts`). Plugins read it as a JSON Schema.
 */
export const writeDelta = (request: DeltaToWrite): Document => {
  const { target, delta } = request;
  const id = getNewGuid();
  // Ids of folders derive from the entity's id and a path. The same kinds recur in every group, so
  // their path includes the group, as in `entities added`; the kind alone would give several
  // folders the same path.
  const createFolder = (name: string, path: string, properties: readonly Field[]): Field => {
    return { id: getAssociatedId(path, id), name, type: 'object', properties };
  };
  const comparison: Entity = {
    id,
    type: 'object',
    collectionName: getTargetText(target, 'MODAL_WINDOW___DELTA_MODEL'),
    isActivated: true,
    properties: deltaGroups.map((group) => {
      const nodes = listNodes({ ...request, group });
      const kinds = changeKinds.map((kind) => createFolder(kind, `${group} ${kind}`, nodes[kind]));
      return createFolder(group, group, kinds);
    }),
    definitions: getEmptyDefinitions(getAssociatedId('definitions', id)),
  };
  // Most schemas are unchanged, and the delta lacks them.
  const databaseName = getDatabaseName(delta.old);
  // Later spreads win. The database name of the new version is picked first and then replaced by
  // that of the old one, but only if the old one has a name.
  const model: Model = {
    ...getEmptyModel(target),
    ...pick(delta.new, [
      'appTarget',
      'dbVendor',
      'dbVersion',
      'isCreatedByPlugin',
      'pluginInformation',
      'databaseName',
    ]),
    ...(databaseName && { databaseName }),
    modelName: comparison.collectionName,
    compMode: true,
    collections: [comparison],
  };
  // `nameEnds` gets the model without the added definitions, so an end that is a field of such a
  // definition still receives an entry in the table.
  const described = { ...addDefinitions(model, delta), idToNameHashTable: nameEnds(request, model) };
  return {
    model: withNote(
      withNote(described, 'takenNames', listMadeUpNames([delta.old, delta.new])),
      'dialect',
      delta.new.quorvelanMeta?.dialect,
    ),
    layout: { ...emptyLayout, erd: [{ id, x: 50, y: 50, width: 200, height: 100, color: {} }] },
  };
};

/**
 * The names of the fields at the ends of relationships, which have only their ids. Their tables may not have changed.
 */
const nameEnds = ({ target, delta }: DeltaToWrite, model: Model): IdToNameHashTable => {
  // A path leads from the outside in, so its last id is the field itself. Empty paths give
  // nothing.
  const ends = [...delta.relationships.old, ...delta.relationships.new]
    .flatMap(({ parentField, childField }) => [...getFieldPaths(parentField), ...getFieldPaths(childField)])
    .flatMap((path) => path.at(-1) ?? []);
  if (ends.length === 0) return {};

  const described = new Set(listNames(model.collections).map(([id]) => id));
  // The new version is listed last, so its name replaces the old one if a field was renamed. A
  // field found in neither version gets the text for a new field.
  const names = new Map([delta.old, delta.new].flatMap((side) => listNames(getTopItems(side))));
  const others = new Set(ends.filter((id) => !described.has(id)));
  return Object.fromEntries([...others].map((id) => [id, names.get(id) ?? getTargetText(target, 'NEW___FIELD_NAME')]));
};

/** Adds the definitions that its fields refer to. Those of both models are in their new version. */
const addDefinitions = (model: Model, delta: Delta): Model => {
  const { definitions, externalDefinitions, collections: [comparison] = [] } = model;
  const needed = new Map<Id, Definition>();
  for (const side of ['old', 'new'] as const) {
    const owners: readonly TreeItem[] = [
      ...delta.entities[side],
      ...delta.relationships[side],
      ...delta.definitions[side],
    ];
    // Each item is searched in the model of its own side, because a definition it uses may exist
    // only there. As the new side runs second, its version overwrites the old one in `needed`.
    const used = owners.flatMap((item) => [...findUsedDefinitions(delta[side], item)]);
    for (const definition of used) needed.set(definition.id, omit(definition, ['definitionRefs']));
  }
  if (needed.size === 0 || !comparison?.definitions || !definitions || !externalDefinitions) return model;

  const fill = (block: Definitions, from: 'definitions' | 'externalDefinitions'): Definitions => {
    const known = [delta.old, delta.new].map((side) => indexById(side[from]?.properties));
    const properties = [...needed.values()].filter(({ id }) => known.some((list) => list.has(id)));
    // Whatever finds its block is taken out of `needed`. Both calls of `fill` must therefore run
    // before `own` is built, which receives the rest: definitions that belonged to an entity.
    // Without the deletion, they would appear twice.
    for (const { id } of properties) needed.delete(id);
    return { ...block, properties };
  };
  const filled = {
    definitions: fill(definitions, 'definitions'),
    externalDefinitions: fill(externalDefinitions, 'externalDefinitions'),
  };
  const own = { ...comparison.definitions, properties: [...needed.values()] };
  // The first two ids of an internal path name the owner and its block of definitions. Both are
  // exchanged and the rest is kept, so `[e1, d1, x, y]` becomes `[comparison.id, own.id, x, y]`.
  const toOwn = <Item extends TreeItem>(field: Item): Item =>
    field.refType === 'internal' && field.refIdPath
      ? { ...field, refIdPath: [comparison.id, own.id, ...field.refIdPath.slice(2)] }
      : field;
  /** Whatever has another side has the fields of that side changed too. */
  const alsoInRole = <Item extends TreeItem>(item: Item): Item => {
    const { role } = item;
    return toOwn(
      role?.properties ? { ...item, role: { ...role, properties: mapProperties(role.properties, alsoInRole) } } : item,
    );
  };
  // Both versions map to the one new model, so references to either end up in the same blocks. A
  // side without a block produces the key `undefined`, which is removed before the ids are
  // replaced.
  const idMap = Object.fromEntries(
    [delta.old, delta.new].flatMap((side) => [
      [side.id, model.id],
      [side.definitions?.id, definitions.id],
      [side.externalDefinitions?.id, externalDefinitions.id],
    ]),
  );
  const collections = [mapPropertiesWithDefinitions({ ...comparison, definitions: own }, alsoInRole)];
  return updateAllDefinitionRefs(replaceIdsByMap(omit(idMap, ['undefined']), { ...model, ...filled, collections }));
};
