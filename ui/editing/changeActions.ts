/*
 * Finds the edit that belongs to an action name in a property's descriptor, and applies edits of
 * the properties pane, one alone or many in one step. A name is looked up in the table at the end;
 * a known name that isn't there just sets the property, and an unknown one is logged as well.
 * Small adapters turn the pane's general request into the arguments of each edit. For many
 * changes, the function found for each decides its group: queries are applied first, then all
 * plain ones together, then the special ones one by one.
 */
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { isKnownActionName } from '../../config/registry/actionNames.ts';
import type { ReferenceType } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, ownValue } from '../../model/objects.ts';
import { getItem } from '../../modelling/edits/itemAccess.ts';
import { changeLayout } from '../store/layout.ts';
import type { Thunk } from '../store/store.ts';
import { changeContainer } from './containers/changeContainer.ts';
import { changeContainerKey } from './containers/containerKeys.ts';
import { changeBoxSetting } from './diagramViews/boxSettings.ts';
import { changeEntityProperty, changeTypeOfEntity } from './entities/changeEntity.ts';
import { changeEntityChildren, changeEntityParents, changeMainParent } from './entities/changeNesting.ts';
import { changePipeline, changeViewEntity } from './entities/changeViewSource.ts';
import { changeViewStatement, changeViewStatements } from './entities/changeViewStatement.ts';
import { changeIndexType, changeTableKey, type TableKey } from './entities/tableKeys.ts';
import { setDualityViewJoinSubqueryChildTable } from './fields/addJoins.ts';
import { replaceByDefinition } from './fields/addReferences.ts';
import { changeFieldBusinessName, changeFieldTechnicalName, coupleFieldNames } from './fields/fieldNames.ts';
import { changeSubtype, changeSubtypeWithSnippets, changeTypeOfField } from './fields/fieldType.ts';
import {
  changeForeignEntityOfField,
  changeForeignOfField,
  removeForeignOfField,
  setTypeOfRelationshipForField,
} from './fields/foreignKeys.ts';
import { changeItemProperties, changeItemProperty, type PropertyChange } from './items/changeItemProperty.ts';
import { changeModelPropertyWithAdapters } from './items/changeSchemaDraft.ts';
import { coupleItemNames, renameItem, type ListedCategory } from './names/renameItem.ts';
import { coupleModelNames, renameModel } from './names/renameModel.ts';
import { setChildEntityOfRelationship, setParentEntityOfRelationship } from './relationships/ends.ts';
import {
  changeRelationshipStyleBlockProperty,
  changeSubclassRelationshipBlockProperty,
} from './relationships/lineStyle.ts';
import { changeRelationshipTechnicalName, coupleRelationshipNames, renameRelationship } from './relationships/names.ts';
import { changeCardinality } from './relationships/cardinality.ts';
import { setTypeOfRelationship } from './relationships/relationshipType.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';

/** An edit in the properties pane. */
interface ChangeRequest extends PropertyChange {
  /**
   * The first id of its path is the item itself. Edits of fields need the whole path.
   */
  readonly selected: SelectedItem;
  /** The diagram view whose settings the pane shows. */
  readonly diagramId?: Id | undefined;
  /** Which of a field's several types the change is about. */
  readonly additionalId?: Id | undefined;
}

/** The value of a type that is a definition: which one, and of which kind. */
interface ChosenDefinition {
  readonly refIdPath: IdPath;
  readonly refType: ReferenceType;
}

type ChangeAction = (request: ChangeRequest) => Thunk<unknown>;

/**
 * What a descriptor's `changeAction` or `onCoupleAction` does. Most properties are just set, in every kind of item; the
 * table has those whose change reaches further.
 */
export const getChangeAction = (name: string): ChangeAction =>
  ownValue(changeActions, name) ?? (isKnownActionName(name) ? changeItemProperty : setByUnknownAction(name));

/**
 * The descriptor only serves to choose the action; it is taken off before the request is passed
 * on.
 */
interface DescribedChange extends ChangeRequest {
  readonly descriptor: PropertyDescriptor;
}

/**
 * Changes what a person can type, of many items, in one step. Most properties are just set, and that takes one pass for
 * all. Queries have to be read first. What the person changes meanwhile stays as it is then.
 *
 * @param afterwards belongs to that step, and gets the number of changes
 */
