/*
 * Declares the commands that work on the selected object, such as adding, moving and converting
 * fields, with the rules that decide where they apply. Small rules over the selection's context
 * are combined into stricter ones, and the table at the end ties them to texts, shortcuts and
 * operations. Operations started by a command read the selection when they run, while submenu
 * entries are bound to the selection for which the menu was built. A rule and its operation have
 * to agree on what kind of object is selected, since the operations mostly don't test again.
 */
import { checkFeature, hasNestedEntities } from '../../../config/features/features.ts';
import { getEntityLevel, getPropertiesOfType } from '../../../config/levels/levelConfigs.ts';
import { findText, getTargetText, type TextKey } from '../../../config/texts/getText.ts';
import type { IdPath } from '../../../model/ids.ts';
import { fieldCategories } from '../../../model/itemKinds.ts';
import { isAddedInReference } from '../../../model/referenceDiff.ts';
import { findDefinitionPlace } from '../../../modelling/edits/derivedDefinitions.ts';
import { isFixedPart } from '../../../modelling/edits/placeRules.ts';
import { findChangedReference } from '../../../modelling/edits/referenceDifferences.ts';
import { isAmongCopies, isInsideCopy } from '../../../modelling/external/copies.ts';
import { isStructureType, typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getName } from '../../../modelling/items/idToNames.ts';
import { isSamePath } from '../../../modelling/itemPaths.ts';
import { isCalledByRole } from '../../../modelling/names/ownNames.ts';
import { getItemByPath, isReference } from '../../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { canMoveRectangle, isRectangle } from '../../editing/editingCommands.ts';
import { moveRectangle } from '../../editing/diagramViews/arrangeBoxes.ts';
import { onShownDiagram } from '../../editing/diagramViews/onDefinitionsDiagram.ts';
import { addToDiagramView, getMembersOfSelection } from '../../editing/diagramViews/members.ts';
import { goToObject } from '../../editing/selection/goToObject.ts';
import { sortEntitiesOfContainer } from '../../editing/entities/changeEntity.ts';
import { changePartitionKey, changeSortKey, type TableKey } from '../../editing/entities/tableKeys.ts';
import { isInView } from '../../editing/fields/addFieldsToView.ts';
import { replaceByAttributes, replaceByDefinition } from '../../editing/fields/addReferences.ts';
import { convertToDefinition } from '../../editing/fields/convertToDefinition.ts';
import { getChildren, getParent, getParentPath, type Placing } from '../../../modelling/edits/fieldTree.ts';
import { moveDownField, moveUpField } from '../../editing/fields/moveFields.ts';
import { convertPatternToRegularField, convertToPatternField } from '../../editing/fields/patternFields.ts';
import { getSelectedBoxIds, getSelectedItems } from '../../editing/selection/selectObjects.ts';
import type { ShownMenu } from '../../frame/commands/commands.ts';
import { isEnableAddAttribute, isEnabledInsert } from '../../frame/commands/menuItemRules.ts';
import { getSelectedContext, type SelectedContext } from '../../frame/commands/selectedContext.ts';
import { toCommands, type EditingCommand, type Rule } from '../../frame/commands/toCommands.ts';
import { getOpenTabs } from '../../store/openTabs.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { canCollapse, canExpand, collapseAll, expandAll } from '../collapseActions.ts';
import { getDefinitionsMenu } from './definitionItems.ts';
import { addFieldOrImport, getViewFieldMenu } from './importFields.ts';
import { findStep, isListed, moveObject, type Direction } from './moveObject.ts';
import { addChildFromUi, getChildEntityMenu } from './nestEntities.ts';
import { getNewFieldMenu } from './newFieldMenu.ts';
import { checkIfItemCanConvertToDefinitions } from './typeRules.ts';

/** Runs on the selected object. The history calls the step by the operation's own name. */
const atSelection = (operation: (place: { readonly path: IdPath }) => Thunk<unknown>): Thunk => {
  // The path is read at the time of the run, so one thunk made at load time serves whatever is
  // selected later.
  const run: Thunk = (dispatch, getState) => {
    const { path } = getState().selection.selectedObject;
    dispatch(operation({ path }));
  };
  // A function's `name` can't be assigned, but it can be redefined. An operation named
  // replaceByAttributes gives "replaceByAttributesAction"; without this, the steps made here would
  // all be called "run".
  return Object.defineProperty(run, 'name', { value: `${operation.name}Action` });
};

