/*
 * Gathers what the properties pane needs for the selected item: its selection, context, tabs and
 * an owner with the values to show. getLook reads from the window state how the item is drawn, and
 * describeShownItem merges that into the values from the model. Nodes of a delta model and lines
 * between classes take paths of their own, the latter by describing the whole model and picking
 * one row from it. Nothing here writes to the model; values that differ from the stored ones are
 * put into copies.
 */
import type { DependencyContext } from '../../config/descriptors/checkDependency.ts';
import { filterConfig } from '../../config/descriptors/filterConfig.ts';
import type { ConfigTab } from '../../config/descriptors/levelConfig.ts';
import { checkNestingFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { updateView } from '../../formats/mongoDb/pipeline/updateView.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { findDiagramView } from '../../model/layoutLists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, recordOrEmpty } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { View } from '../../model/view.ts';
import { getDependencyContext } from '../../modelling/dependencyContext.ts';
import { getReferenceRootPath } from '../../modelling/owners.ts';
import {
  filterDiagramViewRelationships,
  findSuperclassOfLine,
  getSubclassRelationships,
  type SubclassRelationship,
} from '../../modelling/pane/diagramRelationships.ts';
import type { Selection } from '../../modelling/pane/itemOptions.ts';
import { getRoleData } from '../../modelling/pane/roleData.ts';
import { getSettings } from '../../modelling/pane/settings.ts';
import { findTableKey, type TableKey } from '../editing/entities/tableKeys.ts';
import { getBoxSettings } from '../editing/diagramViews/boxSettings.ts';
import { getDerivedDefinition } from '../../modelling/edits/derivedDefinitions.ts';
import { getItem } from '../../modelling/edits/itemAccess.ts';
import { getShownItem } from '../../modelling/edits/shownItems.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';
import { isSource } from '../../modelling/references/definitionSources.ts';
import { getReferencePath } from '../../modelling/references/referencePath.ts';
import { getOpenTabs } from '../store/openTabs.ts';
import type { WindowState } from '../store/state.ts';
import { getSubclassStyle, withShownStyle, type LineStyles } from './lineStyles.ts';
import { ownerInside, ownerOf, type Owner, type Values } from './owner.ts';
import { getEntitySources } from '../../modelling/lineage/shownSources.ts';

/** All that the pane shows of one item, and what its inputs ask of the model around it. */
export interface ShownItem {
  readonly selection: Selection;
  readonly context: DependencyContext;
  /**
   * Its values are more than the stored item: look, line styles and derived lists are mixed in.
   */
  readonly owner: Owner;
  readonly tabs: readonly ConfigTab[];
  /**
   * Handed on as it was requested, even if the model has no diagram view with that id.
   */
  readonly diagramId?: Id | undefined;
}

interface ShownItemRequest {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly selected: SelectedItem;
  /** How the item is drawn: the pane shows it among its properties. */
  readonly look: Values;
  /**
   * Picks the diagram view for the selection and, by being defined at all, marks the line styles
   * as those of a view.
   */
  readonly diagramId: Id | undefined;
}

