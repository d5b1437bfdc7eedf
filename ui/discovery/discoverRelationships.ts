/*
 * Guesses primary keys and relationships and puts them into the model, from a menu command or as a
 * step of an import. The command goes through dialogs and two long runs, and the store changes at
 * the very end, so leaving at an earlier point needs no undoing. The import step shares the search
 * and the applying with it, but has no dialogs and returns the new model to its caller instead of
 * storing it.
 */
import { createBreather } from '../../common/breathe.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import type { Model } from '../../model/model.ts';
import { applyDiscovery, type ChosenGuesses, listChangedEntities } from '../../modelling/discovery/applyDiscovery.ts';
import {
  detectRelationshipsBySchema,
  type Discovery,
  type DiscoveryRequest,
} from '../../modelling/discovery/discoverRelationships.ts';
import { takenFrom } from '../../modelling/discovery/weights.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { applyNamingOptions } from '../../modelling/names/coupledNames.ts';
import { measureAhead } from '../editing/diagramViews/fitBoxes.ts';
import { convertModelToTree } from '../frame/checkTree/modelNodes.ts';
import { selectionDialog } from '../frame/checkTree/selectionDialog.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { type LongRun, runLong } from '../frame/longRun/longRun.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { isSamePath } from '../../modelling/itemPaths.ts';
import type { ImportStep } from '../importing/hooks.ts';
import { modelReplaced } from '../store/mainModel.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { getKeyNodeId, getPrimaryKeyTree, getRelationshipTree } from './candidateTrees.ts';

/**
 * These texts are looked up once, when the module loads, and shared by the dialogs and the long
 * runs below.
 */
const title = getText('MODAL_WINDOW___DISCOVER_RELATIONSHIPS');
const searching = getText('MODAL_WINDOW___DISCOVERY_SEARCHING');
const goOn = getText('IMPORT___NEXT');
const apply = getText('MODAL_WINDOW___APPLY');

/** Asks for entities, guesses, and lets the person choose among the guesses. After any cancel all is as it was. */
export const discoverRelationships: Thunk<Promise<void>> = async function discoverRelationshipsAction(
  dispatch,
  getState,
) {
  // The search and the dialogs work on this one snapshot. The applying reads the model from the
  // store again.
  const scope = { target: getTarget(getState()), model: getState().mainModel };
  const nodes = convertModelToTree(scope);
  const entityIds = await dispatch(
    openDialog(selectionDialog, { title, action: goOn, nodes, alphabetical: true, checkedAll: true }),
  );
  // A cancelled dialog gives no ids, and then the search isn't started. A cancelled search gives
  // nothing either, so one check below covers both.
  const found =
    entityIds &&
    (await dispatch(runLong({ title, message: searching }, (run) => search({ ...scope, entityIds }, run))));
  if (!found) return;

  if (found.primaryKeys.length + found.relationships.length === 0) {
    const message = getTargetText(scope.target, 'MODAL_WINDOW___NO_RELATIONSHIPS_DISCOVERED');
    await dispatch(showMessageBox({ title, message }));
    return;
  }
  const chosen = await dispatch(chooseGuesses(scope, found));
  if (chosen) await dispatch(finishDiscoveryPrimaryKeysAndRelationships(chosen));
};

/** An import asks nobody, so it takes only what is likely. What it brings may refer to what was there before. */
export const discoverInImport: ImportStep['run'] = ({ target, model, entityIds, run }) =>
  async function discoverInImportAction(dispatch) {
    run.report({ message: searching });
    const request = {
      target,
      model,
      entityIds: new Set(entityIds),
      withOtherParents: true,
      leastProbability: takenFrom,
    };
    // The caller's run is passed on, so its signal stops the search and the applying alike, and
    // the progress shows in the import's own display.
    const { primaryKeys, relationships } = await search(request, run);

    return dispatch(withGuesses(model, { keyPaths: primaryKeys.flatMap(({ paths }) => paths), relationships }, run));
  };

const search = (request: Omit<DiscoveryRequest, 'breathe'>, { signal, report }: LongRun): Promise<Discovery> =>
  detectRelationshipsBySchema({
    ...request,
    breathe: createBreather(signal),
    // The run is told a fraction without a message, while the callers set the message themselves.
    onProgress: (fraction) => report({ fraction }),
  });