interface NewFieldCommand extends Pick<EditingCommand, 'shortcut' | 'when'> {
  /**
   * A function and not a value, because the usual placing depends on what is selected at that
   * moment.
   */
  readonly getPlacing: (state: WindowState) => Placing;
  readonly text: TextKey;
}

/**
 * In a menu one chooses what kind of field. Its key, and the toolbar, add one of the usual type. A view has no fields
 * of its own: it shows those of entities.
 */
const newField = ({ getPlacing, ...rest }: NewFieldCommand): EditingCommand => ({
  ...rest,
  // For a view without lookups or subqueries this gives undefined, and the command is left with
  // its `run`, which opens the field picker.
  getGroups: (state) =>
    isInView(state.mainModel, state.selection.selectedObject.path)
      ? getViewFieldMenu(state, getPlacing(state))
      : getNewFieldMenu(state, getPlacing(state)),
  // Skips the choice of a kind. In a view the same call leads to the field picker instead of
  // adding a field.
  run: function newFieldAction(dispatch, getState) {
    const { path } = getState().selection.selectedObject;
    dispatch(addFieldOrImport({ path, placing: getPlacing(getState()) }));
  },
});

/** Right after a field was added, it is selected: the next one goes behind it. */
const getUsualPlacing = (state: WindowState): Placing => {
  // Appends only if the selected item can't take a field itself but can have one beside it. An
  // item that could do both gets the new field inside, and so does the case without a context.
  const context = getSelectedContext(state);
  return context && !isEnableAddAttribute(context) && isEnabledInsert(context) ? 'append' : 'add';
};

const isField: Rule = ({ category }) => fieldCategories.has(category);
/**
 * What a view shows is the entity's, and an external definition its file's: only there it can become something else.
 * The branches of a conditional and the parts of a field of several types never do.
 */
const isOwnField: Rule = (context, state) =>
  isField(context, state) &&
  !isInView(context.model, context.path) &&
  !isAmongCopies(context.model, context.path) &&
  !isFixedPart(context.item);
/**
 * Also true when no path is selected, so the rules that build on it must test the object
 * themselves.
 */
const isAlone: Rule = ({ selectedPaths }) => selectedPaths.length < 2;
/**
 * Asks in turn for a rectangle, a field and any other object, since each has its own kind of
 * order: layers, siblings, or the list that `findStep` searches. The operation `moveSelected` has
 * to tell the same kinds apart.
 */
const canMove =
  (direction: Direction): Rule =>
  (context, state) =>
    isAlone(context, state) &&
    (isRectangle(context, state)
      ? canMoveRectangle(layers[direction])(context, state)
      : isField(context, state)
        ? !isFixedPart(context.item) && hasOwnOrder(context, state) && !isOutermost(context, direction)
        : findStep(context.model, context, direction) !== undefined);
/**
 * Among the siblings a, b, c, 'up' is ruled out for a and 'down' for c. A path through a reference
 * is first turned into the place in the definition, because the siblings are to be found there.
 */
const isOutermost = ({ model, path }: SelectedContext, direction: Direction): boolean => {
  const ownPath = getReferenceRootPath(model, path);
  return getChildren(model, ownPath.slice(0, -1)).at(direction === 'up' ? 0 : -1)?.id === ownPath.at(-1);
};
/** Fields from another model stand in its order, until one of this model stands among them. */
const hasOwnOrder: Rule = ({ model, path }) => {
  // The parent in the definition, not the one in the selected path, as the order of the fields is
  // kept there.
  const parentPath = getReferenceRootPath(model, path).slice(0, -1);
  // Comes before the test for added fields: inside a copy, even those wouldn't make the order this
  // model's own.
  if (isInsideCopy(model, path)) return false;
  // A parent without a changed reference has its own order. With one, a single added field among
  // the children is enough.
  return !findChangedReference(model, parentPath) || getChildren(model, parentPath).some(isAddedInReference);
};
/**
 * Shared by both conversions between regular and pattern fields. The name must be the field's own:
 * one that is called by its role, or that stands in a structure, has none to turn into a pattern.
 */