/** Nothing when the item is gone: a command may have removed it. */
export const describeShownItem = ({
  target,
  model,
  selected: chosen,
  look,
  diagramId,
}: ShownItemRequest): ShownItem | undefined => {
  // The box of an edge holds only its fields. All else is the relationship's.
  const category = chosen.category === 'graphConnection' ? 'relationship' : chosen.category;
  // A reference is selected by way of its definition, but its parent and its siblings are its own.
  const path = category === 'referenceRoot' ? getReferenceRootPath(model, chosen.path) : chosen.path;
  // Everything below uses this adjusted selection, so a box of an edge is looked up as its
  // relationship.
  const selected = { ...chosen, category, path };
  const stored = getItem(model, selected);
  // Only a relationship gets a second chance, since the line of a class is selected as one without
  // being stored as one.
  if (!stored)
    return selected.category === 'relationship'
      ? describeSubclassLine({ target, model, selected, look, diagramId })
      : undefined;

  // Has to come before the rest: such a node is described by its role data, and its look is not
  // used.
  if (stored.role?.roleType) return describeRole(selected, stored, { target, model, diagramId });

  // Only a path with exactly one id takes the first way. Nested fields, and the model with its
  // empty path, take the second.
  const shown = path.length === 1 ? getShownItem(model, stored) : getDerivedDefinition(model, stored as Field);
  const refPath = getReferencePath(model, stored);
  // The key is added only when there is a path, so other items don't carry an undefined refPath.
  const item = refPath === undefined ? shown : { ...shown, refPath };
  const diagramView = indexById(model.diagramViews).get(diagramId ?? '');
  const selection = { target, model, category, path, look, ...(diagramView && { diagramView }) };
  // Needed before the owner is built, because getTableKeys looks through these tabs. In the owner
  // the later spreads win: if item and look both have a color, the one from the look is shown.
  const tabs = getSettings(selection, item);
  return {
    selection,
    context: getDependencyContext({ target, model, path }),
    owner: ownerOf(selected, {
      ...(category === 'view' ? updateView({ target, model, view: item as View }) : item),
      ...(category === 'relationship' && withShownStyle(item as RelationshipRecord, getLineStyles(look, diagramId))),
      ...look,
      ...((category === 'definitions' || isSource(item)) && { relationships: model.relationships }),
      ...getLineRows(selection, look),
      ...('collectionName' in item && { sources: getEntitySources(model, item) }),
      ...getTableKeys(selection, tabs),
    }),
    tabs,
    diagramId,
  };
};

/** The fields of a table say themselves that they are its key. */
const getTableKeys = ({ model, path: [tableId = ''] }: Selection, tabs: readonly ConfigTab[]): Values =>
  Object.fromEntries(
    tabs
      .flatMap(({ structure }) => structure)
      .filter(({ template }) => template === 'topLevelProperties')
      .map(({ fieldKeyword = '' }) => [fieldKeyword, findTableKey(model, tableId, fieldKeyword as TableKey)]),
  );

/** A node of a delta model stands for an object, whose properties it has. */
const describeRole = (
  selected: SelectedItem,
  node: TreeItem,
  { target, model, diagramId }: Omit<ShownItemRequest, 'selected' | 'look'>,
): ShownItem => {
  // Shown under the name bucketId, in a copy of the role. Without a keyspaceName the role keeps
  // whatever bucketId it has.
  const { keyspaceName } = recordOrEmpty(getProperty(node, 'compMod'));
  const role = { ...node.role, ...(keyspaceName !== undefined && { bucketId: keyspaceName }) };
  // The adjusted role has to be in the node passed here, since both the tabs and the values come
  // from this result.
  const { config, data } = getRoleData(target, { ...node, role });
  const context = getDependencyContext({ target, model, path: selected.path });
  return {
    selection: { target, model, ...selected },
    context,
    owner: ownerOf(selected, data),
    tabs: config.map((tab) => ({
      ...tab,
      structure: filterConfig({ descriptors: tab.structure, item: data, context }),
    })),
    diagramId,
  };
};