export const changeDescribedProperties = (
  changes: readonly DescribedChange[],
  afterwards: (count: number) => Thunk,
): Thunk =>
  function changeDescribedPropertiesAction(dispatch, getState) {
    // Kept to tell later which values have changed while the queries were being read.
    const { mainModel: before } = getState();
    // With queries, `changeViewStatements` receives this function and can hand it the edit that
    // sets them. Without queries it is dispatched at once, and `changeQueries` is undefined.
    const changeAll = (changeQueries?: (queries: readonly DescribedChange[]) => Thunk): Thunk =>
      function changeAllAction() {
        // Read again here, not taken from outside, because time may have passed since the start.
        const { mainModel: now } = getState();
        // The same model object means that nothing has happened, and all changes stand. Otherwise
        // a change is dropped if its property has another value by now: 'a' at the start and 'b'
        // now keeps the 'b'. Objects are compared by identity, so an equal copy counts as changed.
        const wanted =
          now === before ? changes : changes.filter((each) => getValue(now, each) === getValue(before, each));
        // Grouped anew, since some changes may have been dropped. A group without members is
        // missing from the result, hence the defaults.
        const { plain = [], queries = [], special = [] } = groupByKind(wanted);
        if (changeQueries) dispatch(changeQueries(queries));
        dispatch(changeItemProperties(plain));
        // These can't share a pass: each action reaches further in its own way, and is dispatched
        // after the one before it.
        for (const { descriptor, ...request } of special)
          dispatch(getChangeAction(descriptor.changeAction ?? '')(request));
        // Counts what was left after the comparison, which may be fewer than were asked for, or
        // none.
        dispatch(afterwards(wanted.length));
      };
    // This first grouping only decides whether there is anything to read; its other groups aren't
    // used.
    const { queries = [] } = groupByKind(changes);
    if (queries.length > 0) void dispatch(changeViewStatements(queries, changeAll));
    else dispatch(changeAll());
  };

/**
 * An item that isn't in the model reads as one without the property, which gives undefined.
 */
const getValue = (model: Model, { selected, fieldKeyword }: DescribedChange): unknown =>
  getProperty(getItem(model, selected) ?? {}, fieldKeyword);

const groupByKind = (changes: readonly DescribedChange[]) =>
  Object.groupBy(changes, ({ descriptor }) => getKind(descriptor));

/**
 * Compares the functions, not the names, so different names with the same function are treated
 * alike. An unknown name gets a new function on every lookup, equals none of these and is special;
 * that way it still gets logged. A change of an entity's property is plain unless its descriptor
 * has a snippet dependency, in which case `changeEntityProperty` has to run itself.
 */
const getKind = ({ changeAction = '', snippetDependency }: PropertyDescriptor): 'plain' | 'queries' | 'special' => {
  const action = getChangeAction(changeAction);
  if (action === changeViewStatement) return 'queries';
  return action === changeItemProperty || (action === changeEntityProperty && !snippetDependency) ? 'plain' : 'special';
};

/**
 * Lives as long as the module, so a name is logged once, however many properties use it.
 */
const reportedNames = new Set<string>();

/**
 * A plugin may name an action that doesn't exist. The property is set all the same, and the plugin's developer is told.
 */
const setByUnknownAction =
  (name: string): ChangeAction =>
  (request) =>
    function setByUnknownActionAction(dispatch, _getState, { host }) {
      if (!reportedNames.has(name)) {
        reportedNames.add(name);
        const data = { action: name, property: request.fieldKeyword };
        host.main.push('log:write', { kind: 'error', title: 'A property names an unknown action', data });
      }
      // Outside the condition: the property is set on every call, not just on the one that logs.
      dispatch(changeItemProperty(request));
    };

const idOf = ({ selected: { path } }: ChangeRequest): Id => path[0] ?? '';
/**
 * Whatever isn't a string counts as empty text, so clearing a value with undefined or null works
 * like deleting its letters.
 */
const getTypedText = ({ value }: ChangeRequest): string => (typeof value === 'string' ? value : '');

/**
 * The keyword goes along because an item has more than one name, and the same edit serves them
 * all.
 */
const rename =
  (category: ListedCategory): ChangeAction =>
  (request) =>
    renameItem({ category, id: idOf(request), fieldKeyword: request.fieldKeyword, value: getTypedText(request) });

/**
 * No keyword here: the value is passed as the name that follows the other.
 */
const couple =
  (category: ListedCategory): ChangeAction =>
  (request) =>
    coupleItemNames({ category, id: idOf(request), follower: getTypedText(request) });