const isNamedField: Rule = (context, state) => {
  const { target, model, path, item } = context;
  // Looks at the type of the parent, found by dropping the last id of the resolved path.
  const isInStructure = isStructureType(getItemByPath(model, getReferenceRootPath(model, path).slice(0, -1)));
  const hasName = !isCalledByRole(item) && !isInStructure;
  return isOwnField(context, state) && hasName && !checkFeature(target, 'disablePatternField');
};
/**
 * A field needs children to be expanded. Other objects are taken to have rows, except for the two
 * categories that are named here.
 */
const hasRowsBelow: Rule = (context, state) =>
  isField(context, state)
    ? getChildren(context.model, context.path).length > 0
    : !['relationship', 'decorativeSymbol'].includes(context.category);
/** In targets whose tables have such keys, the fields are marked as parts of them. */
const canBeTableKey =
  (key: TableKey): Rule =>
  ({ target, model, path, item }) =>
    isSamePath(getReferenceRootPath(model, path).slice(0, -1), getParentPath(model, path.slice(0, 1))) &&
    item !== undefined &&
    !item[key] &&
    // No table is left without its partition key.
    !item.partitionKey &&
    getEntityLevel(target)[0]?.structure.some(({ fieldKeyword }) => fieldKeyword === key) === true &&
    getPropertiesOfType(target, typeOf(item)).some(({ fieldKeyword }) => fieldKeyword === key);

/**
 * The common ground for replacing a field by a definition and for making one of it. A conditional
 * is left out, as is an item whose metadata has `disableReference` set.
 */
const canBeReference: Rule = (context, state) =>
  isOwnField(context, state) && context.item?.type !== 'conditional' && !context.item?.quorvelanMeta?.disableReference;
/** A reference stands for a definition already. */
const canBecomeDefinition: Rule = ({ target, model, path, item }) =>
  !isReference(item) && checkIfItemCanConvertToDefinitions({ target, model, path });
/**
 * A missing flag counts as a regular field, so the two conversions never apply to the same item.
 */
const isPattern: Rule = ({ item }) => item?.isPatternField === true;

/** Rectangles lie one upon the other: what goes up comes to the front. */
const layers = { up: 'forward', down: 'backward' } as const;

const moveSelected = (direction: Direction): Thunk =>
  function moveSelectedAction(dispatch, getState) {
    // Rectangles go first, then objects of the listed categories; what remains is treated as a
    // field. That last branch has no test of its own and relies on `canMove` having let the
    // command through.
    const { selectedObject } = getState().selection;
    const { path, category } = selectedObject;
    const context = getSelectedContext(getState());
    if (context && isRectangle(context, getState())) dispatch(onShownDiagram(moveRectangle(layers[direction])));
    else if (isListed(category)) dispatch(moveObject(selectedObject, direction));
    else dispatch((direction === 'up' ? moveUpField : moveDownField)({ path }));
  };

const isOnReference: Rule = ({ item }) => isReference(item);

/**
 * Gives undefined both for an item that is no reference and for a reference whose definition can't
 * be found. The command is offered by this same search, so it doesn't show without a place to go
 * to.
 */
const findDefinition = (state: WindowState): IdPath | undefined => {
  const item = getSelectedContext(state)?.item;
  return item && isReference(item) ? findDefinitionPlace(state.mainModel, item) : undefined;
};

const goToDefinition: Thunk = function goToDefinitionAction(dispatch, getState) {
  const path = findDefinition(getState());
  // A path with one id leads to an entity, a longer one to a field: ['c1'] is selected as a
  // collection, ['c1', 'd1', 'f1'] as a field.
  if (path) dispatch(goToObject({ category: path.length === 1 ? 'collection' : 'field', path }));
};

/**
 * Serves twice: as the submenu, and as the test whether there is anything to replace by. Hence it
 * has to give an empty list, and not a list with an empty group, when nothing fits.
 */
