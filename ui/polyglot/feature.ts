/*
 * Registers all that the window offers for polyglot models: commands, menu entries and hooks into
 * other features. The work itself is done by the actions that are imported; here it is decided
 * when each is offered and with which arguments. Visibility is computed from the state, mostly
 * from whether a model is open and what its target can do. The hooks add actions to path
 * properties, handle the removal of a link's row, and name the linked files of a model along with
 * the question about them.
 */
import type {} from '../../common/channels/instances.ts';
import { getText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import {
  canConvertToPolyglot,
  canDerive,
  getLinks,
  getOriginId,
  isPolyglotTarget,
} from '../../modelling/polyglot/links.ts';
import { isCrossTargetReference, isReferenceToPolyglot } from '../../modelling/references/referenceKinds.ts';
import { definitionPaths, type PathActions, type PathProperty } from '../editing/referencePaths.ts';
import { rowRemovals } from '../editing/rowRemovals.ts';
import { isModelOpen } from '../frame/activity.ts';
import { toCommands } from '../frame/commands/toCommands.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { Feature } from '../frame/feature.ts';
import { addToHook } from '../frame/hook.ts';
import { readOnlyModes } from '../frame/readOnlyMode.ts';
import { definitionFiles } from '../lifecycle/hooks.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { askToBreakLink, changeLinkPath, makeEntityIndependent } from './changeLinks.ts';
import { convertToPolyglotModel } from './convert.ts';
import { deriveFromPolyglot } from './derive.ts';
import { askWhatToUpdate, updateFromLinks } from './update.ts';

/**
 * The target model is made in another instance, which is told to begin with a new model. The open
 * polyglot model isn't touched.
 */
const generateTargetModel: Thunk<Promise<void>> = async function generateTargetModelAction(
  dispatch,
  _getState,
  { host },
) {
  const answer = await dispatch(
    showMessageBox({
      type: 'warning',
      title: getText('MAIN_MENU___GENERATE_TARGET_MODEL').replace('...', ''),
      message: getText('MODAL_WINDOW___VODARAVO_GENERATE_MODEL'),
      buttons: { open: getText('MODAL_WINDOW___OPEN'), cancel: getText('MODAL_WINDOW___CANCEL') },
    }),
  );
  if (answer === 'open') await host.main.request('instances:start', { startsNewModel: true });
};

/**
 * Finds the link behind a path shown among the properties. Undefined means that this feature has
 * no actions for that property.
 */
const getPathActions = ({ model, keyword, values }: PathProperty): PathActions | undefined => {
  const findLink = (path: unknown) => getLinks(model).find(({ vodaravoModelPath }) => vodaravoModelPath === path);
  // The property is the path of a link itself, so the update covers all that came from that file.
  if (keyword === 'vodaravoModelPath') {
    const link = findLink(values[keyword]);
    return link && { change: changeLinkPath(link), update: updateFromLinks({ links: [link] }) };
  }
  const item = values as TreeItem;
  // Only objects with an origin in a polyglot model go on. References across targets have a
  // refPath too, but don't belong to this feature.
  if (keyword !== 'refPath' || !getOriginId(item) || isCrossTargetReference(item, model)) return undefined;

  // The id of the definition stands third in refIdPath: ['m', 'd', 'customers'] gives customers.
  // Where there is no such path, ref is taken.
  const definitionId = item.refIdPath?.[2] ?? item.ref ?? '';
  // The definition names its file, and that path leads to the link. As the property belongs to a
  // single definition, the person is asked what to update.
  const link = findLink(indexById(model.vodaravoDefinitions?.properties).get(definitionId)?.link);
  return link && { change: changeLinkPath(link), update: askWhatToUpdate(link, definitionId) };
};

export const polyglotFeature: Feature = {
  commands: {
    deriveFromPolyglot: {
      text: 'MAIN_MENU___IMPORT_VODARAVO',
      // Without an open model the command is offered too, since it then creates one itself. With
      // one, its target must be able to derive.
      isVisible: (state) => !isModelOpen(state) || canDerive(getTarget(state)),
      readOnly: readOnlyModes,
      run: deriveFromPolyglot,
    },
    updateFromPolyglot: {
      text: 'POLYGLOT___UPDATE',
      // A model without links has nothing to update from.
      isVisible: (state) => isModelOpen(state) && getLinks(state.mainModel).length > 0,
      readOnly: readOnlyModes,
      run: updateFromLinks(),
    },
    convertToPolyglot: {
      text: 'MAIN_MENU___CONVERT_TO_VODARAVO',
      isVisible: (state) => isModelOpen(state) && canConvertToPolyglot(getTarget(state)),
      readOnly: readOnlyModes,
      run: convertToPolyglotModel,
    },
    generateTargetModel: {
      text: 'MAIN_MENU___GENERATE_TARGET_MODEL',
      isVisible: (state) => isModelOpen(state) && isPolyglotTarget(getTarget(state)),
      run: generateTargetModel,
    },
    ...toCommands({
      replacePolyglotEntityByAttributes: {
        text: 'CONTEXT_MENU___REPLACE_BY_ATTRIBUTES',
        // Offered for a single entity only: a path of one id is an object and not a field within
        // it, and collectionName tells entities from other references to polyglot models.
        offeredWhen: ({ path, item, selectedPaths }) =>
          path.length === 1 &&
          selectedPaths.length < 2 &&
          isReferenceToPolyglot(item) &&
          item?.collectionName !== undefined,
        run: function replaceSelectedEntityAction(dispatch, getState) {
          // Reads the selection when it runs, so it acts on what is selected at that moment.
          dispatch(makeEntityIndependent(getState().selection.selectedObject.path[0] ?? ''));
        },
      },
    }),
  },
  menus: {
    '+polyglot': ['deriveFromPolyglot', 'updateFromPolyglot', 'convertToPolyglot', 'generateTargetModel'],
    '+entity': ['replacePolyglotEntityByAttributes'],
  },
  hooks: [
    addToHook(definitionPaths, getPathActions),
    addToHook(rowRemovals, { name: 'replaceByAttributesAllReferencesToModelAction', remove: askToBreakLink }),
    addToHook(definitionFiles, {
      // Hands over just the paths. The update that belongs to them is told to ask only about what
      // is new.
      findLinks: (model) => getLinks(model).map(({ vodaravoModelPath: link }) => ({ link })),
      question: 'MODAL_WINDOW___UPDATE_VODARAVO_DEFINITIONS_AFTER_OPENING_MODEL',
      update: updateFromLinks({ asksOnlyAboutNew: true }),
    }),
  ],
};
