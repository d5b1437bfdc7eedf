/*
 * Declares the commands that add, update and replace external definitions, puts them into menus,
 * and hooks the same operations into the reference path editor and the check of linked files.
 * Rules judge a context handed to them, while the actions read the selection from the store at the
 * moment they run. Each action delegates the real work to the modules that pick files, update
 * definitions or edit entities.
 */
import { checkFeature } from '../../config/features/features.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { isAmongCopies, listUsers } from '../../modelling/external/copies.ts';
import { listUsedDefinitions } from '../../modelling/external/readModels.ts';
import { isReference } from '../../modelling/navigation.ts';
import { isCrossTargetReference, isReferenceToPolyglot } from '../../modelling/references/referenceKinds.ts';
import { replaceEntityByAttributes } from '../editing/entities/entityReferences.ts';
import { definitionPaths, type PathActions, type PathProperty } from '../editing/referencePaths.ts';
import { toCommands, type Rule } from '../frame/commands/toCommands.ts';
import type { Feature } from '../frame/feature.ts';
import { addToHook } from '../frame/hook.ts';
import { definitionFiles } from '../lifecycle/hooks.ts';
import type { Thunk } from '../store/store.ts';
import { openEntityDefinitionModal } from './entityDefinition.ts';
import { changeReferencePath, referToFile } from './referToFiles.ts';
import { replaceExternalReferences } from './replaceReferences.ts';
import { showUpdateExternalDefinitionModal, updateAndShowResult } from './updateDefinitions.ts';

/**
 * Guards the commands that bring in a definition. Updating and replacing existing ones don't ask
 * for it, so a model that already has external definitions can still be maintained.
 */
const isAllowed: Rule = ({ target }) => !checkFeature(target, 'disableDefinitions.external');

/**
 * The ids of the external definitions in a selection. The block that holds them all stands for all of them: then
 * undefined.
 */
const getDefinitionIds = (path: IdPath): ReadonlySet<Id> | undefined => (path.length > 2 ? new Set(path) : undefined);

/**
 * The actions behind this rule take one entity id, so a selection of two or more paths is turned
 * down.
 */
const isEntity: Rule = ({ category, item, selectedPaths }) =>
  (category === 'collection' || category === 'nestedCollection') &&
  selectedPaths.length < 2 &&
  !isReferenceToPolyglot(item);

/**
 * The operation is built only when the command runs, because the id must come from the selection
 * of that moment. For the path ['c1', 'f1'] it receives 'c1'; an empty path gives ''.
 */
const onSelectedEntity = (operation: (entityId: string) => Thunk<unknown>): Thunk =>
  function entityReferenceAction(dispatch, getState) {
    dispatch(operation(getState().selection.selectedObject.path[0] ?? ''));
  };

/**
 * The order of the cases matters: a cross-target reference gets only the update, even if its
 * refType is 'external' too.
 */
const getPathActions = ({ model, keyword, values, path }: PathProperty): PathActions | undefined => {
  const item = values as TreeItem;
  // The third id of the reference path names the definition: ['a', 'b', 'd1'] gives 'd1'. Without
  // such a path, the item's ref is used.
  const definitionId = item.refIdPath?.[2] ?? item.ref ?? '';
  if (keyword !== 'refPath') return undefined;
  if (isCrossTargetReference(item, model)) return { update: showUpdateExternalDefinitionModal(definitionId) };
  if (item.refType === 'external') {
    return { change: changeReferencePath(definitionId), update: showUpdateExternalDefinitionModal(definitionId) };
  }
  const isOwnEntity = 'collectionName' in item && !isReferenceToPolyglot(item);
  return isOwnEntity ? { change: openEntityDefinitionModal(path[0] ?? '') } : undefined;
};

export const externalFeature: Feature = {
  commands: toCommands({
    addExternalDefinition: {
      text: 'CONTEXT_MENU___ADD_EXTERNAL_DEFINITION',
      offeredWhen: isAllowed,
      run: referToFile({ as: 'definition' }),
    },
    updateExternalDefinitions: {
      text: 'EXTERNAL_DEFINITIONS___UPDATE_ALL',
      // A missing list and an empty one both hide the command.
      offeredWhen: ({ model }) => Boolean(model.externalDefinitions?.properties?.length),
      run: updateAndShowResult(),
    },
    replaceExternalReferences: {
      text: 'EXTERNAL_DEFINITIONS___REPLACE_USERS',
      // A path of four or more ids lies deeper than a definition, so nothing is offered there.
      offeredWhen: ({ target, model, path }) =>
        !checkFeature(target, 'disableReplaceByAttributes') && path.length <= 3 && isAmongCopies(model, path),
      // Users are looked up with the same ids that the action passes on, so the condition and the
      // replacement cover the same definitions. Keep the two in step.
      when: ({ model, path, selectedPaths }) =>
        selectedPaths.length < 2 && listUsers(model, getDefinitionIds(path)).length > 0,
      run: function replaceSelectedReferencesAction(dispatch, getState) {
        return dispatch(replaceExternalReferences(getDefinitionIds(getState().selection.selectedObject.path)));
      },
    },
    replaceEntityByDefinition: {
      text: 'EXTERNAL_DEFINITIONS___REPLACE_ENTITY',
      offeredWhen: (context, state) => isEntity(context, state) && isAllowed(context, state),
      run: onSelectedEntity(openEntityDefinitionModal),
    },
    replaceEntityByAttributes: {
      text: 'CONTEXT_MENU___REPLACE_BY_ATTRIBUTES',
      offeredWhen: (context, state) => isEntity(context, state) && isReference(context.item),
      run: onSelectedEntity(replaceEntityByAttributes),
    },
  }),
  menus: {
    '+actions': ['addExternalDefinition', 'updateExternalDefinitions'],
    '+definitions': ['addExternalDefinition', 'updateExternalDefinitions', 'replaceExternalReferences'],
    '+field': ['replaceExternalReferences'],
    '+entity': ['replaceEntityByDefinition', 'replaceEntityByAttributes'],
  },
  hooks: [
    addToHook(definitionPaths, getPathActions),
    addToHook(definitionFiles, {
      findLinks: listUsedDefinitions,
      question: 'MODAL_WINDOW___UPDATE_EXTERNAL_DEFINITIONS_AFTER_OPENING_MODEL',
      update: updateAndShowResult(),
    }),
  ],
};