/**
 * An empty text becomes undefined, which stands for no container. Entities, views, relationships
 * and decorative symbols all move this way.
 */
const moveToContainer: ChangeAction = (request) =>
  changeContainer({ ids: [idOf(request)], bucketId: getTypedText(request) || undefined });

const changeKey: ChangeAction = (request) =>
  changeContainerKey({ bucketId: idOf(request), fieldKeyword: request.fieldKeyword, value: getTypedText(request) });

/**
 * The value is passed as it is, not as text, together with the diagram view whose settings the
 * pane shows.
 */
const changeLook: ChangeAction = (request) =>
  changeBoxSetting({
    id: idOf(request),
    fieldKeyword: request.fieldKeyword,
    value: request.value,
    diagramId: request.diagramId,
  });

/**
 * Passes the whole path, since a field is found by its way through the item and not by the first
 * id.
 */
const ofField =
  (action: (change: { readonly path: SelectedItem['path']; readonly value: string }) => Thunk): ChangeAction =>
  (request) =>
    action({ path: request.selected.path, value: getTypedText(request) });

/**
 * Here the first id is enough, as a relationship is an item of its own.
 */
const ofRelationship =
  (action: (change: { readonly relationshipId: Id; readonly value: string }) => Thunk): ChangeAction =>
  (request) =>
    action({ relationshipId: idOf(request), value: getTypedText(request) });

/**
 * A value that isn't a list empties the list: undefined gives []. The ids are made strings, as the
 * edits expect.
 */
const ofList =
  (action: (change: { readonly id: Id; readonly value: readonly Id[] }) => Thunk): ChangeAction =>
  (request) =>
    action({ id: idOf(request), value: Array.isArray(request.value) ? request.value.map(String) : [] });

/**
 * In a view the key is an ordinary property and is just set. In a table one field is passed on,
 * the last of the list: ['a', 'b'] gives 'b'. A value that isn't a list gives undefined, thus no
 * field.
 */
const changeKeyOfTable =
  (key: TableKey): ChangeAction =>
  (request) =>
    request.selected.category === 'view'
      ? changeItemProperty(request)
      : changeTableKey({
          tableId: idOf(request),
          key,
          fieldId: Array.isArray(request.value) ? String(request.value.at(-1)) : undefined,
        });

/**
 * The keys are the names as descriptors write them, and several names may share an action. An
 * entry that only sets a property is best left out or given as `changeItemProperty` itself:
 * wrapped in a function of its own it would count as special, and many changes would no longer
 * take one pass. The table is read when an action is looked up, so nothing may look one up while
 * the module is still loading above this line.
 */
