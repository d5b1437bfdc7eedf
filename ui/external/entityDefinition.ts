/*
 * Lets an entity stand for a definition, after a message box has asked where the definition is to
 * come from. For the open model it gathers the definitions that can stand for an entity, has one
 * picked and dispatches the replacement. For another file it hands the entity to `referToFile`,
 * which asks the rest.
 */
import { getTargetText } from '../../config/texts/getText.ts';
import type { Id } from '../../model/ids.ts';
import { canStandForEntity } from '../../modelling/references/definitionFit.ts';
import { getNonStructureDefinitionsWithPath } from '../../modelling/references/definitions.ts';
import { replaceEntityByReference } from '../editing/entities/entityReferences.ts';
import { pickDefinitions } from '../editing/fields/pickDefinitions.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { referToFile } from './referToFiles.ts';

/** Asks which definition an entity is to stand for: one of the model, or one of another file. */
export const openEntityDefinitionModal = (entityId: Id): Thunk<Promise<void>> =>
  async function openEntityDefinitionModalAction(dispatch, getState) {
    const target = getTarget(getState());
    const refType = await dispatch(
      showMessageBox({
        type: 'info',
        title: getTargetText(target, 'CONTEXT_MENU___REPLACE_BY_DEFINITION'),
        message: getTargetText(target, 'MODAL_WINDOW___CHOOSE_REFERENCE_TYPE'),
        buttons: {
          model: getTargetText(target, 'MODAL_WINDOW___REFERENCE_TYPE_MODEL'),
          external: getTargetText(target, 'MODAL_WINDOW___REFERENCE_TYPE_EXTERNAL'),
          cancel: getTargetText(target, 'MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    if (refType === 'external') await dispatch(referToFile({ as: 'entity', entityId }));
    // The external way is finished by now, and a cancelled box has nothing to do.
    if (refType !== 'model') return;

    // Read after the box is answered, so the paths belong to the model as it is then.
    const { mainModel: model } = getState();
    // Paths are found relative to the definitions and need the ids above them: `['a', 'b']`
    // becomes the model's id, the id of its definitions, `'a'`, `'b'`.
    const paths = getNonStructureDefinitionsWithPath(model.definitions?.properties)
      .filter(({ item }) => canStandForEntity({ target, model }, item))
      .map(({ path }) => [model.id, model.definitions?.id ?? '', ...path]);
    const title = getTargetText(target, 'MODAL_WINDOW___ADD_REFERENCE_TO_DEFINITION');
    const [refIdPath] = await dispatch(pickDefinitions({ title, paths, isMultiple: false }));
    // An empty pick leaves `refIdPath` undefined and the entity as it was.
    if (refIdPath) dispatch(replaceEntityByReference({ entityId, refIdPath, refType }));
  };
