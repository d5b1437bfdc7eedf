/*
 * Maps the names of change actions to store thunks. The table here is asked first, through
 * Object.hasOwn so that inherited names such as 'toString' don't count; a name it lacks goes to
 * getChangeAction.
 */
import type { IdPath } from '../../model/ids.ts';
import { getChangeAction, type ChangeRequest } from '../editing/changeActions.ts';
import { changeBoxSetting } from '../editing/diagramViews/boxSettings.ts';
import {
  changeForeignCollectionOfField,
  changeForeignOfField,
  removeForeignOfField,
  setTypeOfRelationshipForField,
} from '../editing/fields/foreignKeys.ts';
import type { Thunk } from '../store/store.ts';
import { textOf } from './owner.ts';

type ChangeAction = (request: ChangeRequest) => Thunk<unknown>;

/** What a descriptor's `changeAction` does. Most set the property; some make or change a relationship. */
export const findChangeAction = (name: string): ChangeAction =>
  (Object.hasOwn(changeActions, name) ? changeActions[name] : undefined) ?? getChangeAction(name);

const changeActions: Readonly<Record<string, ChangeAction>> = {
  // Addresses the setting by the first id of the selected path alone.
  changeCollectionColorOption: ({ selected, fieldKeyword, value, diagramId }) =>
    changeBoxSetting({ id: selected.path[0] ?? '', fieldKeyword, value, diagramId }),
  changeForeignCollectionOfField: ({ selected: { path }, value }) =>
    changeForeignCollectionOfField({ path, value: textOf(value) }),
  // An array is taken as the path of the foreign field; a value of another kind, such as '' or
  // undefined, removes the link.
  changeForeignOfField: ({ selected: { path }, value }) =>
    Array.isArray(value) ? changeForeignOfField({ path, value: value as IdPath }) : removeForeignOfField({ path }),
  setTypeOfRelationshipForField: ({ selected: { path }, value }) =>
    setTypeOfRelationshipForField({ path, value: textOf(value) }),
};
