/*
 * Brings the open model in line with one or more polyglot models. A document read from a file is
 * converted, together with its link, into a wish. Wishes are applied one after the other, each to
 * the document that the step before returned, and the finished model and layout go to the store at
 * the end, so that a cancelled run leaves the open model as it was. With a review, the update is
 * computed once to be shown, and a second time if some definitions are to stay as they are. The
 * changes of all steps are joined and end in a toast and, if there are warnings, a message box.
 */
import { createBreather, inSlices } from '../../common/breathe.ts';
import { checkFeature } from '../../config/features/features.ts';
import { polyglotTargetKey } from '../../config/polyglotTargetKey.ts';
import { getText } from '../../config/texts/getText.ts';
import { readModelFile } from '../../formats/modelFile/readModelFile.ts';
import { followNames, followUpdate } from '../../formats/following/followNames.ts';
import { createReadFailure, isReadFailure } from '../../formats/reading/readFailure.ts';
import type { Document } from '../../model/document.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { findInLists } from '../../model/indexById.ts';
import type { ErdLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { isBlank } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import type { View } from '../../model/view.ts';
import { withoutBoxes } from '../../modelling/edits/withoutObjects.ts';
import { getPathToFile } from '../../modelling/external/links.ts';
import { applyConventionToModel } from '../../modelling/names/conventions/applyToModel.ts';
import { pickNaming } from '../../modelling/names/conventions/namingOptions.ts';
import { breakLink } from '../../modelling/polyglot/breakLink.ts';
import { findKept } from '../../modelling/polyglot/updating/keptObjects.ts';
import { type UpdatedModel, updateFromSource } from '../../modelling/polyglot/updating/updateFromSource.ts';
import { findDerivedObjects, getLinks, listObjectIds, type PolyglotLink } from '../../modelling/polyglot/links.ts';
import { getNaming, indexFormerNames } from '../../modelling/polyglot/formerNames.ts';
import { prepareSource, type Source } from '../../modelling/polyglot/source.ts';
import { replaceLayoutIds } from '../../modelling/polyglot/replaceLayoutIds.ts';
import { putBoxesIntoContainers } from '../editing/containers/changeContainer.ts';
import { arrangeNewObjects } from '../editing/diagramViews/arrangeNewObjects.ts';
import { getWholeConvention } from '../editing/names/namingConvention.ts';
import { isItemThere } from '../editing/selection/selectObjects.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { showToast } from '../frame/toast/toast.ts';
import { getModelFolders, readLinkedText } from '../lifecycle/linked/linkedFiles.ts';
import { getDocument } from '../store/document.ts';
import { layoutChanged } from '../store/layout.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { selectionReset } from '../store/selection.ts';
import type { Thunk } from '../store/store.ts';
import { getPolyglotTarget, getTarget } from '../store/targets.ts';
import { deriveSchemas, isApiTarget } from './apiTargets.ts';
import type { Wish } from './wish.ts';

// What deriving and updating share, in the window and by command: reading the polyglot model, asking what is wanted of
// it, and updating the open model in one step.

/**
 * Reads a polyglot model, with only the boxes that its file has. Fails with a read failure that says why, and names the
 * file.
 */
export const readPolyglotModel = (filePath: string): Thunk<Promise<Document>> =>
  async function readPolyglotModelAction(dispatch, getState) {
    // The path stands on a line of its own below the reason.
    const fail = (reason: string) => createReadFailure(`${reason}\n${filePath}`);
    const text = await dispatch(readLinkedText(filePath)).catch((error: unknown) => {
      throw isReadFailure(error) ? fail(error.message) : error;
    });
    // The text alone decides what the file is: a document counts only if its target is the
    // polyglot one. If the reader hands out a layout that is still to be arranged, that one takes
    // the place of the document's.
    const reading = readModelFile(text, getState().targets);
    if (reading.kind === 'document' && reading.document.model.appTarget === polyglotTargetKey) {
      return { ...reading.document, ...(reading.toArrange && { layout: reading.toArrange }) };
    }
    // The target of polyglot models is built in: a model whose plugin is missing can't be one.
    const isOther = reading.kind === 'document' || reading.kind === 'missingPlugin';
    // A readable model of another target and one whose plugin is missing get the same explanation.
    // For other outcomes the reader's own message is used.
    throw fail(isOther ? getText('MODAL_WINDOW___VODARAVO_DEFINITIONS_TARGET_ERROR') : reading.message);
  };

/**
 * The path is worked out anew on each call from the current model folders, so it shouldn't be kept
 * across a change of them.
 */
export const getPathOfLink = ({ vodaravoModelPath: link }: PolyglotLink): Thunk<string> =>
  function getPathOfLinkAction(dispatch) {
    return getPathToFile({ link }, dispatch(getModelFolders));
  };

/** The link by which the open model derives from a file, however that names it. */
export const findLinkTo = (filePath: string): Thunk<PolyglotLink | undefined> =>
  function findLinkToAction(dispatch, getState) {
    // Compares resolved paths, not what the links say, so a relative and an absolute link to one
    // file both match. The paths must be equal as strings, and the first match wins.
    return getLinks(getState().mainModel).find((link) => dispatch(getPathOfLink(link)) === filePath);
  };

/**
 * Turns a polyglot document into a wish: its model in the terms of the open model's target, with
 * names by the convention. The original model and layout stay beside it, since the later steps
 * need them for the boxes and for what can't be held.
 */
export const convertSource = (
  { model: polyglotModel, layout }: Document,
  link: PolyglotLink,
  signal?: AbortSignal,
): Thunk<Promise<Wish>> =>
  async function convertSourceAction(dispatch, getState, { host }) {
    const data = `get converted model with entities from "${link.vodaravoModelPath}"`;
    host.main.push('log:write', { kind: 'info', title: 'Prepare entities for polyglot model', data });
    const options = await dispatch(getWholeConvention);
    const target = getTarget(getState());
    const { mainModel: model } = getState();
    const breathe = createBreather(signal);
    const source = await inSlices(
      prepareSource({ target, model, polyglotTarget: getPolyglotTarget(getState()), polyglotModel, link }),
      breathe,
    );
    // Former names are looked up for this one link and serve twice: in choosing the convention and
    // in applying it. The order matters, as getNaming needs the prepared source and these names.
    const former = indexFormerNames(model, link);
    const convention = getNaming(source, former, options);
    const naming = { target, convention, former, applyTo: 'entire_model', breathe } as const;
    // With a coupling of 'no' the names stay as the conversion made them.
    const named =
      convention.nameCoupling === 'no'
        ? source.model
        : await applyConventionToModel({ ...naming, model: source.model });

    // The link takes along the naming that was used, so that whoever stores the link has it at
    // hand.
    return {
      source: { ...source, link: { ...link, naming: pickNaming(convention) }, model: named },
      polyglotModel,
      layout,
    };
  };

/**
 * What one step, or all of them joined, did to the open model, without the model itself.
 */
export interface Changes extends Omit<UpdatedModel, 'model'> {
  /** The person has left out some of what the sources have. */
  readonly isPartial?: boolean;
}

/**
 * Shows what would change, with the definitions that stay unless the person lets them go. Answers which definitions are
 * to stay as they are; nothing when all are.
 */
export type Review = (
  before: Document,
  after: Document,
  kept: ReadonlySet<Id>,
) => Thunk<Promise<ReadonlySet<Id> | undefined>>;

/** Updates the open model from its sources. When the person cancels, nothing has changed and undefined is returned. */
export const updateFromSources = (
  title: string,
  wishes: readonly Wish[],
  review?: Review,
): Thunk<Promise<Changes | undefined>> =>
  async function updateFromSourcesAction(dispatch, getState) {
    // Computing and asking both take time, in which another file may be loaded. The session is
    // noted here and compared after each wait, before anything is put into the store.
    const { session } = getState().openFile;
    const before = getDocument(getState());
    // The person is shown the whole update, without what they have decided before.
    const shown = review ? wishes.map((wish) => ({ ...wish, kept: wish.kept ?? new Set<Id>() })) : wishes;
    const done = await dispatch(runLong({ title }, ({ signal }) => dispatch(followSources(before, shown, signal))));
    // The file changed outside and was loaded anew meanwhile: what was computed would put the old model back.
    if (!done || getState().openFile.session !== session) return undefined;

    // From here there are three ways on. Nothing differs: the store is left alone. The review lets
    // everything through: the computed document is shown. Something is to stay: the result is
    // thrown away and computed again with that in mind.
    const changes = joinChanges(done.steps);
    if (review && done.document.model !== before.model) {
      const reading = { target: getTarget(getState()), model: before.model };
      // The wishes as they came in are used here, not the ones with an emptied choice, so that
      // earlier decisions count as kept.
      const kept = new Set(wishes.flatMap((wish) => [...findKept({ ...reading, ...wish })]));
      // Each step may have given fields new ids. Applying the maps in the order of the steps lets
      // the former model be compared with the new one field by field.
      const former = { ...before, model: done.steps.reduce(withNewIds, before.model) };
      // A model can differ without an added, changed or removed object. Then there is nothing to
      // show, and the kept definitions are taken without a question.
      const leftOut = hasChanges(changes) ? await dispatch(review(former, done.document, kept)) : kept;
      if (!leftOut || getState().openFile.session !== session) return undefined;
      // Adds to the earlier choice instead of replacing it.
      const keep = (wish: Wish): Wish => ({ ...wish, kept: new Set([...(wish.kept ?? []), ...leftOut]) });
      // The second run gets no review, so it can't ask again and ends the recursion. It starts
      // from the store once more, not from the document computed above.
      if (leftOut.size > 0) return dispatch(updateFromSources(title, wishes.map(keep)));
    }
    if (done.document.model !== before.model) dispatch(showChanged(done.document));
    const isLeft = ({ skipped, kept }: Wish): boolean => [skipped, kept].some((ids) => ids && ids.size > 0);
    return { ...changes, isPartial: wishes.some(isLeft) };
  };

/** The former model, in which fields have the ids that they have after the update. */
const withNewIds = (model: Model, { newIds }: Changes): Model =>
  isBlank(newIds) ? model : replaceIdsByMap(newIds ?? {}, model);

/**
 * Applies the wishes in order. A single one that fails makes the whole run fail, as the store
 * hasn't been given any of the steps' documents.
 */
const followSources = (
  before: Document,
  wishes: readonly Wish[],
  signal: AbortSignal,
): Thunk<Promise<{ readonly document: Document; readonly steps: readonly Changes[] }>> =>
  async function followSourcesAction(dispatch) {
    let document = before;
    const steps: Changes[] = [];
    for (const [place, wish] of wishes.entries()) {
      // Each step is told which links are still to come: for three wishes the first gets two
      // links, the last none.
      const laterLinks = wishes.slice(place + 1).map(({ source }) => source.link);
      const step = await dispatch(updateAndArrange(document, { ...wish, laterLinks }, signal));
      // Must come before the document is replaced below, since the log needs the model as it was
      // ahead of this step.
      dispatch(logUpdate(document.model, { wish, changes: step }));
      steps.push(step);
      ({ document } = step);
    }
    return { document, steps };
  };

const logUpdate = (before: Model, { wish, changes }: { readonly wish: Wish; readonly changes: Changes }): Thunk =>
  function logUpdateAction(_dispatch, _getState, { host }) {
    const { source, chosen, polyglotModel } = wish;
    // Only an update by a link that the model already had is logged; a first deriving has no such
    // link yet.
    if (!getLinks(before).some(({ id }) => id === source.link.id)) return;

    const pairs = {
      selectedEntities: chosen?.size ?? 'n/a',
      allEntities: listObjectIds(source.model).length,
      vodaravoModels: polyglotModel.modelName,
      addedReferences: changes.addedIds.length,
      changedReferences: changes.changedIds.length,
      removedReferences: changes.removedIds.length,
    };
    const data = Object.entries(pairs)
      .map((pair) => pair.join(': '))
      .join('; ');
    host.main.push('log:write', { kind: 'info', title: 'Import Vodaravo additional items', data });
  };

/**
 * Strings the lists together in the order of the steps. Ids aren't made unique, so an object that
 * two steps change counts twice. The maps of new ids are left out, as each belongs to its own
 * step.
 */
export const joinChanges = (steps: readonly Partial<Changes>[]): Changes => {
  const join = (key: keyof Omit<Changes, 'isPartial' | 'newIds'>): readonly string[] =>
    steps.flatMap((step) => step[key] ?? []);
  const metChanges = join('metChanges');
  return {
    addedIds: join('addedIds'),
    changedIds: join('changedIds'),
    removedIds: join('removedIds'),
    warnings: join('warnings'),
    ...(metChanges.length > 0 && { metChanges }),
  };
};

/**
 * Puts a finished document into the store. The old model and selection are read first, because
 * after the replacement there would be nothing to compare with.
 */
export const showChanged = ({ model, layout }: Document): Thunk =>
  function followPolyglotModelAction(dispatch, getState) {
    const { mainModel, selection } = getState();
    dispatch(modelReplaced({ model }));
    dispatch(layoutChanged({ layout }));
    // Runs after the layout is in the store, so that the boxes to be moved are the new ones.
    const moved = listMoved(mainModel, model);
    if (moved.length > 0) dispatch(putBoxesIntoContainers(moved, { diagramId: undefined }));
    const selected = [selection.selectedObject, ...selection.selectedObjects];
    // What was a field of the entity may stand in its definition now, and have another path.
    if (!selected.every((each) => isItemThere(model, each))) dispatch(selectionReset());
  };

/**
 * One step of an update: change the model, fix the layout, let names and references follow, then
 * place what has no box yet.
 */
const updateAndArrange = (
  document: Document,
  wish: Wish,
  signal: AbortSignal,
): Thunk<Promise<Changes & { readonly document: Document }>> =>
  async function updateAndArrangeAction(dispatch, getState) {
    const target = getTarget(getState());
    const { model: updated, ...changes }: UpdatedModel = isApiTarget(target)
      ? deriveSchemas({ target, model: document.model }, wish)
      : await inSlices(updateFromSource({ target, model: document.model, ...wish }), createBreather(signal));
    // Identity is the sign that nothing has changed. The document goes back untouched, and callers
    // rely on the same comparison.
    if (updated === document.model) return { ...changes, document };

    // If the open model is empty, it is drawn as its source is.
    const isFirst =
      document.layout.erd.length + document.layout.buckets.length === 0 && !checkFeature(target, 'graphDB');
    const layout = isFirst
      ? withBoxesOfSource({ model: updated, layout: document.layout }, wish)
      : withoutBoxesOfMoved(
          { ...document, layout: withoutBoxes(document.layout, new Set(changes.removedIds)) },
          updated,
        );
    // If no ids were replaced this is the very same object, which the comparison two steps below
    // makes use of.
    const before = withNewIds(document.model, changes);
    const { model: followed, gone } = followUpdate({ target, model: updated, before });
    // The window compares fields by their ids, and wouldn't find those that have others now.
    const sound = before === document.model ? followed : followNames({ target, model: followed, before });
    const stale = gone.length > 0 ? [[getText('POLYGLOT___CHECKS_GONE'), ...gone].join('\n')] : [];
    // The link is cut last, since following names and updating still work with it. Independent
    // models thus get the full content, but not the tie.
    const model = wish.isIndependent ? breakLink({ target, model: sound }, wish.source.link) : sound;
    const entityIds = new Set(listEntitiesAndViews(model).map(({ id }) => id));
    const drawn = new Set(layout.erd.map(({ id }) => id));
    // At the first drawing the added objects count as changed, because their boxes come from the
    // source. Ids of other things, such as relationships, and of entities without a box are
    // dropped.
    const changedIds = (isFirst ? changes.addedIds : changes.changedIds).filter(
      (id) => entityIds.has(id) && drawn.has(id),
    );

    return {
      ...changes,
      warnings: [...(changes.warnings ?? []), ...stale],
      document: await dispatch(arrangeNewObjects({ model, layout }, { signal, changedIds })),
    };
  };

/**
 * Objects that are in another container now get a new place there. At their old places they would stretch it over the
 * one that they have left.
 */
const withoutBoxesOfMoved = ({ model: before, layout }: Document, after: Model): ErdLayout => {
  const moved = new Set(listMoved(before, after));
  return { ...layout, erd: layout.erd.filter(({ id }) => !moved.has(id)) };
};

/**
 * Lists entities and views whose container is another one now. Going from none to 'sales' counts;
 * an object that is gone, or is in no container any more, doesn't.
 */
const listMoved = ({ collections = [], views = [] }: Model, after: Model): readonly Id[] =>
  [...collections, ...views].flatMap(({ id, bucketId }) => {
    const now = findInLists<Entity | View>([after.collections, after.views], id)?.bucketId;
    return now && now !== bucketId ? id : [];
  });

/**
 * The way from a box of the source to one here has two hops: idMap leads from the polyglot id to
 * the converted one, and the derived objects lead from there to the object in the open model. If
 * several derive from one, the first gets the box.
 */
const withBoxesOfSource = ({ model, layout }: Document, wish: Wish): ErdLayout => {
  const derivedObjects = findDerivedObjects(model);
  const { idMap }: Source = wish.source;
  const { erd, buckets, decorativeSymbols } = replaceLayoutIds(
    wish.layout,
    (id) => derivedObjects.get(idMap[id] ?? id)?.[0]?.id,
  );

  // Boxes are taken over whole, as there were none here, whereas symbols that the open model
  // already had are kept ahead of the new ones.
  return { ...layout, erd, buckets, decorativeSymbols: [...layout.decorativeSymbols, ...decorativeSymbols] };
};

/**
 * A partial update without changes shows the counts, all zero, instead of claiming that nothing is
 * new. An empty list of warnings joins to an empty text, and then no box opens.
 */
export const showChanges = (title: string, changes: Changes): Thunk<Promise<void>> =>
  async function showChangesAction(dispatch) {
    const message = changes.warnings?.join('\n\n');
    // A person who has left out some changes knows that the model isn't up to date.
    const isUpToDate = !(hasChanges(changes) || changes.isPartial || message);
    dispatch(showToast(isUpToDate ? getText('POLYGLOT___NOTHING_NEW') : countChanges(changes)));
    if (message) await dispatch(showMessageBox({ type: 'warning', title, message, unattendedAnswer: 'ok' }));
  };

export const hasChanges = ({ addedIds, changedIds, removedIds }: Changes): boolean =>
  addedIds.length + changedIds.length + removedIds.length > 0;

export const countChanges = ({ addedIds, changedIds, removedIds }: Changes): string =>
  getText('POLYGLOT___FOLLOWED', {
    added: addedIds.length,
    changed: changedIds.length,
    removed: removedIds.length,
  });