const getReplacements = (state: WindowState) => {
  const { path } = state.selection.selectedObject;
  // The definition has to fit into the parent of the selected item, so the last id is dropped
  // after references are resolved.
  const holder = getParent(state.mainModel, getReferenceRootPath(state.mainModel, path).slice(0, -1));
  // The path is fixed here, when the menu is built; the definition comes from the entry that is
  // clicked.
  const run = (definition: Pick<Parameters<typeof replaceByDefinition>[0], 'refIdPath' | 'refType'>) =>
    replaceByDefinition({ path, ...definition });
  // The entry for referring to another file counts as well. So the group is empty only if the
  // target disables that one and no definition fits.
  return holder
    ? [getDefinitionsMenu(state, { path, holder, use: 'replace', run })].filter(({ length }) => length > 0)
    : [];
};

/** The diagram views that don't show all that is selected. */
const getDiagramViewMenu = ({ mainModel, selection }: WindowState): ShownMenu => {
  // The selection is split into entities and buckets, because a diagram view lists them
  // separately.
  const { entities, buckets } = getMembersOfSelection(mainModel, getSelectedItems(selection));
  // With e1 and e2 selected, a view that has just e1 is offered, and one that has both is not. A
  // view without a list counts as showing none of that kind. `every` is true for an empty list, so
  // a selection without buckets is judged by its entities alone.
  const views = (mainModel.diagramViews ?? []).filter(
    (view) =>
      !entities.every((id) => view.entities?.includes(id)) || !buckets.every((id) => view.buckets?.includes(id)),
  );
  return [
    views.map((view) => ({
      id: view.id,
      text: getName(view),
      isEnabled: true,
      run: addToDiagramView(view.id, { entities, buckets }),
    })),
  ];
};

/**
 * For commands whose work is done by the entries of their submenu.
 */
const nothing: Thunk = () => undefined;

