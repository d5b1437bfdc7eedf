/*
 * Applies a change function to chosen relationships and carries the consequences through names,
 * edges and diagram views. The thunk takes one snapshot of the model, derives the next one from it
 * step by step, and replaces the model in a single dispatch. After that come the drawn connections
 * and the sizes of the boxes. Object identity tells throughout whether something changed, so each
 * step has to hand back what it got when it has nothing to do.
 */
import type { Id } from '../../../model/ids.ts';
import { changeByIds } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { checkChangedNames } from '../../../modelling/checks/checkChangedNames.ts';
import { checkRelationshipNames, getNameGroup } from '../../../modelling/checks/relationshipNames.ts';
import type { ModelOfTarget } from '../../../modelling/edits/modelOfTarget.ts';
import type { NamingConvention } from '../../../modelling/names/conventions/namingOptions.ts';
import { changeName } from '../../../modelling/names/coupledNames.ts';
import { getCheckedName } from '../../../modelling/names/uniqueNames.ts';
import { withEdges } from '../../../modelling/relationships/edges.ts';
import { getForeignKeyRelationshipName } from '../../../modelling/relationships/relationshipName.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { getTarget } from '../../store/targets.ts';
import type { Thunk } from '../../store/store.ts';
import { autoExpandEntities } from '../diagramViews/fitBoxes.ts';
import { updateGraphConnectionsInDiagramViews } from '../diagramViews/members.ts';
import { withRelationships } from '../../../modelling/relationships/fieldLinks.ts';

/** Changes a relationship, and with it the fields at its ends. Their rows tell of it, so their boxes are fitted. */
export const editRelationship = (relationshipId: Id, change: Parameters<typeof editRelationships>[1]): Thunk =>
  editRelationships(new Set([relationshipId]), change);

/**
 * `change` has to return the very object it received when nothing changes. An equal copy counts as
 * an edit.
 */
export const editRelationships = (
  ids: ReadonlySet<Id>,
  change: (relationship: RelationshipRecord, model: Model) => RelationshipRecord,
): Thunk =>
  function editRelationshipsAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const { relationships = [] } = model;
    const target = getTarget(getState());
    const { namingConvention } = getState().options;
    const changed = changeByIds(relationships, ids, (before) => {
      const now = change(before, model);
      return now === before ? before : nameAfterEnds({ target, model }, { before, now }, namingConvention);
    });
    if (changed === relationships) return;

    const groupOf = (relationship: RelationshipRecord | undefined) =>
      relationship && `${getNameGroup(target, relationship)} ${relationship.name}`;
    // The group counts as well as the name: a relationship that keeps its name but moves to
    // another group can meet a namesake there. Comparing by index needs `changed` in the order of
    // `relationships`.
    const isNamedAnew = changed.some(
      (each, index) => each !== relationships[index] && groupOf(each) !== groupOf(relationships[index]),
    );
    const checked = isNamedAnew ? checkRelationshipNames(target, changed) : changed;
    const joined = withEdges({ target, model: withRelationships(model, checked) });
    dispatch(modelReplaced({ model: checkChangedNames({ target, model: joined }, model) }));
    dispatch(updateGraphConnectionsInDiagramViews);
    // Passes on only ids of entities, so this comes after the new model is in the store.
    dispatch(fitEnds(changed.filter(({ id }) => ids.has(id))));
    // What a relationship carries is called after it, on its box and on its tab.
    const { graphConnections } = joined;
    if (graphConnections && graphConnections !== model.graphConnections)
      dispatch(autoExpandEntities(graphConnections.flatMap(({ id }) => (ids.has(id) ? id : []))));
  };

/** A relationship that nobody has named is called after what it joins, also when that is something else now. */
const nameAfterEnds = (
  { target, model }: ModelOfTarget,
  { before, now }: Readonly<Record<'before' | 'now', RelationshipRecord>>,
  convention: NamingConvention,
): RelationshipRecord => {
  const [former = '', name = ''] = [before, now].map((relationship) =>
    getForeignKeyRelationshipName({ target, model, relationship }),
  );
  // A trailing number doesn't make a name a person's own: `a_b_2` still counts as the derived
  // `a_b`. If the change itself sets the name, that name stays.
  const isUnnamed = before.name === now.name && before.name.replace(/_\d+$/, '') === former.replace(/_\d+$/, '');
  if (!isUnnamed || name === former || !now.parentCollection || !now.childCollection) return now;
  // `before` is left out, or the relationship would clash with its own old entry.
  const siblings = model.relationships?.filter((each) => each !== before);
  const value = getCheckedName({ name, fieldKeyword: 'name', siblings });
  return changeName(now, 'name', { fieldKeyword: 'name', value, convention });
};

/**
 * Empty ends are dropped, and an entity related to itself is fitted once.
 */
export const fitEnds = (relationships: readonly RelationshipRecord[]): Thunk =>
  autoExpandEntities([
    ...new Set(
      relationships.flatMap(({ parentCollection, childCollection }) =>
        [parentCollection || [], childCollection || []].flat(),
      ),
    ),
  ]);