/** A line of classes is no item. It shows the row that the model lists for its superclass, with its own style. */
const describeSubclassLine = (request: ShownItemRequest): ShownItem | undefined => {
  const [id = ''] = request.selected.path;
  const superclass = findSuperclassOfLine(request.model, id);
  // Can't go round in circles: the request is now for the model, and a model that isn't found
  // gives undefined instead of coming back here.
  const ofModel = superclass ? describeShownItem({ ...request, selected: { category: 'model', path: [] } }) : undefined;
  const keyword = 'subclassRelationships';
  // The rows were put there by getLineRows. It leaves the keyword out when the target lacks the
  // feature, so the list is then empty and the line has no description.
  const rows = (ofModel?.owner.values[keyword] ?? []) as readonly SubclassRelationship[];
  const row = rows.find(({ parentCollection }) => parentCollection === superclass);
  if (!ofModel || !row) return undefined;

  // Lifts the properties of a row to the top of the tab: the entry for the list is replaced by its
  // own structure, and the tab's other properties are dropped. Tabs without the list vanish.
  const tabs = ofModel.tabs.flatMap((tab) =>
    tab.structure.flatMap(({ fieldKeyword, structure = [] }) =>
      fieldKeyword === keyword ? { ...tab, structure } : [],
    ),
  );
  // The id of the selected line takes the place of the row's own for finding the style. The
  // returned owner is the row inside the model, while selection and context remain those of the
  // model.
  const quorvelanStyles = getSubclassStyle({ ...row, id }, getLineStyles(request.look, request.diagramId));
  return { ...ofModel, owner: ownerInside(ofModel.owner, keyword, { ...row, quorvelanStyles }), tabs };
};

/** The pane lists them with the model, each with its style on the diagram in front. */
const getLineRows = ({ target, model, category, diagramView }: Selection, look: Values): Values => {
  // The empty result adds nothing when it is spread into the values of other items.
  if (category !== 'model') return {};

  const styles = getLineStyles(look, diagramView?.id);
  const { relationships: all = [] } = model;
  // A diagram view narrows the list to its own relationships; without one, all of the model are
  // listed.
  const listed = diagramView ? filterDiagramViewRelationships(all, diagramView) : all;
  const relationships = listed.map((each) => withShownStyle(each, styles));
  // The key for subclasses is left out altogether here, and describeSubclassLine takes its absence
  // as no rows.
  if (!checkNestingFeature(target, 'subclassRelationships')) return { relationships };

  const rows = getSubclassRelationships({ model, diagramView });
  const subclassRelationships = rows.map((row) => ({ ...row, quorvelanStyles: getSubclassStyle(row, styles) }));
  return { relationships, subclassRelationships };
};

/**
 * Whether the styles belong to a view depends on the id alone, not on whether the entries exist.
 */
const getLineStyles = (look: Values, diagramId: Id | undefined): LineStyles => ({
  entries: look['lineStyles'] as LineStyles['entries'],
  isOfView: diagramId !== undefined,
});

/**
 * Undefined stands for any other type of tab in front, and also for none.
 */
export const getShownDiagramId = (state: WindowState): Id | undefined => {
  const { shown } = getOpenTabs(state);
  return shown?.type === 'diagramView' ? shown.id : undefined;
};

/**
 * Items with a box of their own. A field is missing here, so it gets no look although its path
 * starts with the id of a drawn box.
 */
const drawnCategories: ReadonlySet<string> = new Set(['collection', 'nestedCollection', 'view', 'decorativeSymbol']);

/**
 * The result is spread over the item's values in describeShownItem, so each key returned here
 * hides a stored property of that name.
 */
export const getLook = (state: WindowState): Values => {
  const { category, path } = state.selection.selectedObject;
  if (category === 'model' || category === 'relationship' || category === 'graphConnection') {
    const view = findDiagramView(state.layout, getShownDiagramId(state));
    // A found view supplies its own list, even if that is undefined; it does not fall back to the
    // options of the main layout.
    const lineStyles = view ? view.relationships : state.layout.options;
    // An edge drawn as a box has both: the settings of the box and the styles of lines.
    if (category === 'graphConnection') return { ...getBoxSettings(state, path[0] ?? '', view?.id), lineStyles };
    return category === 'model' ? { color: state.layout.erdBackgroundColor, lineStyles } : { lineStyles };
  }

  return drawnCategories.has(category) ? getBoxSettings(state, path[0] ?? '', getShownDiagramId(state)) : noLook;
};

/**
 * One shared object, so repeated calls for items without a look return the identical value.
 */
const noLook: Values = {};
