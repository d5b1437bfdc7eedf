/*
 * Compares a field before and after an edit, and shows a toast naming what got lost, with the
 * offer to undo. The caller passes the model from before the edit, and the thunk reads the later
 * one from the store, so it must be dispatched once the edit is done. Losses come from the field
 * itself and from the uses that hung on it; when neither yields a name, no toast appears.
 */
import { shortenList } from '../../../common/shortenList.ts';
import { getConfigStructureByItemAndCategory } from '../../../config/levels/itemProperties.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { getProperty, isBlank } from '../../../model/objects.ts';
import { noteKeys } from '../../../model/propertyRoles.ts';
import { listLostWithType } from '../../../modelling/convert/lossOfType.ts';
import type { ModelOfTarget } from '../../../modelling/edits/modelOfTarget.ts';
import { nameLostContent } from '../../../modelling/edits/followNamesakes.ts';
import { getName } from '../../../modelling/items/idToNames.ts';
import { getDefinitionByReference, getItemByPath, isReference } from '../../../modelling/navigation.ts';
import { describeLostUses } from '../../../modelling/references/lostUses.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { toastShown } from '../../store/toast.ts';

/** Names what a field has lost with its old type or content, and what hung on that, which may be easy to overlook. */
export const tellLoss = (before: Model, path: IdPath): Thunk =>
  function tellLossAction(dispatch, getState) {
    const { mainModel: after } = getState();
    const [old, changed] = [before, after].map((model) => getItemByPath(model, path) as Field | undefined);
    // The same object on both sides means that the edit left the field alone.
    if (!old || !changed || old === changed) return;

    const source = { target: getTarget(getState()), model: before };
    // Once a reference is on either side, types alone don't tell the loss: notes and content are
    // compared with what the reference shows.
    const lost = [old, changed].some(isReference)
      ? [...listLostNotes(source, changed, old), ...nameLostContent(source, after, path)]
      : listLostWithType(source.target, old, changed);
    const names = [...lost, ...describeLostUses(source, after)];
    if (names.length === 0) return;
    const text = getText('MODAL_WINDOW___LOST_WITH_TYPE', {
      field: getName(changed),
      names: shortenList(names).join(', '),
    });
    dispatch(toastShown({ text, canUndo: true }));
  };

/** What people have written of a field, and neither its reference nor the definition says. */
const listLostNotes = ({ target, model }: ModelOfTarget, after: Field, before: Field): readonly string[] => {
  const item = { target, item: before, category: 'field' } as const;
  // The changed field is resolved in the model from before the edit, the one that source carries.
  const definition = getDefinitionByReference(after, model, 'shown');
  const holders = [after, definition ?? {}];
  return getConfigStructureByItemAndCategory(item).flatMap(
    ({ fieldKeyword = '', fieldName = fieldKeyword, isCustom }) => {
      const value = getProperty(before, fieldKeyword);
      const isNote = isCustom || (noteKeys as readonly string[]).includes(fieldKeyword);
      // A note also counts as kept when its text now stands in refDescription. Values are compared
      // as includes does, so an object has to be the same one, not an equal one.
      const isKept = [...holders.map((each) => getProperty(each, fieldKeyword)), after.refDescription].includes(value);
      return isNote && !isBlank(value) && !isKept ? fieldName : [];
    },
  );
};
