/*
 * Offers random edits by description, each a function that takes a `Chance` and returns a thunk.
 * Choices of items and values come from `chance.pick`, mostly while the thunk is built and so from
 * the model in `chance`; a thunk with several steps reads the store again after a dispatch. Where
 * an edit doesn't apply, `pick` is handed an empty list. Three routes recur: `on` selects an item
 * and obeys the rule of a menu command, `editInPane` changes a property that the pane would show,
 * and the `pick…` helpers find paths that suit edits of fields.
 */
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getOptionValue } from '../../config/descriptors/search.ts';
import { checkFeature, hasNestedEntities } from '../../config/features/features.ts';
import { hasPipelines } from '../../formats/mongoDb/pipeline/updateView.ts';
import { contains } from '../../diagrams/geometry/rectangles.ts';
import { getContainerBoxes } from '../../diagrams/layout/containers.ts';
import { getNewGuid, type IdPath } from '../../model/ids.ts';
import { listRows } from '../../model/objects.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';
import { getDependencyContext } from '../../modelling/dependencyContext.ts';
import { findChild, getChildren } from '../../modelling/edits/fieldTree.ts';
import { isMovable } from '../../modelling/edits/placeRules.ts';
import { getItem } from '../../modelling/edits/itemAccess.ts';
import { isTechnicalType, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { holdsFields } from '../../modelling/fieldTypes/nesting.ts';
import { getTypeList } from '../../modelling/fieldTypes/typeMenu.ts';
import { getDocumentPath } from '../../modelling/keys/documentPaths.ts';
import { keyListKinds } from '../../modelling/keys/keyLinks.ts';
import { getItemByPath, isReference } from '../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../modelling/owners.ts';
import { getSettings, prepareProperties } from '../../modelling/pane/settings.ts';
import { hasEdges } from '../../modelling/relationships/edges.ts';
import { standsFor } from '../../modelling/references/definitionFit.ts';
import { getRelatedTables } from '../../modelling/views/joins.ts';
import { getNewFieldMenu } from '../../ui/browser/menus/newFieldMenu.ts';
import { checkIfItemCanConvertToDefinitions } from '../../ui/browser/menus/typeRules.ts';
import { addContainer } from '../../ui/editing/containers/addContainer.ts';
import { changeContainer } from '../../ui/editing/containers/changeContainer.ts';
import { addEntity, addEntityFromUi } from '../../ui/editing/entities/addEntity.ts';
import { addViewFromUi } from '../../ui/editing/entities/addView.ts';
import { changePipeline, changeViewEntity } from '../../ui/editing/entities/changeViewSource.ts';
import { addField } from '../../ui/editing/fields/addFields.ts';
import { replaceEntityByAttributes } from '../../ui/editing/entities/entityReferences.ts';
import { addReferencedFieldsToView, isInView } from '../../ui/editing/fields/addFieldsToView.ts';
import { addJoinSubqueryToView, addLookupToView } from '../../ui/editing/fields/addJoins.ts';
import { addReference, replaceByAttributes, replaceByDefinition } from '../../ui/editing/fields/addReferences.ts';
import { convertToDefinition } from '../../ui/editing/fields/convertToDefinition.ts';
import { addFieldToMultiple, changeTypeOfField } from '../../ui/editing/fields/fieldType.ts';
import { changeForeignOfField, removeForeignOfField } from '../../ui/editing/fields/foreignKeys.ts';
import { changeFieldBusinessName } from '../../ui/editing/fields/fieldNames.ts';
import { moveDownField } from '../../ui/editing/fields/moveFields.ts';
import { dropFieldsInto } from '../../ui/editing/fields/pasteFields.ts';
import { addAnnotation } from '../../ui/editing/items/addAnnotation.ts';
import { changeItemProperty } from '../../ui/editing/items/changeItemProperty.ts';
import { cutItem, deleteItems } from '../../ui/editing/items/deleteItems.ts';
import { copyToClipboard, duplicateSelected, pasteFromClipboard } from '../../ui/editing/items/pasteItems.ts';
import { removeObjects } from '../../ui/editing/items/removeObjects.ts';
import { addRelationship } from '../../ui/editing/relationships/addRelationship.ts';
import { connectFields } from '../../ui/editing/relationships/connectFields.ts';
import {
  addCompositeChildFields,
  addCompositeParentFields,
  removeCompositeChildField,
  removeCompositeParentField,
  setChildEntityOfRelationship,
  setParentEntityOfRelationship,
} from '../../ui/editing/relationships/ends.ts';
import { setSelectedObject } from '../../ui/editing/selection/selectObjects.ts';
import * as rules from '../../ui/frame/commands/menuItemRules.ts';
import { getSelectedContext, type SelectedContext } from '../../ui/frame/commands/selectedContext.ts';
import { addRow, changeProperty, coupleName, moveRow, removeRow } from '../../ui/properties/editProperty.ts';
import { getKeyList, getPartProperties, type KeyList } from '../../ui/properties/keyLists.ts';
import { type Owner, ownerInside } from '../../ui/properties/owner.ts';
import { describeShownItem } from '../../ui/properties/shownItem.ts';
import { getShownDiagram } from '../../ui/store/openTabs.ts';
import type { Thunk } from '../../ui/store/store.ts';
import type { Chance } from './chance.ts';
import { addNodeWithEdge, createDiagramViewOfSelection, removeContainerAndEntities } from './combinedEdits.ts';
import { commandEdits } from './commandEdits.ts';
import { deriveEntity, referToForeign } from './foreignContent.ts';
import { updateFromCopy, leaveCopy, pickOwnEntity, referToCopy, replaceEntityByDefinition } from './externalEdits.ts';
import { polyglotEdits } from './polyglotEdits.ts';
import { denormalizeSome } from './restructuringEdits.ts';
import { editSchemaText } from './schemaEdits.ts';
import { describeField, replaceField, shareName, writeText } from './textEdits.ts';
import { getNestableEntities } from '../../modelling/entities/nesting.ts';
import { addChildEntity } from '../../ui/editing/entities/changeNesting.ts';

/**
 * Works in two stages: the call with a `Chance` makes the choices, and the returned thunk applies
 * them to the store.
 */
type RandomEdit = (chance: Chance) => Thunk<unknown>;

/**
 * One edit of every kind. Each works on a random model, and only if the window offers it. A new operation needs a line
 * here; `randomEdits.alone.test.ts` does the rest.
 */
export const randomEdits: Readonly<Record<string, RandomEdit>> = {
  'add a container': () => addContainer(),
  'add an entity': ({ pick, model, target }) => {
    // The container is picked before the branch, so both kinds of addition need a model that has
    // one.
    const { id: bucketId } = pick(model.buckets);
    return hasEdges(target) ? addNodeWithEdge(bucketId) : addEntity({ bucketId });
  },
  'add something at a place': (chance) => addAtPlace(chance),
  'derive an entity': deriveEntity,
  ...polyglotEdits,
  ...commandEdits,
  denormalize: denormalizeSome,
  'add a view': ({ pick, objects, target }) =>
    on(pick(objects), addViewFromUi(), () => checkFeature(target, 'views.enabled')),
  'add a note': ({ pick, objects }) => on(pick(objects), addAnnotation({ type: 'annotation' })),
  'add a diagram view': ({ pick, objects }) => on(pick(objects), createDiagramViewOfSelection),
  'move to another container': ({ pick, model }) =>
    changeContainer({ ids: [pick(model.collections).id], bucketId: pick([undefined, ...model.buckets!])?.id }),
  'add a child entity': ({ pick, model, target }) => {
    // Without nested entities in the target, there is nothing to pick. Otherwise the empty object
    // below means a new child, and a `childId` means an existing entity that may be nested here.
    const { id: parentId } = pick(hasNestedEntities(target) ? model.collections : []);
    return addChildEntity({
      parentId,
      ...pick([{}, ...getNestableEntities(model, parentId).map(({ id }) => ({ childId: id }))]),
    });
  },
  'change what is nested': (chance) =>
    editInPane(
      chance,
      { category: 'collection', path: [chance.pick(chance.model.collections).id] },
      ({ changeAction = '' }) => /^changeCollection(Parent|MultipleParent|Child)$/.test(changeAction),
    ),
  'remove a container with its content': ({ pick, model }) =>
    removeContainerAndEntities(pick(model.buckets?.slice(1)).id),

  'edit the text of a schema': editSchemaText,
  'add a field': (chance) => addField({ path: pickOwn(chance, chance.holders).path }),
  'add from the menu': (chance) =>
    on(pickOwn(chance, [...chance.holders, ...chance.fields]), fromMenu(chance, 'add'), rules.isEnableAddAttribute),
  'insert from the menu': (chance) =>
    on(pickOwn(chance, chance.fields), fromMenu(chance, 'insert'), rules.isEnabledInsert),
  'show a field in a view': (chance) =>
    addReferencedFieldsToView({
      path: [chance.pick(chance.model.views).id],
      placing: 'add',
      fields: [pickColumn(chance)],
    }),
  'write a pipeline': (chance) => writePipeline(chance),
  'write a text that names a field': writeText,
  'write about a field': describeField,
  'delete a field and add it again': replaceField,
  'let siblings share a name': shareName,
  'add a lookup': (chance) => {
    // The local field comes from the entity on which the view is based, while the foreign one may
    // be from any entity, even the same. The first step of its path is the id of its entity, which
    // is what `from` takes.
    const { id, viewOn } = pickPipelineView(chance);
    const localField = pickColumn(chance, viewOn);
    const foreignField = pickColumn(chance);
    return addLookupToView({
      viewId: id,
      from: foreignField[0]!,
      localField,
      foreignField,
      as: chance.pick(['joined', 'bought']),
    });
  },
  'join a table in a duality view':
    ({ pick, model, target }) =>
    (dispatch, getState) => {
      // A target without a plugin passes its falsy value on instead of the views, so no view is
      // picked.
      const path = [pick(target.plugin && model.views).id];
      // The view is made a duality view first, and the related tables are then looked up in the
      // changed model. `chance.model` would still have the view as it was.
      dispatch(changeItemProperty({ selected: { category: 'view', path }, fieldKeyword: 'duality', value: true }));
      const entityId = getRelatedTables(getState().mainModel, path)[0]?.id;
      // If no table is related, the edit ends with the changed view and joins nothing.
      if (entityId) dispatch(addJoinSubqueryToView({ path, placing: 'add', entityId }));
    },
  'put a view on another entity': ({ pick, model }) =>
    changeViewEntity({
      selected: { category: 'view', path: [pick(model.views).id] },
      fieldKeyword: 'viewOn',
      value: pick(model.collections).id,
    }),
  'rename a field': (chance) =>
    changeFieldBusinessName({ path: pickOwn(chance, chance.fields).path, value: `f${getNewGuid().slice(0, 6)}` }),
  'change a type': (chance) => withType(chance, changeTypeOfField),
  'add a type': (chance) => withType(chance, addFieldToMultiple),
  'move a field down': ({ pick, fields }) => moveDownField(pick(fields)),
  'drag a field': (chance) => {
    const { pick, model, fields, holders } = chance;
    // `pick` gets only the fields that may move, as the window wouldn't let the others be dragged.
    const dragged = pick(fields.filter((field) => isMovable(getItem(model, field))));
    // A field can be dropped on whatever holds fields: a holder itself, or a field whose type can
    // have children in this target.
    const into = pick([
      ...holders,
      ...fields.filter((field) => field.category === 'field' && holdsFields(chance.target, getItem(model, field))),
    ]);
    return dropFieldsInto({
      paths: [dragged.path],
      targetPath: into.path,
      isCopy: pick([true, false, false]),
      losses: 'known',
    });
  },
  'move all fields to another entity': ({ pick, model, holders }) => {
    // The two are picked independently, so they can be the same holder, and the fields are then
    // dropped where they already are.
    const [from, into] = [pick(holders), pick(holders)];
    const movable = getChildren(model, from.path).filter((field) => isMovable(field));
    // Puts the path of the holder before each id, so 'buyer' in ['orders'] becomes ['orders',
    // 'buyer']. Only direct children are listed, since nested ones move along with their parents.
    const paths = pick([movable]).map(({ id }) => [...from.path, id]);
    return dropFieldsInto({ paths, targetPath: into.path, isCopy: false, losses: 'known' });
  },

  'make a definition': (chance) => {
    const { target, model, pick } = chance;
    const { path } = pickData(chance);
    // The list holds either the one edit or nothing, depending on the rule of the menu.
    return pick(checkIfItemCanConvertToDefinitions({ target, model, path }) ? [convertToDefinition({ path })] : []);
  },
  'refer to a definition': (chance) =>
    addReference({ path: pickOwn(chance, chance.holders).path, ...pickDefinition(chance) }),
  'refer to what another model defines': (chance) => referToForeign(chance, pickOwn(chance, chance.holders).path),
  'refer to another file': (chance) => referToCopy(chance, { as: 'add', path: pickOwn(chance, chance.holders).path }),
  'replace a field from another file': (chance) => referToCopy(chance, { as: 'replace', path: pickColumn(chance) }),
  'let an entity stand for one of another file': (chance) =>
    referToCopy(chance, { as: 'entity', entityId: pickOwnEntity(chance) }),
  'let an entity stand for a definition': (chance) => replaceEntityByDefinition(chance),
  'replace an entity by its content': ({ pick, model }) =>
    replaceEntityByAttributes(pick(model.collections?.filter(isReference)).id),
  'update external definitions': updateFromCopy,
  'replace external references by attributes': leaveCopy,
  'make a reference': (chance) => replaceByDefinition({ path: pickColumn(chance), ...pickDefinition(chance) }),
  'make a definition a reference': (chance) => {
    const [definition, other] = [pickDefinition(chance), pickDefinition(chance)];
    // True if the other definition already stands for this one. If 'price' refers to 'money', then
    // making 'money' refer to 'price' would close a circle in which neither has content.
    const isCircle = standsFor(
      chance.model,
      getItemByPath(chance.model, other.refIdPath)!,
      definition.refIdPath.at(-1),
    );
    // The definition is changed at its own `refIdPath`, and the path in `other` says what it
    // refers to from now on.
    return chance.pick(isCircle ? [] : [replaceByDefinition({ path: definition.refIdPath, ...other })]);
  },
  'replace a reference by its content': (chance) =>
    replaceByAttributes(
      pickOwn(
        chance,
        chance.fields.filter((field) => isReference(getItem(chance.model, field))),
      ),
    ),

  'draw a relationship': (chance) =>
    connectFields({
      fromPath: pickColumn(chance),
      toPath: pickColumn(chance).slice(0, chance.pick([1, 9])),
      isAlternative: false,
    }),
  'join two entities': ({ pick, model }) => {
    // The relationship goes into the container of its parent entity. The child is picked
    // separately, so an entity can be joined with itself.
    const { id: parentCollection, bucketId } = pick(model.collections);
    const relationship = { parentCollection, childCollection: pick(model.collections).id };
    return addRelationship({ relationship, bucketId });
  },
  'edit a relationship in the pane': (chance) =>
    editInPane(chance, { category: 'relationship', path: [chance.pick(chance.model.relationships).id] }),
  'choose a foreign field': (chance) => {
    // If the field already names a foreign entity, the new foreign field comes from that one.
    // Otherwise the id is undefined, and `pickColumn` chooses from all entities.
    const path = pickColumn(chance);
    return changeForeignOfField({ path, value: pickColumn(chance, findChild(chance.model, path)?.foreignCollection) });
  },
  'refer to no field': (chance) => removeForeignOfField({ path: pickColumn(chance) }),
  'add a child field': (chance) => {
    // In the properties pane, the entity is chosen first.
    const joined = chance.model.relationships?.filter((each) => each.childCollection);
    // The field must belong to the child entity of this very relationship, so its id limits the
    // choice of columns.
    const { id, childCollection } = chance.pick(joined);
    return addCompositeChildFields({ relationshipId: id, paths: [pickColumn(chance, childCollection)] });
  },
  'add a parent field': (chance) => {
    // The same for the other end: only relationships with a parent entity qualify, and the field
    // comes from that entity.
    const { id, parentCollection } = chance.pick(chance.model.relationships?.filter((each) => each.parentCollection));
    return addCompositeParentFields({ relationshipId: id, paths: [pickColumn(chance, parentCollection)] });
  },
  'remove a parent field': ({ pick, model }) =>
    removeCompositeParentField({ relationshipId: pick(model.relationships).id, index: 0 }),
  'remove a child field': ({ pick, model }) =>
    removeCompositeChildField({ relationshipId: pick(model.relationships).id, index: 0 }),
  'choose another parent': ({ pick, model }) =>
    setParentEntityOfRelationship({ relationshipId: pick(model.relationships).id, value: pick(model.collections).id }),
  'choose another child': ({ pick, model }) =>
    setChildEntityOfRelationship({ relationshipId: pick(model.relationships).id, value: pick(model.collections).id }),
  'remove a relationship': ({ pick, model }) => removeObjects([pick(model.relationships).id]),

  // Picks a list first and an item from it second, so objects and fields get their turn however
  // long either list is.
  copy: ({ pick, objects, fields }) => on(pick(pick([objects, fields])), copyToClipboard, rules.isEnableCopyItem),
  'copy a relationship': ({ pick, model }) =>
    on({ category: 'relationship', path: [pick(model.relationships).id] }, copyToClipboard, rules.isEnableCopyItem),
  // Fields are listed twice, so they are cut more often than objects. A cut both copies and
  // deletes, so both rules must allow it.
  cut: ({ pick, objects, fields }) =>
    on(
      pick(pick([objects, fields, fields])),
      cutItem(),
      (context) => rules.isEnableCopyItem(context) && rules.isEnableDeleteItem(context),
    ),
  // No rule is asked here. The paste is dispatched wherever the selection is, and its outcome
  // depends on what an earlier edit left on the clipboard.
  paste: ({ pick, objects, holders, fields }) => on(pick(pick([objects, holders, fields])), pasteFromClipboard()),
  duplicate: ({ pick, objects, fields }) =>
    on(pick(pick([objects, fields])), duplicateSelected, rules.isEnableDuplicate),
  delete: ({ pick, objects, fields }) => {
    // Kept in a variable because the same item is selected for the rule and passed to the
    // deletion.
    const item = pick(pick([objects, fields, fields]));
    return on(item, deleteItems([item]), rules.isEnableDeleteItem);
  },

  'edit a field in the pane': (chance) => editInPane(chance, chance.pick(chance.fields)),
  'edit an object in the pane': (chance) => editInPane(chance, chance.pick(chance.objects)),
  'edit the model in the pane': (chance) => editInPane(chance, { category: 'model', path: [] }),
  'add a key': (chance) => addKey(chance),
  'edit a key': (chance) => editInPane(chance, chance.pick(chance.objects), hasKeyList),
};

/** Selects an item, and edits if the command is enabled for it. */
const on =
  (item: SelectedItem, edit: Thunk<unknown>, isEnabled: (context: SelectedContext) => boolean = () => true): Thunk =>
  (dispatch, getState) => {
    // The rule reads its context from the store, so the selection must be there before it is
    // asked.
    dispatch(setSelectedObject(item));
    // If the rule refuses, the edit is skipped without an error, and only the selection has
    // changed.
    if (isEnabled(getSelectedContext(getState())!)) dispatch(edit);
  };

/**
 * Runs a random entry of the menu for new fields. It reads the menu at dispatch, as that depends
 * on the selection which `on` has just made.
 */
const fromMenu =
  ({ pick }: Chance, placing: 'add' | 'insert'): Thunk =>
  (dispatch, getState) => {
    // The menu is a list of groups, so the inner `pick` chooses a group and the outer one an entry
    // in it.
    let entry = pick(pick(getNewFieldMenu(getState(), placing)));
    // Goes down through submenus until it reaches an entry without groups of its own, which is one
    // that can be run.
    while (entry.groups) entry = pick(pick(entry.groups));
    // Leaves out 'existField' and the ids that end in 'Reference' or 'References'. If such an
    // entry comes up, or a disabled one, nothing is dispatched.
    if (entry.run && entry.isEnabled && !/^existField$|References?$/.test(entry.id)) dispatch(entry.run);
  };

/** Chooses an item with its own fields, since views show those of entities. */
const pickOwn = ({ pick, model }: Chance, items: readonly SelectedItem[]): SelectedItem =>
  pick(items.filter(({ path }) => !isInView(model, path)));

/** Chooses a field with data of a single type. */
const pickData = (chance: Chance): SelectedItem =>
  pickOwn(
    chance,
    chance.fields.filter((field) => {
      // Looked up once for both tests. A field whose type is technical, or that holds a subschema,
      // has no single type to change.
      const item = getItem(chance.model, field);
      return !isTechnicalType(typeOf(item)) && !item?.subschema;
    }),
  );

/** A field of an entity, outside of its definitions. */
const pickColumn = ({ pick, model, fields }: Chance, entityId?: string): IdPath => {
  // Without an `entityId`, each id is compared with itself, so every entity qualifies. With one,
  // at most that entity is left.
  const entity = pick(model.collections?.filter(({ id }) => id === (entityId ?? id)));
  // The first step of a path is the entity and the second is what lies directly in it. So fields
  // below the entity's own block of definitions are recognized by that second step.
  const own = fields.filter(({ path }) => path[0] === entity.id && path[1] !== entity.definitions?.id);
  // Only fields with a name that can be moved are left, which excludes parts of the structure that
  // a key or relationship couldn't refer to by name.
  const named = own.filter((field) => getItem(model, field)?.name && isMovable(getItem(model, field)));
  // Callers get the path that `getReferenceRootPath` returns, which need not be the one that was
  // picked.
  return getReferenceRootPath(model, pick(named).path);
};

/**
 * Returns the two properties in the form that the actions for references take, so callers can
 * spread it beside a path. `as const` keeps the literal 'model'.
 */
const pickDefinition = ({ pick, model: { id, definitions } }: Chance) =>
  ({ refType: 'model', refIdPath: [id, definitions!.id, pick(definitions?.properties).id] }) as const;

/**
 * Serves both changing a type and adding one, since the two actions take the same path and value.
 */
const withType = (chance: Chance, change: typeof addFieldToMultiple): Thunk => {
  const { path } = pickData(chance);
  // The types on offer depend on where the field is, so its path is passed along. Disabled ones
  // are dropped, because the menu wouldn't let them be chosen.
  const { value } = chance.pick(getTypeList({ ...chance, path }).filter(({ isDisabled }) => !isDisabled));
  return change({ path, value });
};

/**
 * Shared by the lookup and the pipeline, so that neither works on a view in a target without
 * pipelines.
 */
const pickPipelineView = ({ pick, model, target }: Chance) => pick(hasPipelines(target) ? model.views : []);

/**
 * Writes a pipeline of two random stages that name a real field, so later edits of that field have
 * a text that mentions it.
 */
const writePipeline = (chance: Chance): Thunk => {
  const { pick, model } = chance;
  const { id, viewOn } = pickPipelineView(chance);
  // A pipeline names fields by their names and not by ids, with dots between levels, such as
  // 'address.city' for a nested one.
  const name = getDocumentPath(model, pickColumn(chance, viewOn))?.names.join('.') ?? '';
  // All five stages are built before two are picked, so the choices inside them are made even for
  // stages that aren't used.
  const stages = [
    { $lookup: { from: pick(model.collections).collectionName, as: 'joined' } },
    { $unwind: pick(['$joined', `$${name}`]) },
    { $project: { [name]: pick([0, 1]) } },
    { $addFields: { copy: `$${name}`, list: [`$${name}`, 1] } },
    { $group: { _id: `$${name}`, count: { $sum: 1 } } },
  ];
  // The stages are picked independently, so the same one can occur twice. The property holds text,
  // hence the conversion to JSON.
  const value = JSON.stringify([pick(stages), pick(stages)]);
  return changePipeline({ selected: { category: 'view', path: [id] }, fieldKeyword: 'pipeline', value });
};

/**
 * Searches the structure at every depth, so a group counts even if its key list is inside a group
 * of its own.
 */
const hasKeyList = ({ fieldType, structure = [] }: PropertyDescriptor): boolean =>
  keyListKinds.has(fieldType) || structure.some(hasKeyList);

/** Adds a row of indexes or keys, with a field in it. */
const addKey =
  (chance: Chance): Thunk =>
  (dispatch, getState) => {
    const selected = chance.pick(chance.objects);
    const owner = showInPane(chance, selected);
    // Only groups qualify, because a row is added first and the key list is then filled inside
    // that row.
    const descriptor = chance.pick(
      listProperties(chance, owner).filter((each) => each.fieldType === 'group' && hasKeyList(each)),
    );
    // The id is created here and not left to `addRow`, because it is needed below to address the
    // new row.
    const id = getNewGuid();
    dispatch(addRow({ owner, descriptor, id }));

    // The row exists only in the store so far, so the edit of its key list gets a `chance` with
    // the current model. The spread keeps the same `pick`.
    const edited = { ...chance, model: getState().mainModel };
    // Looks only at the direct properties of the group, while `hasKeyList` also accepts deeper
    // ones. If the key list lies deeper, the row stays as it was added.
    const list = descriptor.structure!.find(({ fieldType }) => keyListKinds.has(fieldType));
    // `{ id }` is enough to stand for the row, as nothing else about it is known here.
    if (list) dispatch(editProperty(edited, ownerInside(owner, descriptor.fieldKeyword!, { id }), list));
  };

/**
 * Describes the item as the pane would, without a diagram. It uses the model it is given and not
 * the store, so after a dispatch the caller must pass the current one.
 */
export const showInPane = ({ target, model }: Chance, selected: SelectedItem): Owner =>
  describeShownItem({ target, model, selected, look: {}, diagramId: undefined })!.owner;

const editInPane = (
  chance: Chance,
  selected: SelectedItem,
  isWanted: (descriptor: PropertyDescriptor) => boolean = () => true,
): Thunk => {
  // The owner and the property are determined when the edit is built, before anything is
  // dispatched. `isWanted` narrows the properties before one is picked.
  const owner = showInPane(chance, selected);
  return editProperty(chance, owner, chance.pick(listProperties(chance, owner).filter(isWanted)));
};

/** Lists the properties of an item that can be edited, or those of a row in one of its groups. */
export const listProperties = ({ target, model }: Chance, { selected, values }: Owner, group?: PropertyDescriptor) => {
  // The context always comes from the selected item, even for a row: `values` are those of the
  // row, but what it depends on is sought from the item.
  const selection = { target, model, ...selected };
  const shown = group
    ? prepareProperties(selection, group.structure ?? [], values, getDependencyContext(selection))
    : getSettings(selection, values).flatMap(({ structure }) => structure);
  // Whether a property can be edited here. The query of a view is read by a worker, which these tests don't have.
  const isAtHand = ({ fieldKeyword, changeAction }: PropertyDescriptor) =>
    fieldKeyword !== 'sources' && changeAction !== 'changeViewStatement';
  // Filters out whatever the pane shows but wouldn't let a person change.
  return shown.filter((each) => !each.disabled && !each.readonly && isAtHand(each));
};

/**
 * Turns a property into an edit with a value that suits its kind. The first branch that matches
 * decides, so special cases stand before general ones, and whatever remains is treated as a choice
 * from options. Groups call this function again for a property of one of their rows.
 */
const editProperty = (chance: Chance, owner: Owner, descriptor: PropertyDescriptor): Thunk => {
  const { pick, model } = chance;
  const { fieldType, fieldKeyword = '', options = [] } = descriptor;
  const present = owner.values[fieldKeyword];
  const set = (value: unknown): Thunk => changeProperty({ owner, descriptor, value });

  if (fieldType === 'group' || fieldType === 'block') {
    // The undefined entry stands for adding a row. With two rows there are three options, and with
    // none a row is certain to be added.
    const row = pick([undefined, ...listRows(present)]);
    if (!row) return addRow({ owner, descriptor, id: getNewGuid() });
    // One option in four removes the row. Otherwise it may be moved down, if the group has an
    // order, and failing that the edit goes inside it.
    if (pick([true, false, false, false])) return removeRow({ owner, descriptor, id: String(row['id']) });
    if (descriptor.moveAction && pick([true, false, false, false]))
      return moveRow({ owner, descriptor, itemIndex: 0, direction: 'down' });
    // The row becomes the owner, and the properties are those in the structure of this group. Each
    // call goes one level deeper, so the recursion ends where there are no more groups.
    const inside = ownerInside(owner, fieldKeyword, row);
    return editProperty(chance, inside, pick(listProperties(chance, inside, descriptor)));
  }
  if (keyListKinds.has(fieldType)) {
    const list = getKeyList(owner, descriptor, present);
    // The first step of the path is the id of the selected entity or container. A key in an entity
    // takes fields of that entity, and one in a container takes those of an entity in it.
    const [ownerId] = owner.selected.path;
    const entity = pick(model.collections?.filter(({ id, bucketId }) => id === ownerId || bucketId === ownerId));
    // A function, so that a column is only picked if one is really added.
    const add = () => list.add([pickColumn(chance, entity.id)]);
    // Removing, moving and changing all work on the part at index 0, so an empty list can only be
    // added to.
    if (list.parts.length === 0) return add();
    // Picks among functions and calls just the chosen one. Had they been called in the list, each
    // would have used up random choices.
    return pick([add, () => list.remove(0), () => list.move(0, 'down'), () => changePart(chance, list, descriptor)])();
  }
  // The order counts here, so the options cover it. With 'a' and 'b' chosen and 'c' on offer, the
  // value becomes 'b', or 'b' and 'a', or 'a', 'b' and 'c', or 'c' and 'b'. An option that is
  // already chosen can be added twice.
  if (fieldType === 'multiselect' && descriptor.moveAction) {
    const chosen: readonly unknown[] = Array.isArray(present) ? present : [];
    return set(
      pick([
        chosen.slice(1),
        chosen.toReversed(),
        ...options.flatMap((id) => [
          [...chosen, id],
          [id, ...chosen.slice(1)],
        ]),
      ]),
    );
  }
  // Half of the options couple or uncouple the name. The others fall through to the branches
  // below, which set a value as for any property.
  if (descriptor.onCoupleAction && pick([true, false]))
    return coupleName({ owner, descriptor, isCoupled: pick([true, false]) });
  // Has values of its own, so it must be caught before the general branches.
  if (descriptor.changeAction === 'changeTypeOfCollection') return set(pick(['object', 'array']));
  // Switches the value, and a property that isn't set yet becomes true.
  if (fieldType === 'checkbox') return set(!present);
  if (fieldType === 'numeric') return set(pick([1, 5, 40]));
  if (['text', 'coupled', 'details'].includes(fieldType) && !descriptor.multi)
    return set(pick(['orders', 'total', 'name']));

  // Properties named 'type' or 'childType', in any case of letters, get no options here, since
  // separate edits change types with the list from the menu. Kinds without a branch get none
  // either.
  const option = pick(
    ['select', 'selecthashed'].includes(fieldType) && !/^(child)?type$/i.test(fieldKeyword) ? options : [],
  );
  return set(getOptionValue(option));
};

/** Changes a detail of a chosen field, such as the order of a column in an index. */
const changePart = ({ pick }: Chance, list: KeyList, descriptor: PropertyDescriptor): Thunk => {
  // Works on the part at index 0, so the list must not be empty, which `editProperty` has checked
  // before it offers this.
  const { keyword, options } = pick(getPartProperties(descriptor));
  return list.change(0, { [keyword]: pick(options) });
};

/** Where a person has clicked: in the container that is there, if any. */
const addAtPlace = ({ pick }: Chance): Thunk<unknown> => {
  // The place and the kind of item are picked before the thunk is returned. Only the containers
  // under that place are looked up at dispatch, in the layout as it is then.
  const position = { x: pick([100, 350, 600, 900]), y: pick([100, 250, 400, 700]) };
  const isNote = pick([true, false]);
  return (dispatch, getState) => {
    const { diagramId } = getShownDiagram(getState());
    // The zeros stand in for a size that a box lacks, and the spread after them lets its own size
    // win.
    const frame = getContainerBoxes(getState().layout, diagramId).find((box) =>
      contains({ width: 0, height: 0, ...box }, position),
    );
    // Selects the container at that place, or the model if there is none, so that what is added
    // next doesn't follow an older selection.
    dispatch(setSelectedObject(frame ? { category: 'bucket', path: [frame.id] } : { category: 'model', path: [] }));
    dispatch(isNote ? addAnnotation({ type: 'annotation', position }) : addEntityFromUi({ position }));
  };
};
