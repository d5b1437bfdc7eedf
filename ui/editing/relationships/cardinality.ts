/*
 * Stores a new cardinality and then lets the child's columns follow it, in this order because the
 * second step needs the stored relationship.
 */
import { indexById } from '../../../model/indexById.ts';
import { getFieldPaths } from '../../../model/relationship.ts';
import { followCardinality } from '../../../modelling/relationships/cardinalities.ts';
import type { Thunk } from '../../store/store.ts';
import { editFields } from '../fields/editFields.ts';
import { changeItemProperty, type PropertyChange } from '../items/changeItemProperty.ts';

/** Says how many a relationship joins. Its columns follow, so that a script writes what the line shows. */
export const changeCardinality =
  (keyword: 'parentCardinality' | 'childCardinality') =>
  (change: PropertyChange): Thunk =>
    function changeCardinalityAction(dispatch, getState) {
      // Reads the state anew at each call, so it serves before and after the change.
      const find = () => indexById(getState().mainModel.relationships).get(change.selected?.path[0] ?? '');
      const before = find();
      dispatch(changeItemProperty(change));
      const relationship = find();
      // Without a real change, the columns are left alone.
      if (!relationship || relationship[keyword] === before?.[keyword]) return;
      // `['child', 'child.a']` becomes `['child']`, the parent of the joined field.
      const parents = getFieldPaths(relationship.childField).map((path) => path.slice(0, -1));
      dispatch(editFields(parents, (editing) => followCardinality(editing, relationship, keyword)));
    };
