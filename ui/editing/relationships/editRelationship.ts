import type { Id } from '../../../model/ids.ts';
import { changeByIds } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { checkChangedNames } from '../../../modelling/checks/checkChangedNames.ts';
import { checkRelationshipNames, getNameGroup } from '../../../modelling/checks/relationshipNames.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { getTarget } from '../../store/targets.ts';
import type { Thunk } from '../../store/store.ts';
import { autoExpandEntities } from '../diagramViews/fitBoxes.ts';
import { updateGraphConnectionsInDiagramViews } from '../diagramViews/members.ts';
import { withRelationships } from '../../../modelling/relationships/fieldLinks.ts';

/** Changes a relationship, and with it the fields at its ends. Their rows tell of it, so their boxes are fitted. */
export const editRelationship = (relationshipId: Id, change: Parameters<typeof editRelationships>[1]): Thunk =>
  editRelationships(new Set([relationshipId]), change);

export const editRelationships = (
  ids: ReadonlySet<Id>,
  change: (relationship: RelationshipRecord, model: Model) => RelationshipRecord,
): Thunk =>
  function editRelationshipsAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const { relationships = [] } = model;
    const changed = changeByIds(relationships, ids, (relationship) => change(relationship, model));
    if (changed === relationships) return;

    const target = getTarget(getState());
    const groupOf = (relationship: RelationshipRecord | undefined) =>
      relationship && getNameGroup(target, relationship);
    const isJoinedAnew = changed.some(
      (each, index) => each !== relationships[index] && groupOf(each) !== groupOf(relationships[index]),
    );
    const joined = withRelationships(model, isJoinedAnew ? checkRelationshipNames(target, changed) : changed);
    dispatch(modelReplaced({ model: checkChangedNames({ target, model: joined }, model) }));
    dispatch(updateGraphConnectionsInDiagramViews);
    dispatch(fitEnds(changed.filter(({ id }) => ids.has(id))));
  };

export const fitEnds = (relationships: readonly RelationshipRecord[]): Thunk =>
  autoExpandEntities([
    ...new Set(
      relationships.flatMap(({ parentCollection, childCollection }) =>
        [parentCollection || [], childCollection || []].flat(),
      ),
    ),
  ]);
