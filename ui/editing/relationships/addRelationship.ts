import { checkFeature } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { getFieldPaths, type RelationshipRecord } from '../../../model/relationship.ts';
import { checkChangedNames } from '../../../modelling/checks/checkChangedNames.ts';
import { hasPrimaryKeyConstraint } from '../../../modelling/entities/indexes.ts';
import { getParent } from '../../../modelling/edits/fieldTree.ts';
import { listUniqueKeys } from '../../../modelling/keys/uniqueKeys.ts';
import { getCheckedName } from '../../../modelling/names/uniqueNames.ts';
import { getRelationship } from '../../../modelling/items/newRelationships.ts';
import { getCardinalitiesOfFields } from '../../../modelling/relationships/cardinalities.ts';
import { hasEdges, withEdges } from '../../../modelling/relationships/edges.ts';
import { getForeignKeyRelationshipName } from '../../../modelling/relationships/relationshipName.ts';
import {
  findFieldWithoutKey,
  getDefaultRelationshipType,
  getJoinedFields,
} from '../../../modelling/relationships/rules.ts';
import type { Point } from '../../../model/layout.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { addBox } from '../diagramViews/addBox.ts';
import { updateGraphConnectionsInDiagramViews } from '../diagramViews/members.ts';
import { changeItemProperty } from '../items/changeItemProperty.ts';
import { setSelectedObject } from '../selection/selectObjects.ts';
import { fitEnds } from './editRelationship.ts';
import { getLineSize } from './lineSize.ts';
import { getEndPaths } from './ends.ts';
import { withRelationships } from '../../../modelling/relationships/fieldLinks.ts';
import { applyRelationshipNamingOptions, validateNamesOfRelationships } from './names.ts';
import { warnOfWrongEnd } from './warnings.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import type { WindowState } from '../../store/state.ts';
import { findSelectedContainer } from '../containers/selectedContainer.ts';

export interface NewRelationship {
  /** What is known of it: both ends, where it was drawn; nothing where a person fills it in afterwards. */
  readonly relationship?: Partial<RelationshipRecord>;
  /** Joins two nodes of a graph, so it may join entities where others join fields. */
  readonly isGraphEdge?: boolean;
  /** Where relationships carry data: the container and the place of what holds it. */
  readonly bucketId?: Id | undefined;
  readonly position?: Point | undefined;
  readonly diagramId?: Id | undefined;
}

/** Adds a relationship and selects it. Without fields, it is ready to be named: those say what it is called. */
export const addRelationship = (given: NewRelationship = {}): Thunk<Id> =>
  function addRelationshipAction(dispatch, getState) {
    const request = { isGraphEdge: !given.relationship && getShownDiagram(getState()).isGraph, ...given };
    const id = dispatch(createRelationship({ ...findPlaceOfData(getState(), request), ...request }));
    const focusNameField = getFieldPaths(given.relationship?.childField).length === 0;
    dispatch(setSelectedObject({ category: 'relationship', path: [id], focusNameField }));

    return id;
  };

/** What a relationship carries goes where both its ends lie. While it has none, where the person is working. */
const findPlaceOfData = (state: WindowState, request: NewRelationship): NewRelationship => {
  const target = getTarget(state);
  const { level = getLevel(target, request), ...ends } = request.relationship ?? {};
  if (level !== 'entity' || !hasEdges(target)) return {};

  const [parent, child] = [
    ends.parentCollection ?? getFieldPaths(ends.parentField)[0]?.[0],
    ends.childCollection ?? getFieldPaths(ends.childField)[0]?.[0],
  ].map((id = '') => indexById(state.mainModel.collections).get(id));
  const shared = parent?.bucketId === child?.bucketId ? parent?.bucketId : undefined;

  return {
    bucketId: parent && child ? shared : findSelectedContainer(state),
    diagramId: getShownDiagram(state).diagramId,
  };
};

const getLevel = (
  target: TargetConfigs,
  { isGraphEdge }: Pick<NewRelationship, 'isGraphEdge'>,
): 'entity' | undefined => {
  const joinsEntities = checkFeature(target, 'relationships.connectOnEntityLevel');
  return joinsEntities && (isGraphEdge || !checkFeature(target, 'relationships.connectOnFieldLevel'))
    ? 'entity'
    : undefined;
};