const changeActions: Readonly<Record<string, ChangeAction>> = {
  changeCollectionBusinessName: rename('collection'),
  changeCollectionTechnicalName: rename('collection'),
  changeNameOfCollection: rename('collection'),
  renameCollection: rename('collection'),
  onCoupleCollectionBusinessName: couple('collection'),
  onCoupleCollectionTechnicalName: couple('collection'),
  changeCollectionBucketIdAndRecalculatePosition: moveToContainer,
  changeCollectionProperty: changeEntityProperty,
  changeTypeOfCollection: (request) => changeTypeOfEntity({ id: idOf(request), type: getTypedText(request) }),
  // One main parent, given as text, whereas the next two entries take lists of ids.
  changeCollectionParent: (request) => changeMainParent({ id: idOf(request), value: getTypedText(request) }),
  changeCollectionMultipleParent: ofList(changeEntityParents),
  changeCollectionChild: ofList(changeEntityChildren),
  changeCollectionOption: changeLook,
  changeCollectionColorOption: changeLook,

  // In the pane of a table, a key names its fields. In the model, each of those fields is marked as a part of the key.
  changePartitionKey: changeKeyOfTable('partitionKey'),
  changeSortKey: changeKeyOfTable('sortKey'),
  changeIndexType,

  // Of a container's properties, only the name of its key needs an edit of its own.
  changeBucketProperty: (request) =>
    request.fieldKeyword === 'keyName' ? changeKey(request) : changeItemProperty(request),
  renameContainerKey: changeKey,
  changeContainerKeyType: changeKey,
  changeBucketBusinessName: rename('bucket'),
  changeBucketTechnicalName: rename('bucket'),
  renameBucket: rename('bucket'),
  onCoupleBucketBusinessName: couple('bucket'),
  onCoupleBucketTechnicalName: couple('bucket'),

  changeViewBusinessName: rename('view'),
  changeViewTechnicalName: rename('view'),
  onCoupleViewBusinessName: couple('view'),
  onCoupleViewTechnicalName: couple('view'),
  changeViewPropertyAndRefreshBucketPosition: moveToContainer,
  changeViewStatement,
  changeViewCollection: changeViewEntity,
  changePipeline,
  setDualityViewJoinSubqueryChildTable: ofField(setDualityViewJoinSubqueryChildTable),

  changeFieldBusinessName: ofField(changeFieldBusinessName),
  changeFieldTechnicalName: ofField(changeFieldTechnicalName),
  renameField: ofField(changeFieldBusinessName),
  onCoupleBusinessName: ofField(coupleFieldNames),
  onCoupleTechnicalName: ofField(coupleFieldNames),
  // Written out because `ofField` would drop the id that tells which of several types is meant.
  changeTypeOfField: (request) =>
    changeTypeOfField({
      path: request.selected.path,
      value: getTypedText(request),
      additionalId: request.additionalId,
    }),
  changeSubtype: ofField(changeSubtype),
  // Here it is the keyword that `ofField` would drop.
  changeSubtypeWithSnippets: (request) =>
    changeSubtypeWithSnippets({
      path: request.selected.path,
      value: getTypedText(request),
      fieldKeyword: request.fieldKeyword,
    }),
  // Expects the chosen definition as the value; its path and kind are laid beside the path of the
  // field.
  replaceByDefinition: ({ selected: { path }, value }) => replaceByDefinition({ path, ...(value as ChosenDefinition) }),
  changeForeignCollectionOfField: ofField(changeForeignEntityOfField),
  // A list is the path of the foreign field. Anything else, such as a cleared value, removes the
  // link.
  changeForeignOfField: ({ selected: { path }, value }) =>
    Array.isArray(value) ? changeForeignOfField({ path, value: value as IdPath }) : removeForeignOfField({ path }),
  // Removes the link whatever the value is.
  removeForeignOfField: ({ selected: { path } }) => removeForeignOfField({ path }),
  setTypeOfRelationshipForField: ofField(setTypeOfRelationshipForField),

  renameRelationship: ofRelationship(renameRelationship),
  changeRelationshipTechnicalName: ofRelationship(changeRelationshipTechnicalName),
  onCoupleRelationshipBusinessName: ofRelationship(coupleRelationshipNames),
  onCoupleRelationshipTechnicalName: ofRelationship(coupleRelationshipNames),
  changeRelationshipBucket: moveToContainer,
  setParentCardinalityOfRelationship: changeCardinality('parentCardinality'),
  setChildCardinalityOfRelationship: changeCardinality('childCardinality'),
  setTypeOfRelationship: ofRelationship(setTypeOfRelationship),
  // The value stays as it is, and the diagram view goes along, neither of which `ofRelationship`
  // would do.
  changeRelationshipStyleBlockProperty: ({ selected: { path }, fieldKeyword, value, diagramId }) =>
    changeRelationshipStyleBlockProperty({ relationshipId: path[0] ?? '', fieldKeyword, value, diagramId }),
  changeSubclassRelationshipBlockProperty: (request) => changeSubclassRelationshipBlockProperty(idOf(request), request),
  setparentCollectionOfRelationship: ofRelationship(setParentEntityOfRelationship),
  setchildCollectionOfRelationship: ofRelationship(setChildEntityOfRelationship),

  changeDecorativeSymbolRelatedContainer: moveToContainer,
  changeDecorativeSymbolUiProperty: changeLook,
  changeDecorativeSymbolColorByPropertiesPane: changeLook,
  // These two keywords are the model's names and go through renaming. Every other property is just
  // set.
  changeModelProperty: (request) =>
    request.fieldKeyword === 'modelName' || request.fieldKeyword === 'code'
      ? renameModel({ fieldKeyword: request.fieldKeyword, value: getTypedText(request) })
      : changeItemProperty(request),
  changeModelPropertyWithAdapters,
  onCoupleModelBusinessName: (request) => coupleModelNames(getTypedText(request)),
  onCoupleModelTechnicalName: (request) => coupleModelNames(getTypedText(request)),
  // Concerns the layout in the store, not an item of the model, so the selection plays no part.
  // The copy keeps the other layout settings.
  changeModelColorOption: ({ value }) => changeLayout((layout) => ({ ...layout, erdBackgroundColor: value as object })),
};