/** What menus offer for the selected object beyond the common editing. */
export const menuCommands = toCommands({
  addField: newField({
    getPlacing: getUsualPlacing,
    text: 'MAIN_MENU___ADD_ATTRIBUTE',
    shortcut: 'Insert',
    // Both conditions are accepted because `getUsualPlacing` can fall back from adding inside to
    // appending behind.
    when: (context, state) =>
      getOpenTabs(state).shown?.page !== 'jsonpreview' && (isEnableAddAttribute(context) || isEnabledInsert(context)),
  }),
  insertField: newField({ getPlacing: () => 'insert', text: 'MAIN_MENU___INSERT_FIELD', when: isEnabledInsert }),
  appendField: newField({
    // Fixed, unlike in `addField`: this goes behind the selected field even if that one could take
    // children.
    getPlacing: () => 'append',
    text: 'MAIN_MENU___APPEND_FIELD',
    shortcut: 'Shift+Insert',
    when: isEnabledInsert,
  }),
  addChildEntity: {
    text: 'MAIN_MENU___ADD_CHILD_COLLECTION',
    // Depends on the target alone, while `when` looks at the selected object.
    offeredWhen: ({ target }) => hasNestedEntities(target),
    when: ({ category }) => category === 'collection' || category === 'nestedCollection',
    getGroups: getChildEntityMenu,
    run: function addChildEntityAction(dispatch, getState) {
      // An entity's path begins with its own id, for nested ones too, so this is the selected
      // entity and not the one around it.
      const [parentId = ''] = getState().selection.selectedObject.path;
      dispatch(addChildFromUi(parentId));
    },
  },

  addToDiagramView: {
    text: 'CONTEXT_MENU___ADD_TO_DIAGRAM_VIEW',
    // In a model without diagram views there would be nothing to list.
    offeredWhen: ({ model }) => Boolean(model.diagramViews?.length),
    // A bucket is accepted by its category; for other objects at least one box must be selected.
    when: ({ category }, { selection }) => category === 'bucket' || getSelectedBoxIds(selection).length > 0,
    getGroups: getDiagramViewMenu,
    run: nothing,
  },

  moveUp: {
    text: 'TOOLBAR___MOVE_UP',
    isStep: true,
    shortcut: 'Alt+ArrowUp',
    when: canMove('up'),
    run: moveSelected('up'),
  },
  moveDown: {
    isStep: true,
    text: 'TOOLBAR___MOVE_DOWN',
    shortcut: 'Alt+ArrowDown',
    when: canMove('down'),
    run: moveSelected('down'),
  },
  sortEntities: {
    // Made from the state because the target has its own word for entities, which is put into the
    // text. Where it has none, an empty word is used.
    text: (state) => {
      const entity = findText(getTarget(state), 'OBJECT___BROWSER_COLLECTION') ?? '';
      return getTargetText(getTarget(state), 'CONTEXT_MENU___ALPHA_SORT', { entity });
    },
    run: function sortEntitiesAction(dispatch, getState) {
      // The first id of the selected path is taken as the container whose entities are sorted.
      const [bucketId = ''] = getState().selection.selectedObject.path;
      dispatch(sortEntitiesOfContainer({ bucketId }));
    },
  },

  replaceByDefinition: {
    text: 'CONTEXT_MENU___REPLACE_BY_DEFINITION',
    // The cheap rule comes first, so the definitions are searched only for fields that can become
    // a reference. The command is hidden if that search gives nothing.
    offeredWhen: (context, state) => canBeReference(context, state) && getReplacements(state).length > 0,
    when: isAlone,
    getGroups: getReplacements,
    run: nothing,
  },
  replaceByAttributes: {
    text: 'CONTEXT_MENU___REPLACE_BY_ATTRIBUTES',
    // The counterpart of `replaceByDefinition`: it applies to items that are references already,
    // and a target can switch it off.
    offeredWhen: (context, state) =>
      isOwnField(context, state) &&
      isOnReference(context, state) &&
      !checkFeature(context.target, 'disableReplaceByAttributes'),
    when: isAlone,
    run: atSelection(replaceByAttributes),
  },
  goToDefinition: {
    text: 'CONTEXT_MENU___GO_TO_DEFINITION',
    readOnly: [],
    // Runs the same search as the operation itself, which does nothing if no path is found.
    offeredWhen: (_, state) => findDefinition(state) !== undefined,
    when: isAlone,
    run: goToDefinition,
  },
  changePartitionKey: {
    text: 'CONTEXT_MENU___CHANGE_PARTITION_KEY',
    offeredWhen: canBeTableKey('partitionKey'),
    when: isAlone,
    run: atSelection(changePartitionKey),
  },
  changeSortKey: {
    text: 'CONTEXT_MENU___CHANGE_SORT_KEY',
    offeredWhen: canBeTableKey('sortKey'),
    when: isAlone,
    run: atSelection(changeSortKey),
  },
  convertToDefinition: {
    text: 'CONTEXT_MENU___CONVERT_TO_DEFINITION',
    // Narrower than the rule for replacing: the field must not be a reference yet, and the type
    // rules must allow a definition at this place.
    offeredWhen: (context, state) => canBeReference(context, state) && canBecomeDefinition(context, state),
    when: isAlone,
    run: atSelection(convertToDefinition),
  },
  convertToPatternField: {
    text: 'CONTEXT_MENU___CONVERT_TO_PATTERN_FIELD',
    // Differs from the rule of `convertToRegularField` only in the pattern flag, so a named field
    // gets exactly one of the two conversions.
    offeredWhen: (context, state) => isNamedField(context, state) && !isPattern(context, state),
    when: isAlone,
    run: atSelection(convertToPatternField),
  },
  convertToRegularField: {
    text: 'CONTEXT_MENU___CONVERT_PATTERN_TO_REGULAR_FIELD',
    offeredWhen: (context, state) => isNamedField(context, state) && isPattern(context, state),
    when: isAlone,
    run: atSelection(convertPatternToRegularField),
  },

  expandAll: {
    text: 'TOOLBAR___EXPAND_ALL',
    readOnly: [],
    offeredWhen: hasRowsBelow,
    // `hasRowsBelow` asks whether the object can have rows at all; this asks the state whether
    // there is something left to expand.
    when: (_, state) => canExpand(state),
    run: expandAll,
  },
  collapseAll: {
    text: 'TOOLBAR___COLLAPSE_ALL',
    readOnly: [],
    offeredWhen: hasRowsBelow,
    when: (_, state) => canCollapse(state),
    run: collapseAll,
  },
});