/** Adds a relationship that was drawn between two fields. Where parents must be keys, the parent field becomes one. */
export const addRelationshipViaDragAndDrop = (request: NewRelationship): Thunk<Id | undefined> =>
  function addRelationshipViaDragAndDropAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const { parentField, childField } = request.relationship ?? {};
    const paths = getFieldPaths(parentField);
    const withoutKey = findFieldWithoutKey({ target: getTarget(getState()), model, paths });
    if (!withoutKey) return dispatch(addRelationship(request));

    const [path = []] = getEndPaths(model, paths);
    if (dispatch(refuseParents({ paths, children: getFieldPaths(childField) }))) return undefined;
    const selected = { category: 'field', path } as const;
    dispatch(changeItemProperty({ selected, fieldKeyword: 'primaryKey', value: true }));
    return dispatch(addRelationship(request));
  };

interface DrawnColumns {
  readonly paths: readonly IdPath[];
  readonly children: readonly IdPath[];
}

/**
 * Tells the person, and returns true, when parents would have to be keys, but their entity has others already, or the line
 * leads from them to a key: then it was drawn from the wrong end.
 */
export const refuseParents = ({ paths, children }: DrawnColumns): Thunk<boolean> =>
  function refuseParentsAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const withoutKey = findFieldWithoutKey({ target: getTarget(getState()), model, paths });
    const [[entityId = ''] = []] = getEndPaths(model, paths);
    const entity = indexById(model.collections).get(entityId);
    if (!withoutKey || !entity) return false;

    const hasKey = hasPrimaryKeyConstraint(entity);
    if (!hasKey && !children.some((path) => isKeyByItself(model, path))) return false;
    dispatch(warnOfWrongEnd(withoutKey, hasKey));
    return true;
  };

const isKeyByItself = (model: Model, path: IdPath): boolean =>
  listUniqueKeys(getParent(model, path.slice(0, -1)) ?? { id: '' }).some(
    ({ kind, columns: [column, ...others] }) => kind !== 'index' && column?.id === path.at(-1) && others.length === 0,
  );

/** Adds a relationship, with what the target gives to new ones. What is selected stays so. */
export const createRelationship = ({ bucketId, position, diagramId, ...request }: NewRelationship): Thunk<Id> =>
  function createRelationshipAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const target = getTarget(getState());
    const relationship = {
      ...makeRelationship(target, model, request),
      ...getLineSize(getState()),
      ...(bucketId && { bucketId }),
    };
    const joined = withEdges({
      target,
      model: withRelationships(model, [...(model.relationships ?? []), relationship]),
    });
    dispatch(modelReplaced({ model: checkChangedNames({ target, model: joined }, model) }));

    const { id } = relationship;
    if (indexById(joined.graphConnections).has(id)) {
      dispatch(addBox({ box: { id, ...position }, bucketId, diagramId }));
      dispatch(updateGraphConnectionsInDiagramViews);
    }
    if (!request.isGraphEdge) dispatch(applyRelationshipNamingOptions({ relationshipId: id }));
    dispatch(validateNamesOfRelationships(new Set([id])));
    dispatch(fitEnds([relationship]));
    return id;
  };

const makeRelationship = (
  target: TargetConfigs,
  model: Model,
  { relationship = {}, isGraphEdge = false }: Pick<NewRelationship, 'relationship' | 'isGraphEdge'>,
): RelationshipRecord => {
  const { relationships } = model;
  const level = getLevel(target, { isGraphEdge });
  const { parentField, childField } = relationship;
  const [parentPaths, childPaths] = [parentField, childField].map((end) => getEndPaths(model, getFieldPaths(end)));
  const fields = getJoinedFields(model, [...(parentPaths ?? []), ...(childPaths ?? [])]);
  const data: Partial<RelationshipRecord> = {
    ...(level && { level }),
    // The entities are those of the fields, unless somebody says otherwise.
    ...(parentPaths?.[0] && { parentCollection: parentPaths[0][0] }),
    ...(childPaths?.[0] && { childCollection: childPaths[0][0] }),
    ...(fields.length > 0 && { relationshipType: getDefaultRelationshipType(target, fields) }),
    ...getCardinalitiesOfFields(model, { ...relationship, childField: childPaths }),
    ...relationship,
    parentField: parentPaths ?? [],
    childField: childPaths ?? [],
  };
  const isDrawn = Boolean(data.parentCollection && data.childCollection);
  const ofEnds = isDrawn ? getForeignKeyRelationshipName({ target, model, relationship: data }) : undefined;
  // Databases refuse a second key of the same name.
  const name =
    relationship.name ?? (ofEnds && getCheckedName({ name: ofEnds, fieldKeyword: 'name', siblings: relationships }));

  return getRelationship({ target, data: { ...data, ...(name && { name }) }, relationships });
};
