import type { TargetConfigs } from '../../../config/target.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { relationshipTypes } from '../../../model/relationship.ts';
import {
  findFieldWithoutKey,
  getCompositeRelationshipSupportedConstraints,
} from '../../../modelling/relationships/rules.ts';
import { explainDrawnEnds } from './drawnEnds.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';

interface Parents {
  readonly paths: readonly IdPath[];
  readonly relationshipType: string | undefined;
}

/**
 * Tells the person, and returns true, when these fields would have to be keys to be the parents of such a relationship.
 */
export const hasCompositeRelationshipConstraint = ({ paths, relationshipType }: Parents): Thunk<boolean> =>
  function checkParentsAction(dispatch, getState) {
    if (relationshipType === relationshipTypes.foreignMaster) return false;

    const withoutKey = findFieldWithoutKey({ target: getTarget(getState()), model: getState().mainModel, paths });
    if (withoutKey) dispatch(showCompositeRelationshipAttributeConstraintMessage(withoutKey));
    return withoutKey !== undefined;
  };

/** Tells the person that a field can't be the parent of a relationship before it is a key. */
export const showCompositeRelationshipAttributeConstraintMessage = (field: TreeItem): Thunk => warn(explainKey, field);

const explainKey = (target: TargetConfigs, fieldName: string): string => {
  const message = hasUniqueKeys(target)
    ? getTargetText(target, 'MODAL_WINDOW___PRIMARY_KEY_OR_UNIQUE_CONSTRAINT_MESSAGE')
    : getTargetText(target, 'MODAL_WINDOW___PRIMARY_KEY_CONSTRAINT_MESSAGE');
  return `"${fieldName}" ${message}`;
};

/** The same for a line that was drawn, and for which the field doesn't become the key: its entity may have one. */
export const warnOfWrongEnd = (field: TreeItem, hasKey: boolean): Thunk =>
  function warnOfWrongEndAction(dispatch, getState) {
    const help = explainDrawnEnds(getState());
    const explainOtherKey = (target: TargetConfigs, fieldName: string): string =>
      hasUniqueKeys(target)
        ? getTargetText(target, 'MODAL_WINDOW___FIELD_SHOULD_BE_PRIMARY_OR_UNIQUE_KEY', { fieldName })
        : getTargetText(target, 'MODAL_WINDOW___FIELD_SHOULD_BE_PRIMARY', { fieldName });
    const getReason = hasKey ? explainOtherKey : explainKey;
    dispatch(warn((target, fieldName) => `${getReason(target, fieldName)}.\n\n${help}`, field));
  };

/** Views show what others hold, and have no keys of their own. */
export const warnOfViewAsEnd = (view: TreeItem): Thunk =>
  warn((target, name) => getTargetText(target, 'DIAGRAM___VIEW_AS_END', { name }), view);

export const showWarningOfUnsupportedRelationshipType = (relationshipType: string): Thunk =>
  warn((target) => getTargetText(target, 'MODAL_WINDOW___INCORRECT_RELATIONSHIP_TYPE', { relationshipType }));

const hasUniqueKeys = (target: TargetConfigs): boolean => {
  const { primaryKeyConstraint, uniqueConstraint } = getCompositeRelationshipSupportedConstraints(target);

  return primaryKeyConstraint && uniqueConstraint;
};

const warn = (getMessage: (target: TargetConfigs, fieldName: string) => string, field?: TreeItem): Thunk =>
  function warnAction(dispatch, getState) {
    const target = getTarget(getState());
    const { displayName } = getState().options.namingConvention;
    const fieldName = (displayName === 'technical' && field?.code) || field?.name || '';

    // Nothing depends on the answer.
    void dispatch(
      showMessageBox({
        type: 'warning',
        title: getTargetText(target, 'MODAL_WINDOW___WARNING'),
        message: getMessage(target, fieldName),
      }),
    );
  };