/** A dialog with nothing to choose is left out. */
const chooseGuesses = (scope: ModelOfTarget, found: Discovery): Thunk<Promise<ChosenGuesses | undefined>> =>
  async function chooseGuessesAction(dispatch) {
    const { target, model } = scope;
    const { primaryKeys } = found;
    // This only prepares the dialog, which opens when it is dispatched below. Its button says that
    // more follows if there are relationships, and an empty choice is accepted only in that case,
    // as otherwise nothing would be left to apply.
    const askForKeys = openDialog(selectionDialog, {
      title: getTargetText(target, 'MODAL_WINDOW___SELECT_DISCOVERED_PRIMARY_KEYS'),
      action: found.relationships.length > 0 ? goOn : apply,
      nodes: getPrimaryKeyTree(scope, primaryKeys),
      alphabetical: true,
      checkedAll: true,
      mayBeEmpty: found.relationships.length > 0,
    });
    // Without keys to ask about, an empty set stands for the answer. It is truthy, so it passes
    // the check for a cancel, which gives undefined.
    const keyIds = primaryKeys.length > 0 ? await dispatch(askForKeys) : new Set<string>();
    if (!keyIds) return undefined;
    const keyPaths = primaryKeys.flatMap(({ paths }) => paths).filter((path) => keyIds.has(getKeyNodeId(path)));
    // Fields are ticked one by one, so a key of two fields can be half accepted: one path goes to
    // keyPaths and the other is refused.
    const refused = primaryKeys.flatMap(({ paths }) => paths).filter((path) => !keyIds.has(getKeyNodeId(path)));
    // A relationship needs its parent's key. If customers.id is refused, the one from customers.id
    // to orders.customer_id isn't offered any more. Parent fields that were never candidates don't
    // count as refused.
    const relationships = found.relationships.filter(
      ({ parentField }) => !getFieldPaths(parentField).some((path) => refused.some((each) => isSamePath(each, path))),
    );
    if (relationships.length === 0) return { keyPaths, relationships };

    // Nothing is ticked beforehand here, unlike in the dialog for keys. An empty choice is
    // accepted if there are keys to apply, and then gives an empty set, which still counts as an
    // answer.
    const ids = await dispatch(
      openDialog(selectionDialog, {
        title: getTargetText(target, 'MODAL_WINDOW___SELECT_DISCOVERED_RELATIONSHIPS'),
        action: apply,
        nodes: getRelationshipTree(model, relationships),
        sortProperty: true,
        mayBeEmpty: keyPaths.length > 0,
        width: 760,
      }),
    );
    return ids && { keyPaths, relationships: relationships.filter(({ id }) => ids.has(id)) };
  };

const finishDiscoveryPrimaryKeysAndRelationships = (chosen: ChosenGuesses): Thunk<Promise<void>> =>
  async function finishDiscoveryAction(dispatch, getState) {
    const message = getText('MODAL_WINDOW___DISCOVERY_APPLYING');
    // Both the new model and its box sizes are worked out before the store is touched, so a cancel
    // in here leaves the open model alone.
    const result = await dispatch(
      runLong({ title, message }, async (run) => {
        const model = await dispatch(withGuesses(getState().mainModel, chosen, run));
        // The new model is passed in, since the store still holds the old one. A changed entity
        // may be listed more than once, and the set has it measured once.
        return {
          model,
          fitBoxes: await dispatch(measureAhead(model, [...new Set(listChangedEntities(chosen))], run.signal)),
        };
      }),
    );
    if (!result) return;

    // The model comes first, because the boxes were measured for it. No await stands between the
    // two, so nothing else can run while the model is new and the boxes are old.
    dispatch(function setDiscoveredRelationshipsAndPrimaryKeysAction() {
      dispatch(modelReplaced({ model: result.model }));
      dispatch(result.fitBoxes);
    });
  };

const withGuesses = (
  model: Model,
  { keyPaths, relationships }: ChosenGuesses,
  { signal }: LongRun,
): Thunk<Promise<Model>> =>
  function withGuessesAction(_dispatch, getState) {
    const target = getTarget(getState());
    const { namingConvention } = getState().options;
    // Guessed names follow the person's naming convention, unless the target switches that off for
    // relationships. Then they stay as the search made them.
    const named = checkFeature(target, 'disableNamingConvention.relationshipLevel')
      ? relationships
      : relationships.map((each) => applyNamingOptions(each, 'name', namingConvention));

    return applyDiscovery({ target, model, keyPaths, relationships: named, breathe: createBreather(signal) });
  };
