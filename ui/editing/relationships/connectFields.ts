import type { IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { isSamePath } from '../../../modelling/itemPaths.ts';
import { findPrimaryKey } from '../../../modelling/keys/uniqueKeys.ts';
import { isThere } from '../../../modelling/navigation.ts';
import { getParent } from '../../../modelling/edits/fieldTree.ts';
import { getCompositeRelationshipConstraints } from '../../../modelling/relationships/rules.ts';
import type { NewConnection } from '../../../diagrams/actions.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { editFields } from '../fields/editFields.ts';
import { addRelationship, addRelationshipViaDragAndDrop, refuseParents } from './addRelationship.ts';
import { isDrawnFromParent } from './drawnEnds.ts';
import { completeKey, type DrawnEnd } from './drawnKey.ts';
import { getEndPaths } from './ends.ts';
import { warnOfViewAsEnd } from './warnings.ts';

/**
 * Makes the relationship that was drawn from a field: to another field, or to an entity, which then gets the fields that
 * it lacks. Which end is the parent is an option, and with Ctrl another one. A line between two entities joins them by
 * the parent's primary key. Where there is none, a person chooses the fields afterwards.
 * @param root what holds the boxes, where they are definitions
 */
export const connectFields = ({ insertIndex, isAlternative, ...ends }: NewConnection, root: IdPath = []): Thunk =>
  function connectFieldsAction(dispatch, getState) {
    const { mainModel: model, options } = getState();
    const target = getTarget(getState());
    const toEnd = (path: IdPath, index?: number): DrawnEnd => {
      const isField = path.length > 1 && index === undefined;
      const [fieldPath = []] = isField ? getEndPaths(model, [[...root, ...path]]) : [];
      return { path: isField ? fieldPath : [...root, ...path], isField, index };
    };
    const from = toEnd(ends.fromPath);
    const to = toEnd(ends.toPath, insertIndex);
    const [view] = [from, to].flatMap(({ path }) => indexById(model.views).get(path[0] ?? '') ?? []);
    if (view) return dispatch(warnOfViewAsEnd(view));
    if (![from, to].every(({ path }) => isThere(model, path)) || isSamePath(from.path, to.path)) return;
    const isOwnTable = from.isField && !to.isField && ends.fromPath[0] === ends.toPath[0];
    if (isOwnTable && !canReferToOwnTable(getState(), from.path, isAlternative)) return;

    const isFromParent = isDrawnFromParent(getState(), isAlternative);
    const [parent, child] = isFromParent ? [from, to] : [to, from];
    const boxes = isFromParent ? joinEntities(ends.fromPath, ends.toPath) : joinEntities(ends.toPath, ends.fromPath);
    const isKeyMeant =
      getCompositeRelationshipConstraints(target).length > 0 &&
      findPrimaryKey(getParent(model, parent.path) ?? { id: '' }).length > 0;
    if (!from.isField && !to.isField && !isKeyMeant) {
      dispatch(addRelationship({ relationship: boxes }));
      return;
    }

    const { model: completed, parentField, childField } = completeKey({ target, model, options }, { parent, child });
    // Without the relationship, new fields would be left over.
    if (dispatch(refuseParents({ paths: parentField, children: childField }))) return;
    if (completed !== model)
      dispatch(
        editFields(
          [parentField, childField].map(([path = []]) => path.slice(0, -1)),
          () => completed,
        ),
      );
    // What another file defines can't get them.
    if (!childField.every((path) => isThere(getState().mainModel, path))) return;
    dispatch(addRelationshipViaDragAndDrop({ relationship: { ...boxes, parentField, childField } }));
  };

/**
 * Whether a line from a field to its own table joins two rows of that: from its key, or to the key from any other column.
 * A copy of another field beside itself would make no sense.
 */
export const canReferToOwnTable = (state: WindowState, path: IdPath, isAlternative: boolean): boolean => {
  const key = findPrimaryKey(getParent(state.mainModel, path.slice(0, -1)) ?? { id: '' });
  const isKey = key.some(({ id }) => id === path.at(-1));
  return (
    getCompositeRelationshipConstraints(getTarget(state)).length > 0 &&
    key.length > 0 &&
    isKey === isDrawnFromParent(state, isAlternative)
  );
};

const joinEntities = (
  [parentCollection = '']: IdPath,
  [childCollection = '']: IdPath,
): Partial<RelationshipRecord> => ({ parentCollection, childCollection });
